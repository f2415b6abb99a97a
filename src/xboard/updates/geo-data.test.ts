/*
 * Checks when geo data is fetched again, with a clock that the tests move by hand. A full refresh
 * makes four calls to the core, and its time is stored in the preferences only if all of them
 * succeed. That stored time and the outcome of the last refresh decide whether the next call does
 * anything; a separate timer starts a refresh after the VPN does.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { bridge } from '../../../bridge/client.ts';
import { connectHost } from '../../../testing/start-host.ts';
import { newStore } from '../../common/atoms.ts';
import { coreController } from '../../core/core-controller.ts';
import { preferences } from '../../native/preferences.ts';
import { runTimeProvider } from '../../providers/running.ts';
import { day } from '../util/interval.ts';
import { geoUpdateServiceProvider } from './geo-data.ts';

const key = 'xb_geo_last_update_at_ms';
const halfHour = 30 * 60 * 1000;

beforeEach(async () => {
  const host = await connectHost();
  onTestFinished(() => host.stop());
  // Faked only after the host has connected, so that its start runs on real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('no response from the core is not an update', async () => {
  const update = vi.spyOn(coreController, 'updateGeoData');
  await newStore().get(geoUpdateServiceProvider).refresh();
  expect(update).toHaveBeenCalledTimes(4);
  expect(await bridge.call('preferences.read')).not.toHaveProperty(key);
});

test('an incomplete refresh is repeated after 30 minutes, a complete one after a week', async () => {
  const update = vi.spyOn(coreController, 'updateGeoData').mockResolvedValue('');
  // An empty string means success. One message among the four calls makes the whole first refresh
  // incomplete.
  update.mockResolvedValueOnce('download failed');
  const geo = newStore().get(geoUpdateServiceProvider);
  // Each time is counted from the previous row: nothing happens 1 ms before the 30 minutes are
  // over, and four calls follow 1 ms later.
  for (const [later, updates] of [
    [0, 4],
    [halfHour - 1, 0],
    [1, 4],
    [7 * day - 1, 0],
    [1, 4],
  ] as const) {
    vi.advanceTimersByTime(later);
    update.mockClear();
    // Two calls at once must share one refresh: 4 updates, not 8.
    await Promise.all([geo.refresh(), geo.refresh()]);
    expect(update, `${later} ms later`).toHaveBeenCalledTimes(updates);
  }
  expect(await preferences.get(key)).toBe(Date.now());
});

test('the refresh comes 45 seconds after the last start, unless the VPN has stopped', () => {
  const store = newStore();
  const geo = store.get(geoUpdateServiceProvider);
  const refresh = vi.spyOn(geo, 'refresh').mockResolvedValue();
  const refreshesWithin = (time: number, after: () => void) => {
    refresh.mockClear();
    geo.scheduleAfterVpnStart();
    after();
    vi.advanceTimersByTime(time);
    return refresh.mock.calls.length;
  };
  store.set(runTimeProvider, 0);
  expect(refreshesWithin(44_999, () => {})).toBe(0);
  // The timer of the line before has 1 ms left. A count of 1 shows that the new start replaced it.
  expect(refreshesWithin(45_000, () => {})).toBe(1);
  expect(refreshesWithin(day, () => geo.cancelScheduled())).toBe(0);
  expect(refreshesWithin(day, () => store.set(runTimeProvider, null))).toBe(0);
});
