/*
 * Checks the timing rules of the proxy actions: debounced selections, batched delay results and
 * overlapping reloads. Each test has a new store and fake timers, so waits pass at once when the
 * timers are run. Spies replace the calls to the core, or the action's own methods where only the
 * scheduling matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newStore, type Store } from '../common/atoms.ts';
import { deferred } from '../common/timing.ts';
import { coreController } from '../core/core-controller.ts';
import { newProfile } from '../models/profile.ts';
import { Delay, ProxiesData } from '../models/proxies.ts';
import { profilesProvider } from '../providers/database/profiles.ts';
import { delayProvider, groupsProvider } from '../providers/proxies.ts';
import { currentProfileIdProvider } from '../providers/settings.ts';
import { proxiesActionProvider } from './proxies-action.ts';

let store: Store;
beforeEach(() => {
  store = newStore();
  vi.useFakeTimers();
});
// The core controller is shared by the tests, so a spy left on it would carry over into the next
// one.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});
/**
 * The spies depend on the store returning the same action object each time.
 */
const proxies = () => store.get(proxiesActionProvider);

test('selections are debounced per group', async () => {
  const change = vi.spyOn(proxies(), 'changeProxy').mockResolvedValue();
  // Each applied selection schedules a reload of the groups, which is not wanted here.
  vi.spyOn(proxies(), 'updateGroups').mockResolvedValue();
  for (const [group, proxy] of [
    ['A', 'x'],
    ['A', 'y'],
    ['B', 'z'],
  ] as const)
    // prettier-ignore
    proxies().changeProxyDebounce(group, proxy);
  await vi.runAllTimersAsync();
  // `y` replaces the pending `x` in group A, while B has its own debouncer and keeps `z`.
  expect(change.mock.calls).toEqual([
    ['A', 'y'],
    ['B', 'z'],
  ]);
});

test('a delay test that throws counts as timed out, and the others continue', async () => {
  vi.spyOn(coreController, 'getDelay').mockImplementation(async (url, name) => {
    if (name === 'broken') throw new Error('closed');
    return Delay({ name, url, value: 42 });
  });
  await proxies().proxyDelayTest(['broken', 'good'], 'http://test');
  // Results are published in a batch after 30 ms. Until then the store holds only the "running"
  // marks with the value 0.
  await vi.runAllTimersAsync();
  const delayOf = (name: string) => store.get(delayProvider([name, 'http://test']));
  expect([delayOf('broken'), delayOf('good')]).toEqual([-1, 42]);
});

test('a pending selection is dropped after a profile switch', async () => {
  const change = vi.spyOn(proxies(), 'changeProxy').mockResolvedValue();
  proxies().changeProxyDebounce('Proxy', 'DIRECT');
  // The debounced call compares the ID from the time of the selection with the current one, and
  // gives up if they differ.
  store.set(currentProfileIdProvider, 2n);
  await vi.runAllTimersAsync();
  expect(change).not.toHaveBeenCalled();
});

test('a slow reload of the groups does not overwrite a later one, and an empty response is retried', async () => {
  const profile = newProfile({ label: 'A' });
  store.set(profilesProvider, [profile]);
  store.set(currentProfileIdProvider, profile.id);
  const groups = (...names: string[]) =>
    ProxiesData({
      all: names,
      proxies: new Map(names.map((name) => [name, { name, type: 'Selector', all: [] }])),
    });
  // The responses are handed out in call order: the older reload gets the slow one, the later
  // reload gets the empty one and, on its retry, `New`.
  const slow = deferred<ProxiesData>();
  vi.spyOn(coreController, 'getProxies')
    .mockReturnValueOnce(slow.promise)
    .mockResolvedValueOnce(groups())
    .mockResolvedValueOnce(groups('New'));
  const [older, later] = [proxies().updateGroups(), proxies().updateGroups()];
  await vi.runAllTimersAsync();
  await later;
  // `Old` arrives after `New` has been published. Its round is 1 and the latest is 2, so it is
  // dropped.
  slow.resolve(groups('Old'));
  await older;
  expect(store.get(groupsProvider).map(({ name }) => name)).toEqual(['New']);
});
