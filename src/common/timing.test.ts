/*
 * Fake timers let these tests step through delays to the exact millisecond. Each test replaces
 * them anew and restores the real ones, so no pending timer reaches the next test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { debouncer, retry, throttler, withTimeout } from './timing.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a debouncer runs the last action after the delay, immediately when flushed, never when cancelled', () => {
  const ran: number[] = [];
  const saving = debouncer();
  for (const n of [1, 2, 3]) {
    saving.call(() => ran.push(n));
    vi.advanceTimersByTime(100);
  }
  // The third call came at 200 ms and the clock is now at 300, so its action is due at 800: 499 ms
  // is one too few.
  vi.advanceTimersByTime(499);
  expect(ran).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(ran).toEqual([3]);
  saving.call(() => ran.push(4));
  saving.flush();
  // The first flush emptied the pending action, so 4 must not run twice.
  saving.flush();
  saving.call(() => ran.push(5));
  saving.cancel();
  vi.runAllTimers();
  expect(ran).toEqual([3, 4]);
});

test('a throttler runs one action per window, at its end or its start, and survives a failing one', () => {
  const ran: string[] = [];
  const atEnd = throttler(300);
  expect([atEnd.call(() => ran.push('a')), atEnd.call(() => ran.push('b'))]).toEqual([false, true]);
  expect(ran).toEqual([]);
  vi.advanceTimersByTime(300);
  expect(ran).toEqual(['a']);
  atEnd.call(() => {
    throw new Error('failed');
  });
  expect(() => vi.advanceTimersByTime(300)).toThrow('failed');
  // Accepted only because the window closes even when its action throws; otherwise each later call
  // would be dropped.
  expect(atEnd.call(() => {})).toBe(false);

  const atStart = throttler(300);
  atStart.call(() => ran.push('c'), { fire: true });
  expect(atStart.call(() => ran.push('d'), { fire: true })).toBe(true);
  vi.runAllTimers();
  expect(ran).toEqual(['a', 'c']);
});

test('withTimeout returns the fallback after the timeout', async () => {
  const late = withTimeout(new Promise(() => {}), () => 'none');
  await vi.advanceTimersByTimeAsync(180_000);
  expect(await late).toBe('none');
  expect(await withTimeout(Promise.resolve(1), () => 'none')).toBe(1);
  // The timer must be cleared when the promise wins too, or it would stay pending for three
  // minutes.
  expect(vi.getTimerCount()).toBe(0);
});

test('retry repeats a task while its result is unacceptable, up to maxAttempts', async () => {
  // The result is the number of calls so far, counting the current one.
  const task = vi.fn(async () => task.mock.calls.length);
  const last = retry(task, () => true, { delay: 50 });
  // Attempts run at 0, 50 and 100 ms. The third is returned although it is unacceptable, with no
  // delay after it.
  await vi.advanceTimersByTimeAsync(100);
  expect(await last).toBe(3);
  expect(vi.getTimerCount()).toBe(0);
  // The count carries on from the three calls above, so 4 means a single attempt.
  expect(await retry(task, () => false)).toBe(4);
  await expect(retry(task, () => false, { maxAttempts: 0 })).rejects.toThrow('retry error');
});
