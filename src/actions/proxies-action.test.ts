import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newStore, type Store } from '../common/atoms.ts';
import { coreController } from '../core/core-controller.ts';
import { Delay } from '../models/proxies.ts';
import { delayProvider } from '../providers/proxies.ts';
import { proxiesActionProvider } from './proxies-action.ts';

let store: Store;
beforeEach(() => {
  store = newStore();
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});
const proxies = () => store.get(proxiesActionProvider);

test('quick picks in two groups both reach the core, of two in one group only the last', async () => {
  const change = vi.spyOn(proxies(), 'changeProxy').mockResolvedValue();
  vi.spyOn(proxies(), 'updateGroups').mockResolvedValue();
  for (const [group, proxy] of [
    ['A', 'x'],
    ['A', 'y'],
    ['B', 'z'],
  ] as const)
    // prettier-ignore
    proxies().changeProxyDebounce(group, proxy);
  await vi.runAllTimersAsync();
  expect(change.mock.calls).toEqual([
    ['A', 'y'],
    ['B', 'z'],
  ]);
});

test('a delay test that breaks off counts as timed out, and the others go on', async () => {
  vi.spyOn(coreController, 'getDelay').mockImplementation(async (url, name) => {
    if (name === 'broken') throw new Error('closed');
    return Delay({ name, url, value: 42 });
  });
  await proxies().proxyDelayTest(['broken', 'good'], 'http://test');
  await vi.runAllTimersAsync();
  const delayOf = (name: string) => store.get(delayProvider([name, 'http://test']));
  expect([delayOf('broken'), delayOf('good')]).toEqual([-1, 42]);
});
