/*
 * Checks when the resolver reuses an answer and when it asks again, mostly by counting calls to a
 * fake system lookup. The fake replaces `lookup` on the promises object of `node:dns`, and
 * `syncBuiltinESMExports` makes named imports see it, too. The counts are cleared before each
 * test, and the real function returns at the end.
 */
import { promises as dns, type LookupAddress } from 'node:dns';
import { syncBuiltinESMExports } from 'node:module';
import { afterAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { Settings } from '../config.ts';
import { Resolver } from './resolver.ts';

const { lookup } = dns;
const ask = vi.fn(async (name: string): Promise<LookupAddress[]> => {
  if (name === 'missing.test') throw new Error('not found');
  return [{ address: '198.51.100.1', family: 4 }];
});
Object.assign(dns, { lookup: ask });
syncBuiltinESMExports();
afterAll(() => {
  Object.assign(dns, { lookup });
  syncBuiltinESMExports();
});
beforeEach(() => void ask.mockClear());

test('the name server is asked once for all connections of a minute', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const settings = Settings();
  const { lookUp } = new Resolver(() => settings);
  await Promise.all([lookUp('a.test'), lookUp('a.test')]);
  await lookUp('a.test');
  expect(ask).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(60_000);
  await lookUp('a.test');
  expect(ask).toHaveBeenCalledTimes(2);
});

test('a lookup whose packet may be lost holds up only those who have asked with it', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const settings = Settings();
  const { lookUp } = new Resolver(() => settings);
  ask.mockReturnValueOnce(new Promise(() => {}));
  const [first, second] = [lookUp('a.test'), lookUp('a.test')];
  expect(second).toBe(first);
  // Reaches `patience` exactly, which is enough because `until` is exclusive. The new question is
  // raced against the first one, which never settles.
  vi.advanceTimersByTime(2000);
  expect(await lookUp('a.test')).toHaveLength(1);
});

test('it is asked again after a failed lookup or connection, and when the settings have changed', async () => {
  let settings = Settings();
  const { forget, lookUp } = new Resolver(() => settings);
  for (let i = 0; i < 2; i++) await expect(lookUp('missing.test')).rejects.toThrow('not found');
  expect(ask).toHaveBeenCalledTimes(2);
  await lookUp('a.test');
  forget('a.test');
  await lookUp('a.test');
  // Two failed lookups of `missing.test`, plus one of `a.test` before and one after `forget`.
  expect(ask).toHaveBeenCalledTimes(4);
  // A new settings object clears the answers, since the resolver compares settings by identity.
  settings = Settings({ hosts: new Map([['a.test', '198.51.100.2']]) });
  await lookUp('a.test');
  expect(ask.mock.lastCall?.[0]).toBe('198.51.100.2');
});
