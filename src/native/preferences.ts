/** The host's key-value settings store. Most readers here treat a corrupt store as empty. */
import { bridge } from '../../bridge/client.ts';
import { BridgeError } from '../../bridge/contract.ts';
import { parseJson, writeJson } from '../../values/exact-json.ts';
import type { Config } from '../models/settings.ts';
import type { SharedState } from '../models/shared-state.ts';
import { storeDavPassword } from './dav-password.ts';

type JsonObject = Readonly<Record<string, unknown>>;

/** The current version of the stored data layout. */
export const dataVersion = 1;

/** Returns null if the store is corrupt. Other failures say nothing about its content, so they are rethrown. */
const readStore = (): Promise<JsonObject | null> =>
  bridge.call('preferences.read').catch((error: unknown) => {
    if (error instanceof BridgeError && error.code === 'unreadable') return null;
    throw error;
  });

const read = async (key: string): Promise<unknown> => (await readStore())?.[key];

async function readObject(key: string): Promise<JsonObject | null> {
  const stored = await read(key);
  if (typeof stored !== 'string') return null;
  try {
    const value = parseJson(stored);
    return typeof value === 'object' && value !== null && !Array.isArray(value)
      ? (value as JsonObject)
      : null;
  } catch {
    return null;
  }
}

const succeeds = (work: Promise<unknown>) =>
  work.then(
    () => true,
    () => false,
  );

/** Also removes the legacy core settings in the same write, since they are now obsolete. */
function writeDocument(config: Config): Promise<null> {
  const changes = { config: writeJson(config), version: dataVersion, brask_config: null };
  return bridge.call('preferences.write', new Map(Object.entries(changes)));
}

/** Stores the password first, since the document being replaced may hold its only copy. */
export async function storeConfig(config: Config): Promise<void> {
  await storeDavPassword(config.davProps);
  await writeDocument(config);
}

export const preferences = {
  /** The stored value, or undefined. Throws when the store cannot be read. */
  get: async (key: string): Promise<unknown> => (await bridge.call('preferences.read'))[key],
  /** Null removes the key. Throws when the change cannot be stored. */
  async set(key: string, value: string | number | boolean | null): Promise<void> {
    await bridge.call('preferences.write', new Map([[key, value]]));
  },
  /** Whether the store can be used. */
  isInit: async () => (await readStore()) !== null,
  getConfigMap: () => readObject('config'),
  /** Sends both writes at once: a closing page gets no more responses. Throws if they cannot be stored. */
  async saveConfig(config: Config): Promise<void> {
    await Promise.all([storeDavPassword(config.davProps), writeDocument(config)]);
  },
  saveSharedState: (state: SharedState) =>
    succeeds(bridge.call('preferences.write', new Map([['sharedState', writeJson(state)]]))),
  /** Version of the stored data; 0 before the first migration. */
  async getVersion(): Promise<number> {
    const version = await read('version');
    return typeof version === 'number' ? version : 0;
  },
  /** The legacy core settings from before version 1. */
  getBraskConfigMap: () => readObject('brask_config'),
  clearPreferences: () => succeeds(bridge.call('preferences.clear')),
};
