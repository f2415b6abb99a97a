/*
 * Drives `loadingRun` with fake timers to check how long its indicator stays visible, across two
 * overlapping runs on one tag.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { newStore } from '../common/atoms.ts';
import { deferred } from '../common/timing.ts';
import { loadingProvider } from '../providers/screen-state.ts';
import { loadingRun } from './safe-run.ts';

afterEach(() => void vi.useRealTimers());

test('the loading indicator stays for at least a second, and until a later run ends', async () => {
  vi.useFakeTimers();
  const store = newStore();
  const isShownAfter = async (time: number) => {
    await vi.advanceTimersByTimeAsync(time);
    return store.get(loadingProvider('profiles'));
  };
  await loadingRun(store, 'profiles', () => {});
  expect(await isShownAfter(900)).toBe(true);
  // Starts at 900 ms, so the first run's minimum second ends while this one is pending and must
  // not hide the indicator.
  const later = deferred();
  void loadingRun(store, 'profiles', () => later.promise);
  expect(await isShownAfter(5000)).toBe(true);
  later.resolve();
  expect(await isShownAfter(0)).toBe(false);
});
