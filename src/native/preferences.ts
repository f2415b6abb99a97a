/** The phone's small store of settings. Of a damaged store its readers get nothing. */
import { bridge } from '../../bridge/client.ts';
import { BridgeError } from '../../bridge/contract.ts';
import { parseJson, writeJson } from '../../values/exact-json.ts';
import type { Config } from '../models/settings.ts';
import type { SharedState } from '../models/shared-state.ts';
import { storeDavPassword } from './dav-password.ts';

type JsonObject = Readonly<Record<string, unknown>>;

/** Version of today's layout of the stored data. */
export const dataVersion = 1;

/** Null when the store is damaged. Any other failure says nothing of what is stored, so it goes on to the caller. */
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

/** What an older app has left is out of date from then on, and goes in the same step. */
function writeDocument(config: Config): Promise<null> {
  const changes = { config: writeJson(config), version: dataVersion, brask_config: null };
  return bridge.call('preferences.write', new Map(Object.entries(changes)));
}

/** For settings that replace a document which may hold the only copy of the password: that is stored first. */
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
  /** Sends all at once: a page that is being closed gets no more answers. */
  saveConfig: (config: Config) =>
    succeeds(Promise.all([storeDavPassword(config.davProps), writeDocument(config)])),
  saveSharedState: (state: SharedState) =>
    succeeds(bridge.call('preferences.write', new Map([['sharedState', writeJson(state)]]))),
  /** Version of the stored data; 0 before the first migration. */
  async getVersion(): Promise<number> {
    const version = await read('version');
    return typeof version === 'number' ? version : 0;
  },
  /** Core settings as they were kept before version 1. */
  getBraskConfigMap: () => readObject('brask_config'),
  clearPreferences: () => succeeds(bridge.call('preferences.clear')),
};
