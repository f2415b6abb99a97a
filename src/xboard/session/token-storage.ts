/**
 * Keeps the panel token in secure storage, or encrypted in the preferences once that has failed. One record in the
 * preferences says where the token is; it changes only after the new item has been written and read back.
 */
import { serialQueue } from '../../common/queue.ts';
import { preferences } from '../../native/preferences.ts';
import type { TokenStorage } from '../../panelkit/token-storage.ts';
import { xboardConfig } from '../config.ts';
import { randomText } from '../util/encryption.ts';
import { jsonObject } from '../util/json.ts';
import { decryptToken, encryptToken } from './encrypted-token.ts';
import { SecureItems } from './secure-items.ts';

/** Without `key` and `value` no token is stored. The fallback is never left again. */
interface TokenRecord {
  backend: 'secure' | 'fallback';
  /** Names the secure item. Every write takes a new one. */
  key?: string;
  /** The encrypted token. */
  value?: string;
}

/** Where earlier versions kept the token: a secure item, or an encrypted preference. */
const legacyItem = 'xb_access_token_v1';
const legacyFallback = 'xb_access_token_v1_aesgcm';

interface AppTokenStorage extends TokenStorage {
  /** False only if certainly no token is stored. Never rejects. */
  mayHaveToken(): Promise<boolean>;
  /** Deletes the secure items that the record does not name. A kill during a write or a deletion leaves one. */
  discardStrayItems(): Promise<void>;
}

/** `onFallback` is called at most once. Without the brand's key nothing can be stored, so nobody can sign in. */
export function createTokenStorage(onFallback: () => void = () => {}): AppTokenStorage {
  const { bootstrapKey, flavorId } = xboardConfig();
  if (bootstrapKey) return new RecoveringTokenStorage(bootstrapKey, flavorId, onFallback);
  const unavailable = () => Promise.reject(new Error('Token storage configuration unavailable'));
  return {
    readToken: async () => null,
    writeToken: unavailable,
    deleteToken: unavailable,
    mayHaveToken: async () => false,
    discardStrayItems: async () => {},
  };
}

class RecoveringTokenStorage implements AppTokenStorage {
  readonly #cipherKey: BufferSource;
  readonly #prefix: string;
  readonly #recordKey: string;
  readonly #enqueue = serialQueue();
  #onFallback: (() => void) | null;
  /** The secure item that was last written or read. */
  #known: { key: string; token: string } | null = null;

  constructor(cipherKey: BufferSource, flavorId: string, onFallback: () => void) {
    this.#cipherKey = cipherKey;
    this.#prefix = `${legacyItem}_${encodeURIComponent(flavorId)}_`;
    this.#recordKey = `${this.#prefix}record_v2`;
    this.#onFallback = onFallback;
  }

