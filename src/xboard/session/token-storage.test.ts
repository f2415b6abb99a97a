/*
 * Checks the token storage against a test host, looking at the record in the preferences and at
 * the secure items directly. The record says where the token is: in a secure item that it names,
 * or encrypted in the record itself. Each simulated restart is a new storage instance, which knows
 * only what was stored. Slow storage is imitated by holding back one bridge call past its timeout.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { bridge } from '../../../bridge/client.ts';
import type { Args, CallName } from '../../../bridge/contract.ts';
import { fillDisk } from '../../../testing/full-disk.ts';
import { connectHost } from '../../../testing/start-host.ts';
import { deferred } from '../../common/timing.ts';
import { preferences } from '../../native/preferences.ts';
import { encryptToken } from './encrypted-token.ts';
import { createTokenStorage } from './token-storage.ts';

const key = new Uint8Array(32).fill(7);
/**
 * The brand carries the same key as above, so the storage can open what a test encrypts with it.
 */
const brand = { FLAVOR_ID: 'a', BOOTSTRAP_KEY: Buffer.from(key).toString('base64') };
/**
 * Spelled out on purpose of the test: existing logins are found by these names, so a changed name
 * must fail here.
 */
const recordKey = 'xb_access_token_v1_a_record_v2';
const legacyItem = 'xb_access_token_v1';
const legacyFallback = 'xb_access_token_v1_aesgcm';
const token = 'a-secret-token';

beforeEach(async () => {
  const host = await connectHost({ brand });
  // Vitest runs the returned function after each test.
  return () => host.stop();
});
afterEach(() => {
  // withSlow() may fail halfway and leave the fake clock or the spy in place for the next test.
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const record = async () => JSON.parse((await preferences.get(recordKey)) as string) as Record<string, string>;
const item = (name = '') => bridge.call('secret.read', name);
const readAfterRestart = () => createTokenStorage().readToken();

/** Holds the next call of this name back until the operation has run into its timeout. Returns its item as well. */
async function withSlow<T>(slowName: CallName, operation: () => Promise<T>) {
  const call = bridge.call.bind(bridge);
  const arrived = deferred<string>();
  const released = deferred();
  const finished = deferred<unknown>();
  const spy = vi.spyOn(bridge, 'call').mockImplementation((name, ...args) => {
    const send = () => call(name, ...(args as Args<CallName>));
    if (name !== slowName) return send();
    // Only one call is slow; later ones, such as the deletion of a late item, go straight through.
    spy.mockRestore();
    arrived.resolve(args[0] as string);
    // Sent only after the release, so a write takes effect when its caller has already given up.
    const response = released.promise.then(send);
    finished.resolve(response);
    return response;
  });
  // Must come before the operation starts, or its timeout would run on the real clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const running = operation();
  const itemKey = await arrived.promise;
  // Equals stepTimeout in secure-items.ts; a longer timeout there would leave the operation
  // waiting here.
  vi.advanceTimersByTime(5000);
  vi.useRealTimers();
  // The operation has to end while its call is still held back.
  const result = await running;
  released.resolve();
  await finished.promise;
  return { result, itemKey };
}

test('the token is kept in one secure item, which a new token or a deletion removes', async () => {
  const storage = createTokenStorage();
  expect(await storage.readToken()).toBeNull();
  await storage.writeToken('first');
  const first = await record();
  await storage.writeToken(token);
  const second = await record();
  expect([second.backend, await readAfterRestart()]).toEqual(['secure', token]);
  // Polled, because the replaced item is deleted in the background.
  await expect.poll(() => item(first.key)).toBeNull();

  await storage.deleteToken();
  // A deletion keeps the record and its backend, without a key.
  expect(await record()).toEqual({ version: 2, backend: 'secure' });
  await expect.poll(() => item(second.key)).toBeNull();
});

test('one slow read at start finds no token, but keeps it', async () => {
  await createTokenStorage().writeToken(token);
  // A timeout says nothing about the item, so the record must stay as it was.
  expect((await withSlow('secret.read', readAfterRestart)).result).toBeNull();
  expect(await readAfterRestart()).toBe(token);
});

test('a slow write moves the token to the encrypted fallback for good, and its late item is removed', async () => {
  const onFallback = vi.fn();
  const storage = createTokenStorage(onFallback);
  await storage.readToken();
  const { itemKey } = await withSlow('secret.write', () => storage.writeToken(token));
  await expect.poll(() => item(itemKey)).toBeNull();
  expect(await readAfterRestart()).toBe(token);
  const { value = '' } = await record();
  // The value is base64, so the decoded bytes are searched as well.
  expect(value + atob(value)).not.toContain(token);

  await storage.deleteToken();
  await storage.writeToken('next');
  // The fallback outlasts a deletion, and the second token does not report it again.
  expect([(await record()).backend, await readAfterRestart()]).toEqual(['fallback', 'next']);
  expect(onFallback).toHaveBeenCalledOnce();
});

test('a lost item is replaced from memory', async () => {
  const storage = createTokenStorage();
  await storage.writeToken(token);
  await bridge.call('secret.clear');
  // The first read answers from memory and stores the token again; the second, without that
  // memory, proves it.
  expect([await storage.readToken(), await readAfterRestart()]).toEqual([token, token]);
});

test('a record that cannot be written fails the operation and keeps the previous token', async () => {
  const storage = createTokenStorage();
  await storage.writeToken(token);
  fillDisk((name) => name === 'preferences.write');
  await expect(storage.writeToken('next')).rejects.toThrow('full');
  await expect(storage.deleteToken()).rejects.toThrow('full');
  // The old item may be deleted only once a new record is written, or this read would find
  // nothing.
  expect(await readAfterRestart()).toBe(token);
});

test.each([
  'not JSON',
  '{"version":3,"backend":"secure"}',
  '{"version":2,"backend":"secure","key":"another_secret"}',
  '{"version":2,"backend":"secure","key":"xb_access_token_v1_a_missing"}',
  '{"version":2,"backend":"fallback","value":"AAAA"}',
])('the record %s holds no token', async (text) => {
  // This secret exists, so the third record must be refused for the name it gives, not for a
  // missing item.
  await bridge.call('secret.write', 'another_secret', 'x');
  await preferences.set(recordKey, text);
  expect(await readAfterRestart()).toBeNull();
  // Whatever the unusable record said, it is replaced by a fallback record without a token.
  expect(await record()).toEqual({ version: 2, backend: 'fallback' });
});

test.each([
  ['secure', () => bridge.call('secret.write', legacyItem, token)],
  ['fallback', async () => preferences.set(legacyFallback, await encryptToken(key, token))],
])(
  'a %s token of an earlier version is taken over, and deleted with the new one',
  async (backend, prepare) => {
    await prepare();
    // The read itself writes the new record, which keeps the kind of storage that the old token
    // had.
    expect([await readAfterRestart(), (await record()).backend]).toEqual([token, backend]);
    await createTokenStorage().deleteToken();
    // Undefined only when both old places are empty: a remaining item would be returned before the
    // preference is read.
    await expect
      .poll(async () => (await item(legacyItem)) ?? (await preferences.get(legacyFallback)))
      .toBeUndefined();
  },
);
