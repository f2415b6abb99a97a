/*
 * Checks the delay measurements against a scripted core, without any user interface. The setUp
 * function puts one group into a new store and replaces the core's delay call by lists of answers
 * that are used up in order. Deferred answers hold a measurement open, so that a test can look at
 * the state in between or let a second one overtake it. Results are read where the shell reads
 * them: the latency of the home tab, the delay in the list, and the progress and end of a group
 * test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { setupActionProvider } from '../../../actions/setup-action.ts';
import { newStore } from '../../../common/atoms.ts';
import { deferred } from '../../../common/timing.ts';
import { coreController } from '../../../core/core-controller.ts';
import { Delay, Group, Proxy } from '../../../models/proxies.ts';
import { groupsProvider } from '../../../providers/proxies.ts';
import { sessionRevisionProvider } from '../../state.ts';
import {
  groupTestEndProvider,
  groupTestProgressProvider,
  groupTestRemainingSeconds,
  homeLatencyProvider,
  measureLatency,
  nodeDelayProvider,
  testGroup,
} from './delay-tests.ts';
import { XbNodesAdapter } from './node-groups.ts';

/**
 * Belongs to the group and is half of the key under which a node's delay is looked up.
 */
const testUrl = 'http://group.test/';

afterEach(() => vi.restoreAllMocks());

/** One group whose members respond with the given delays, one after the other. */
function setUp(script: Record<string, (number | Promise<number>)[]>) {
  const store = newStore();
  // The first name becomes the current node and so the line that measureLatency uses by default.
  const names = Object.keys(script);
  const all = names.map((name) => Proxy({ name, type: 'Http' }));
  store.set(groupsProvider, [
    Group({ name: 'Proxy', type: 'Selector', hidden: false, now: names[0]!, testUrl, all }),
  ]);
  vi.spyOn(store.get(setupActionProvider), 'recoverCore').mockResolvedValue(true);
  // Takes one answer off the node's list for each call, so a script needs as many entries as calls
  // are expected.
  const getDelay = vi
    .spyOn(coreController, 'getDelay')
    .mockImplementation(async (url, name) => Delay({ name, url, value: await script[name]!.shift()! }));
  const shown = (node: string) => store.get(nodeDelayProvider([node, testUrl]));
  return { store, getDelay, shown, group: store.get(XbNodesAdapter.groups)[0]! };
}

// In the second row 0 counts as no answer and -1 as a timeout, which leaves 180. In the third all
// attempts time out: the home tab has no value, while the list records -1.
test.each([
  [[240, 95, 130], 95, 95],
  [[0, -1, 180], 180, 180],
  [[-1, -1, -1], null, -1],
])('of the delays %j the home tab keeps %s and the list %s', async (delays, latency, listed) => {
  // The first three answers serve a first measurement, so the second has an old value of 50 to
  // replace or clear.
  const { store, shown } = setUp({ HK: [50, 50, 50, ...delays] });
  await measureLatency(store);
  expect(store.get(homeLatencyProvider)).toBe(50);
  await measureLatency(store);
  expect(store.get(homeLatencyProvider)).toBe(latency);
  await expect.poll(() => shown('HK')).toBe(listed);
});

test('a built-in target is not measured and clears the latency', async () => {
  const { store, getDelay } = setUp({ HK: [50, 50, 50], DIRECT: [] });
  await measureLatency(store);
  await measureLatency(store, { group: 'Proxy', node: 'DIRECT' });
  expect(store.get(homeLatencyProvider)).toBeNull();
  // The three calls are those for HK; the built-in target added none.
  expect(getDelay).toHaveBeenCalledTimes(3);
});

test('a slow measurement of the previous line does not replace that of the new one', async () => {
  const timeout = deferred<number>();
  const { store } = setUp({ Dead: [timeout.promise, -1, -1], HK: [80, 80, 80] });
  // Not awaited: its first attempt hangs on the deferred answer while the other line is measured.
  const previous = measureLatency(store);
  await measureLatency(store, { group: 'Proxy', node: 'HK' });
  // The old measurement now ends with three timeouts. Its null would erase the 80 if a newer round
  // had not begun.
  timeout.resolve(-1);
  await previous;
  expect(store.get(homeLatencyProvider)).toBe(80);
});

test('the next account does not see the latency of the previous one, nor a late result', async () => {
  const late = deferred<number>();
  const { store } = setUp({ HK: [80, 80, 80, late.promise, 80, 80] });
  await measureLatency(store);
  const measurement = measureLatency(store);
  // The latency is stored by session, so the new one starts at null although the old value still
  // exists.
  store.set(sessionRevisionProvider, 1);
  expect(store.get(homeLatencyProvider)).toBeNull();
  late.resolve(80);
  await measurement;
  // The late result must not appear here, as the measurement writes to the session in which it
  // began.
  expect(store.get(homeLatencyProvider)).toBeNull();
});

test('a group test retries only timeouts, three times at most, and then cools down', async () => {
  const last = deferred<number>();
  const { store, getDelay, shown, group } = setUp({
    Good: [50],
    Dead: [-1, -1, -1],
    Slow: [-1, -1, last.promise],
  });
  const run = testGroup(store, group);
  // Good needed one attempt and Dead has used up three; Slow waits in its third and so shows 0,
  // not its earlier timeouts.
  await expect.poll(() => ['Good', 'Dead', 'Slow'].map(shown)).toEqual([50, -1, 0]);
  expect(store.get(groupTestProgressProvider('Proxy'))).toEqual({ finished: 2, total: 3 });
  expect(await testGroup(store, group)).toBe('running');

  last.resolve(180);
  expect(await run).toBe('done');
  await expect.poll(() => shown('Slow')).toBe(180);
  // Under another name no test is running, so the refusal comes from the cooldown that all groups
  // share.
  expect(await testGroup(store, { ...group, name: 'Other' })).toBe('coolingDown');
  // One call for Good and three each for Dead and Slow; the two refused tests made none.
  expect(getDelay).toHaveBeenCalledTimes(7);

  const end = store.get(groupTestEndProvider)!;
  const secondsAfter = (milliseconds: number) => groupTestRemainingSeconds(end, end + milliseconds);
  // At 59,999 ms, 59 whole seconds have passed and one is left. At -1 the clock is before the end,
  // which counts as no cooldown.
  expect([0, 59_999, 60_000, -1].map(secondsAfter)).toEqual([60, 1, 0, 0]);
});

test('a group test without any response from the core does not cool down', async () => {
  const { store, getDelay, group } = setUp({ HK: [] });
  // An answer without a value means that the core did not respond, unlike -1 for a timeout, so no
  // end time is set and the second test may start at once.
  getDelay.mockImplementation(async (url, name) => Delay({ name, url, value: null }));
  expect(await testGroup(store, group)).toBe('failed');
  getDelay.mockImplementation(async (url, name) => Delay({ name, url, value: 50 }));
  expect(await testGroup(store, group)).toBe('done');
});

test('a node stays marked until the last of two overlapping measurements has ended', async () => {
  const slow = deferred<number>();
  // The home measurement starts first and takes the deferred answer; the group test gets 70, and
  // the two 90s remain for the home tab's other attempts.
  const { store, shown, group } = setUp({ HK: [slow.promise, 70, 90, 90] });
  const home = measureLatency(store);
  await testGroup(store, group);
  // The group test has stored 70, but one measurement is still counted, so the node remains
  // marked.
  expect(shown('HK')).toBe(0);
  slow.resolve(60);
  await home;
  // The home measurement ends last and stores the best of 60, 90 and 90 over the 70.
  await expect.poll(() => shown('HK')).toBe(60);
});
