import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { storeWithCore } from '../../testing/app-core.ts';
import { connectHost, type TestHost } from '../../testing/start-host.ts';
import type { Store } from '../common/atoms.ts';
import { coreController } from '../core/core-controller.ts';
import { memoryProvider } from './polled.ts';

const page = Object.assign(new EventTarget(), { visibilityState: 'visible' });
const show = (state: string) => {
  page.visibilityState = state;
  page.dispatchEvent(new Event('visibilitychange'));
};

let host: TestHost;
let store: Store;
beforeAll(async () => {
  host = await connectHost();
  store = await storeWithCore();
  vi.stubGlobal('document', page);
});
afterAll(async () => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  await host.stop();
});

test('polling continues after a failure, pauses while the page is hidden, and stops with the last subscriber', async () => {
  const getMemory = vi.spyOn(coreController, 'getMemory').mockRejectedValueOnce(new Error('no response'));
  const times = (count: number) => vi.waitFor(() => expect(getMemory).toHaveBeenCalledTimes(count));
  const stop = store.sub(memoryProvider, () => {});
  await times(1);
  await vi.waitFor(() => {
    // Becoming visible ends the current pause early, so the retry need not wait the full interval.
    show('visible');
    expect(store.get(memoryProvider)).toBeGreaterThan(1_000_000);
  });
  const before = getMemory.mock.calls.length;
  show('hidden');
  // An explicit refresh loads even while hidden, which accounts for exactly one call.
  await store.set(memoryProvider);
  await times(before + 1);
  show('visible');
  await times(before + 2);
  stop();
  show('visible');
  await store.set(memoryProvider);
  // The third call is the explicit refresh above; showing the page after `stop` adds none.
  expect(getMemory).toHaveBeenCalledTimes(before + 3);
});
