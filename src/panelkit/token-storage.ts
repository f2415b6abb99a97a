/** Where the token is kept between two runs of the app. */

/** The SDK never calls it concurrently. */
export interface TokenStorage {
  readToken(): Promise<string | null>;
  writeToken(token: string): Promise<void>;
  deleteToken(): Promise<void>;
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
