/*
 * Runs an atom made by `accountValue` in a store with fake timers, so that pauses and outages take
 * no real time. Each load is a promise which the test settles by its index, so responses can come
 * late or out of order. The cases cover a change of account, competing loads, repeats after a
 * failure, and what is left once nobody watches.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newStore } from '../../common/atoms.ts';
import { deferred } from '../../common/timing.ts';
import { bootstrapReadyProvider, injectedRaceControllerProvider, ownerKeyProvider } from '../state.ts';
import { accountValue } from './account-value.ts';
import { failure, success, unexpectedFailure, type XbResult } from './results.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const broken = unexpectedFailure('load');

/** A watched value whose loads the test ends one by one. */
function watchValue(options?: { keep?: boolean; retry?: boolean }) {
  const store = newStore();
  store.set(ownerKeyProvider, 'anna');
  store.set(bootstrapReadyProvider, true);
  const loads: ReturnType<typeof deferred<XbResult<string>>>[] = [];
  // `push` returns the new length, so length minus one is the entry just added. `loads.length`
  // therefore counts the loads started so far.
  const value = accountValue(() => loads[loads.push(deferred()) - 1]!.promise, options);
  const watch = () => store.sub(value, () => {});
  async function finish(index: number, result: XbResult<string>) {
    loads[index]!.resolve(result);
    // Runs the pending promise callbacks, but stops short of the shortest retry pause, 200 ms.
    await vi.advanceTimersByTimeAsync(0);
  }
  // `watch()` is called here already, so load 0 is running when a test receives this object.
  return { store, value, loads, watch, unwatch: watch(), finish, read: () => store.get(value) };
}

test('neither the value nor a late response of one account reaches the next', async () => {
  const { store, value, loads, finish, read } = watchValue({ keep: true });
  await finish(0, success('of anna'));
  // Load 1 is still open when the account changes below, and its result ends in the state of the
  // loader for anna.
  void store.set(value);
  expect(read()).toEqual({ status: 'pending', value: 'of anna' });

  store.set(ownerKeyProvider, 'boris');
  await finish(1, success('of anna, late'));
  expect(read()).toEqual({ status: 'pending' });
  await finish(2, success('of boris'));
  expect(read().value).toBe('of boris');

  // Signed out, the built-in sign-in failure takes the place of the load and is not repeated, so
  // the count stays at three.
  store.set(ownerKeyProvider, null);
  expect(read().value).toBeUndefined();
  await vi.runAllTimersAsync();
  expect(read()).toMatchObject({ status: 'rejected', reason: { message: '请先登录' } });
  expect(loads).toHaveLength(3);
});

test('the newest load wins', async () => {
  const { store, value, finish, read } = watchValue();
  void store.set(value);
  // Load 1 comes from `set`, load 0 from watching. Load 0 is no longer the current request when it
  // ends, so its result is not stored.
  await finish(1, success('new'));
  await finish(0, success('old'));
  expect(read()).toEqual({ status: 'fulfilled', value: 'new' });
});

test('a failed load is repeated with growing pauses, but only while it is watched', async () => {
  const { loads, finish, read, unwatch } = watchValue({ keep: true });
  await finish(0, broken);
  // The pauses are 200 * 2 ** 0 = 200 ms, then 400 ms. The status stays rejected during a repeat,
  // because only `reload` sets it to pending.
  await vi.advanceTimersByTimeAsync(200);
  expect([read().status, loads.length]).toEqual(['rejected', 2]);
  await finish(1, broken);
  // One millisecond before the second pause ends. `keep` prevents the value from being dropped, so
  // only the check for a watcher can stop the repeat.
  await vi.advanceTimersByTimeAsync(399);
  unwatch();
  await vi.runAllTimersAsync();
  expect(loads).toHaveLength(2);
});

// Without a stated time the first pause is 5000 ms. Three minutes are 180 s, and 100,000 minutes
// are cut to one day, 86,400 s.
test.each([
  [null, 5],
  [3, 180],
  [100_000, 86_400],
])(
  'a panel that is overloaded for %s minutes is asked again after %i seconds',
  async (retryAfterMinutes, seconds) => {
    const { loads, finish } = watchValue();
    await finish(0, failure({ $kind: 'XbRateLimit', message: '', retryAfterMinutes }));
    await vi.advanceTimersByTimeAsync(seconds * 1000 - 1);
    expect(loads).toHaveLength(1);
    await vi.advanceTimersByTimeAsync(1);
    expect(loads).toHaveLength(2);
  },
);

test.each([true, false])(
  'while no endpoint responds, a failed load waits for one, with `retry` %s',
  async (retry) => {
    const { store, loads, finish } = watchValue({ retry });
    const outage = deferred();
    // Must be set before the load fails, because the loader reads the controller only after the
    // result is in.
    store.set(injectedRaceControllerProvider, { isOutage: true, outageEnd: () => outage.promise } as never);
    await finish(0, broken);
    await vi.runAllTimersAsync();
    expect(loads).toHaveLength(1);
    outage.resolve();
    await vi.runAllTimersAsync();
    expect(loads).toHaveLength(2);
  },
);

test('without `retry` a failure stays if any endpoint responds', async () => {
  const { loads, finish } = watchValue({ retry: false });
  await finish(0, broken);
  await vi.runAllTimersAsync();
  expect(loads).toHaveLength(1);
});

test.each([
  [true, 'first', 1],
  [false, undefined, 2],
])('with `keep` %s, a screen that is opened again finds %s', async (keep, found, loadCount) => {
  const { loads, finish, read, watch, unwatch } = watchValue({ keep });
  await finish(0, success('first'));
  unwatch();
  // Lets the timer set by unwatching fire. Without `keep` it drops the value, so watching again
  // starts a second load.
  await vi.runAllTimersAsync();
  watch();
  expect([read().value, loads.length]).toEqual([found, loadCount]);
});
