/*
 * Checks the token manager's sessions against an in-memory storage: which operations open a new
 * revision, which are refused for a stale one, and what remains when the storage fails. start()
 * builds a manager and records its changes and log lines as short strings, so that a whole
 * sequence can be compared at once. Start-up needs no separate wait, since the manager queues its
 * operations behind the first read.
 */
import { expect, test } from 'vitest';
import { SdkLogger } from './logger.ts';
import { TokenManager } from './token-manager.ts';
import { MemoryTokenStorage, type TokenStorage } from './token-storage.ts';

function start(storage: TokenStorage = new MemoryTokenStorage()) {
  const logs: string[] = [];
  const tokens = new TokenManager(
    storage,
    new SdkLogger({ onLog: (level, message) => void logs.push(`${level} ${message}`) }),
  );
  const changes: string[] = [];
  // Gives "0 signedIn 1" for a first sign-in: old revision, reason, new revision.
  tokens.onChange(({ reason, previous, current }) =>
    changes.push(`${previous.revision} ${reason} ${current.revision}`),
  );
  return { tokens, storage, changes, logs };
}

test('each sign-in, sign-out and expiry opens a session, and old revisions change nothing', async () => {
  const { tokens, storage, changes } = start();
  expect(await tokens.credentials()).toEqual({ token: null, revision: 0 });
  expect(await tokens.storeToken('Bearer one', 0)).toEqual({ revision: 1, state: 'authenticated' });
  expect(await storage.readToken()).toBe('one');

  expect(await tokens.storeToken('late', 0)).toBeNull();
  expect(await tokens.clearSession(0)).toBe(false);
  expect(await tokens.expireSession(0)).toBe(false);
  expect(await tokens.credentials()).toEqual({ token: 'one', revision: 1 });

  expect(await tokens.expireSession(1)).toBe(true);
  // Revision 2 is current but already signed out, so there is nothing to expire. clearSession
  // doesn't check the state and opens revision 3 all the same.
  expect(await tokens.expireSession(2)).toBe(false);
  expect(await tokens.clearSession(2)).toBe(true);
  expect(await storage.readToken()).toBeNull();
  expect(changes).toEqual(['0 signedIn 1', '1 expired 2', '2 signedOut 3']);
});

test('operations run in call order', async () => {
  const { tokens } = start();
  // All three are queued before the first has finished. That one opens revision 1, so the second,
  // which expects 0, gets null and writes nothing.
  const [, second, credentials] = await Promise.all([
    tokens.storeToken('one', 0),
    tokens.storeToken('two', 0),
    tokens.credentials(),
  ]);
  expect([second, credentials]).toEqual([null, { token: 'one', revision: 1 }]);
});

test('the stored token opens a session at start-up', async () => {
  const storage = new MemoryTokenStorage();
  await storage.writeToken('kept');
  const { tokens, changes } = start(storage);
  expect(await tokens.credentials()).toEqual({ token: 'kept', revision: 1 });
  expect(tokens.session.state).toBe('authenticated');
  // Restoring sets the session directly, without telling the listeners, though the revision goes
  // from 0 to 1.
  expect(changes).toEqual([]);
  await tokens.clearSession(1);
  expect(await storage.readToken()).toBeNull();
});

test('when storage fails, sign-in keeps the old session and sign-out still ends it', async () => {
  const storage = new MemoryTokenStorage();
  const broken = () => Promise.reject(new Error('storage is broken'));
  const { tokens, logs } = start(Object.assign(storage, { readToken: broken }));
  expect((await tokens.credentials()).token).toBeNull();
  await tokens.storeToken('one', 0);
  Object.assign(storage, { writeToken: broken, deleteToken: broken });
  // The token is written before the new session is opened, so a failed write leaves revision 1 in
  // place.
  await expect(tokens.storeToken('two', 1)).rejects.toThrow('storage is broken');
  expect(await tokens.credentials()).toEqual({ token: 'one', revision: 1 });
  await expect(tokens.clearSession(1)).rejects.toThrow('storage is broken');
  expect(await tokens.credentials()).toEqual({ token: null, revision: 2 });
  // The failed write and delete reach the caller instead of the log.
  expect(logs).toEqual(['error [TokenManager] The stored token could not be read']);
});