  readToken(): Promise<string | null> {
    return this.#withRecord(async ({ backend, key, value }) => {
      if (backend === 'secure') return key ? this.#readItem(key) : null;
      const token = await decryptToken(this.#cipherKey, value);
      if (value !== undefined && token === null) await this.#fallBack(null);
      return token;
    });
  }

  writeToken(token: string): Promise<void> {
    return this.#withRecord(async ({ backend, key }) => {
      await (backend === 'secure' ? this.#save(token) : this.#fallBack(token));
      SecureItems.discard(key);
    });
  }

  deleteToken(): Promise<void> {
    return this.#withRecord(async ({ backend, key }) => {
      await this.#commit({ backend });
      SecureItems.discard(key);
      SecureItems.discard(legacyItem);
      this.#removeLegacyFallback().catch(() => {});
    });
  }

  mayHaveToken(): Promise<boolean> {
    return this.#withRecord(async ({ key, value }) => (key ?? value) !== undefined).catch(() => true);
  }

  discardStrayItems(): Promise<void> {
    // Another flavour's prefix may begin with this one, but its keys are longer.
    const isOwn = (name: string) =>
      name.startsWith(this.#prefix) && name.length === this.#newItemKey().length;
    return this.#withRecord(async ({ key }) => {
      for (const name of await SecureItems.names())
        if (name !== key && isOwn(name)) SecureItems.discard(name);
    });
  }

  #withRecord<T>(operation: (record: TokenRecord) => Promise<T>): Promise<T> {
    return this.#enqueue(async () => operation(await this.#readRecord()));
  }

  async #readRecord(): Promise<TokenRecord> {
    const stored = await preferences.get(this.#recordKey);
    if (stored === undefined) return this.#migrate();
    const record = parseRecord(stored, this.#prefix);
    if (record?.backend === 'fallback') this.#noteFallback();
    return record ?? this.#fallBack(null);
  }

  async #readItem(key: string): Promise<string | null> {
    const read = await SecureItems.read(key).catch(() => undefined);
    if (typeof read === 'string') {
      this.#known = { key, token: read };
      return read;
    }
    const token = this.#known?.key === key ? this.#known.token : null;
    // After a timeout or an error the item may be intact, and it is the only copy.
    if (read === undefined && token === null) return null;
    await this.#fallBack(token);
    SecureItems.discard(key);
    return token;
  }

  async #save(token: string): Promise<TokenRecord> {
    const key = this.#newItemKey();
    try {
      await SecureItems.write(key, token);
    } catch {
      return this.#fallBack(token);
    }
    const record = await this.#commit({ backend: 'secure', key }).catch((error: unknown) => {
      SecureItems.discard(key);
      throw error;
    });
    this.#known = { key, token };
    return record;
  }

  async #fallBack(token: string | null): Promise<TokenRecord> {
    const value = token === null ? {} : { value: await encryptToken(this.#cipherKey, token) };
    const record = await this.#commit({ backend: 'fallback', ...value });
    this.#noteFallback();
    return record;
  }

  #noteFallback(): void {
    this.#onFallback?.();
    this.#onFallback = null;
  }

  async #commit(record: TokenRecord): Promise<TokenRecord> {
    const text = JSON.stringify({ version: 2, ...record });
    await preferences.set(this.#recordKey, text);
    if ((await preferences.get(this.#recordKey)) !== text)
      throw new Error('Token storage commit verification failed');
    this.#known = null;
    return record;
  }

  /** Writes the first record, with the token of an earlier version if there is one. */
  async #migrate(): Promise<TokenRecord> {
    const encrypted = await preferences.get(legacyFallback);
    if (encrypted !== undefined) return this.#fallBack(await decryptToken(this.#cipherKey, encrypted));
    let token: string | null = null;
    try {
      token = await SecureItems.read(legacyItem);
      await this.#probe();
    } catch {
      return this.#fallBack(token);
    }
    return token === null ? this.#commit({ backend: 'secure' }) : this.#save(token);
  }

  async #probe(): Promise<void> {
    const key = this.#newItemKey();
    await SecureItems.write(key, 'xboard-storage-probe');
    await SecureItems.delete(key);
  }

  /** A value that does not decrypt belongs to another brand, and stays. */
  async #removeLegacyFallback(): Promise<void> {
    if (await decryptToken(this.#cipherKey, await preferences.get(legacyFallback)))
      await preferences.set(legacyFallback, null);
  }

  #newItemKey(): string {
    return this.#prefix + randomText();
  }
}

/** Null when it is corrupt. */
function parseRecord(stored: unknown, prefix: string): TokenRecord | null {
  const record = jsonObject(stored);
  if (record?.version !== 2) return null;
  const { backend, key, value } = record;
  const isValid =
    (backend === 'secure' || backend === 'fallback') &&
    (key === undefined || (typeof key === 'string' && key.startsWith(prefix))) &&
    (value === undefined || typeof value === 'string');
  return isValid ? (record as unknown as TokenRecord) : null;
}
