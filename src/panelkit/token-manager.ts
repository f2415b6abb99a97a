/**
 * The token and its numbered sessions. Each sign-in, sign-out and expiry opens a new session; calls with an older
 * revision have no effect.
 */
import { serialQueue } from '../common/queue.ts';
import type { SdkLogger } from './logger.ts';
import type { TokenStorage } from './token-storage.ts';

export interface AuthSessionSnapshot {
  /** Increases with each new session. */
  readonly revision: number;
  readonly state: 'authenticated' | 'unauthenticated';
}

export interface AuthSessionChange {
  readonly previous: AuthSessionSnapshot;
  readonly current: AuthSessionSnapshot;
  readonly reason: 'signedIn' | 'signedOut' | 'expired';
}

export interface Credentials {
  readonly token: string | null;
  readonly revision: number;
}

export class TokenManager {
  readonly #storage: TokenStorage;
  readonly #logger: SdkLogger;
  readonly #listeners = new Set<(change: AuthSessionChange) => void>();
  #token: string | null = null;
  #session: AuthSessionSnapshot = { revision: 0, state: 'unauthenticated' };
  /** One operation at a time, so that a request never mixes two sessions. */
  readonly #enqueue = serialQueue();

  constructor(storage: TokenStorage, logger: SdkLogger) {
    this.#storage = storage;
    this.#logger = logger;
    void this.#enqueue(() => this.#restore());
  }

  get session(): AuthSessionSnapshot {
    return this.#session;
  }

  onChange(listener: (change: AuthSessionChange) => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  /** Waits until the stored token has been read. */
  credentials(): Promise<Credentials> {
    return this.#enqueue(() => ({ token: this.#token, revision: this.#session.revision }));
  }

  /** Opens a session with this token; null when the expected one is no longer current. */
  storeToken(token: string, expected: number): Promise<AuthSessionSnapshot | null> {
    return this.#enqueue(async () => {
      if (this.#session.revision !== expected) return null;
      const bare = token.replace(/^Bearer /, '');
      await this.#storage.writeToken(bare);
      this.#open(bare, 'signedIn');
      return this.#session;
    });
  }

  /** Ends the session even if deleting the stored token fails, in which case it also throws. */
  clearSession(expected: number): Promise<boolean> {
    return this.#enqueue(async () => {
      if (this.#session.revision !== expected) return false;
      try {
        await this.#storage.deleteToken();
      } finally {
        this.#open(null, 'signedOut');
      }
      return true;
    });
  }

  expireSession(expected: number): Promise<boolean> {
    return this.#enqueue(async () => {
      if (this.#session.revision !== expected || this.#session.state === 'unauthenticated') return false;
      try {
        await this.#storage.deleteToken();
      } catch (error) {
        this.#logger.error('[TokenManager] expired session storage deletion failed', error);
      }
      this.#open(null, 'expired');
      return true;
    });
  }

  async #restore(): Promise<void> {
    try {
      this.#token = await this.#storage.readToken();
      if (this.#token) this.#session = { revision: 1, state: 'authenticated' };
    } catch (error) {
      this.#logger.error('[TokenManager] The stored token could not be read', error);
    }
  }

  #open(token: string | null, reason: AuthSessionChange['reason']): void {
    const previous = this.#session;
    this.#token = token;
    this.#session = {
      revision: previous.revision + 1,
      state: token ? 'authenticated' : 'unauthenticated',
    };
    const change = { previous, current: this.#session, reason };
    for (const listener of this.#listeners) {
      try {
        listener(change);
      } catch (error) {
        this.#logger.error('[TokenManager] A listener failed', error);
      }
    }
  }
}
