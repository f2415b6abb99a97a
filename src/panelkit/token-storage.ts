/** Where the token is kept between two runs of the app. */

/** Its calls come one at a time. */
export interface TokenStorage {
  readToken(): Promise<string | null>;
  writeToken(token: string): Promise<void>;
  deleteToken(): Promise<void>;
}

/** The phone's secure storage; null deletes. */
export interface SecretStore {
  read(key: string): Promise<string | null>;
  write(key: string, value: string | null): Promise<void>;
}

const tokenKey = 'xboard_token';

export class SharedPreferencesTokenStorage implements TokenStorage {
  readonly #store: SecretStore;
  constructor(store: SecretStore) {
    this.#store = store;
  }

  readToken(): Promise<string | null> {
    return this.#store.read(tokenKey);
  }
  writeToken(token: string): Promise<void> {
    return this.#store.write(tokenKey, token);
  }
  deleteToken(): Promise<void> {
    return this.#store.write(tokenKey, null);
  }
}

/** Forgets the token when the app ends. */
export class MemoryTokenStorage implements TokenStorage {
  #token: string | null = null;

  async readToken(): Promise<string | null> {
    return this.#token;
  }
  async writeToken(token: string): Promise<void> {
    this.#token = token;
  }
  async deleteToken(): Promise<void> {
    this.#token = null;
  }
}
