/** The phone's small store of settings. A store that cannot be used never stops the app: its readers get nothing. */
import { bridge } from '../../bridge/client.ts';
import { parseJson, writeJson } from '../../values/exact-json.ts';
import type { Config } from '../models/settings.ts';
import type { SharedState } from '../models/shared-state.ts';
import { storeDavPassword } from './dav-password.ts';

type JsonObject = Readonly<Record<string, unknown>>;

/** Version of today's layout of the stored data. */
export const dataVersion = 1;

const read = async (key: string): Promise<unknown> =>
  (await bridge.call('preferences.read').catch((): JsonObject => ({})))[key];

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
export async function storeConfig(config: Config): Promise<void> {
  await storeDavPassword(config.davProps);
  const changes = { config: writeJson(config), version: dataVersion, brask_config: null };
  await bridge.call('preferences.write', new Map(Object.entries(changes)));
}

export const preferences = {
  /** Whether the store can be used. */
  isInit: () => succeeds(bridge.call('preferences.read')),
  getConfigMap: () => readObject('config'),
  saveConfig: (config: Config) => succeeds(storeConfig(config)),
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
