/** The app's key-value preferences: one JSON file, replaced atomically on each change. */
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { BridgeError } from '../bridge/contract.ts';
import { parseJson, writeJson } from '../values/exact-json.ts';
import { serialized, nullIfMissing, replaceFile } from './disk.ts';
import type { Device, Handlers } from './handlers.ts';

type PreferenceCalls = Pick<Handlers, 'preferences.read' | 'preferences.write' | 'preferences.clear'>;
type Store = Record<string, unknown>;

export function preferenceCalls({ home }: Device): PreferenceCalls {
  const file = join(home, 'shared_preferences.json');

  // A missing file counts as empty, but damaged content or JSON that is not an object is an error.
  // Treating that as empty too would let the next write replace the user's data.
  async function read(): Promise<Store> {
    const text = await nullIfMissing(readFile(file, 'utf8'));
    if (text === null) return {};
    try {
      const store = parseJson(text);
      if (typeof store === 'object' && store !== null && !Array.isArray(store)) return store as Store;
    } catch {
      // Falls through to the error below.
    }
    throw new BridgeError('unreadable', 'The preferences cannot be read');
  }

  return {
    'preferences.read': () => serialized(file, read),
    async 'preferences.write'(changes) {
      // Reading and writing form one serialized step; otherwise two overlapping writes could start
      // from the same store and one would lose its changes.
      await serialized(file, async () => {
        // In a map, a key such as `__proto__` is an ordinary entry. A null value removes its key.
        const store = new Map(Object.entries(await read()));
        for (const [key, value] of changes)
          if (value === null) store.delete(key);
          else store.set(key, value);
        await replaceFile(file, writeJson(store));
      });
      return null;
    },
    async 'preferences.clear'() {
      // Does not read the file, so clearing also works when the content is damaged. With `force`,
      // a missing file is no error.
      await serialized(file, () => rm(file, { force: true }));
      return null;
    },
  };
}
