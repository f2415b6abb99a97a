/*
 * Tests two hooks: one that lets a single submit run at a time, and a countdown from 60 seconds.
 * The submit test settles its request by hand, and the countdown tests move a fake clock, with or
 * without firing its timers.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { deferred } from '../../common/timing.ts';
import { useCountdown, useSubmitGuard } from './guards.ts';

afterEach(() => void vi.useRealTimers());

test('a second submit in the same turn is dropped, and a failure frees the guard', async () => {
  const { result, act } = await renderHook(useSubmitGuard);
  const { guardSubmit } = result.current;
  const request = deferred<string>();
  const action = vi.fn(() => request.promise);
  const calls: Promise<unknown>[] = [];
  // Both calls happen before React renders again, so the guard can't rely on `submitting` to drop
  // the second. The dropped call resolves to undefined rather than rejecting.
  await act(() => void calls.push(guardSubmit(action).catch(String), guardSubmit(action)));
  expect(result.current.submitting).toBe(true);

  await act(async () => request.reject('rejected'));
  expect(await Promise.all(calls)).toEqual(['rejected', undefined]);
  expect(action).toHaveBeenCalledOnce();
  expect(result.current.submitting).toBe(false);
  await act(async () => expect(await guardSubmit(async () => 'again')).toBe('again'));
});

async function startCountdown() {
  const hook = await renderHook(useCountdown);
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  await hook.act(() => hook.result.current.start());
  return hook;
}

test('the countdown shows every second from 60 to 0 and leaves no timer', async () => {
  const { result, act } = await startCountdown();
  for (let seconds = 60; seconds > 0; seconds--) {
    expect(result.current.seconds).toBe(seconds);
    await act(() => void vi.advanceTimersByTime(1000));
  }
  expect(result.current.seconds).toBe(0);
  expect(vi.getTimerCount()).toBe(0);
});

// Setting the system time fires no timers, as if they had been suspended. Remaining time is
// rounded up: after 59.9 s, 0.1 s is left and shows as 1. A clock set back ends the countdown
// instead of prolonging it.
test.each([
  ['45 s in the background', 45_000, 15],
  ['59.9 s in the background', 59_900, 1],
  ['60 s in the background', 60_000, 0],
  ['the clock was set back', -600_000, 0],
])('the countdown is right on resume although no timer fired: %s', async (_, change, seconds) => {
  const { result, act } = await startCountdown();
  vi.setSystemTime(Date.now() + change);
  // Already right before the event, whereas `seconds` is checked only after `visibilitychange`.
  expect(result.current.isRunning()).toBe(seconds > 0);
  await act(() => void document.dispatchEvent(new Event('visibilitychange')));
  expect(result.current.seconds).toBe(seconds);
});
