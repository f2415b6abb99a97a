/*
 * These tests run the permission checks against a host whose phone is described by a JSON file. A
 * test writes that description, calls the action and reads the outcome from the store. The host
 * serves the whole run, but the store is new for each test, so a noted permission or excluded
 * network does not carry over, while the phone's last description does.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { connectHost, type TestHost } from '../../testing/start-host.ts';
import { newStore, type Store } from '../common/atoms.ts';
import { deferred } from '../common/timing.ts';
import { app } from '../native/app.ts';
import { wifiSsidManager } from '../native/wifi-ssid.ts';
import {
  batteryOptimizationDisableProvider,
  currentSSIDProvider,
  locationPermissionsProvider,
} from '../providers/device.ts';
import { loadingProvider } from '../providers/screen-state.ts';
import { excludeSSIDsProvider } from '../providers/settings.ts';
import { permissionsProvider } from './permissions.ts';

let host: TestHost;
let store: Store;
beforeAll(async () => void (host = await connectHost()));
beforeEach(() => void (store = newStore()));
afterAll(() => host.stop());

/**
 * Replaces the whole description, so a field left out of a later call is gone.
 */
const describePhone = (description: object) =>
  writeFile(join(host.folder, 'phone.json'), JSON.stringify(description));
const permissions = () => store.get(permissionsProvider);

test('the location permission is requested only when a network is excluded, and then the SSID is read', async () => {
  await describePhone({ locationPermission: 1, locationAnswer: 0 });
  await permissions().refresh();
  expect([store.get(locationPermissionsProvider), store.get(currentSSIDProvider)]).toEqual(['denied', null]);
  store.set(excludeSSIDsProvider, ['Home']);
  // The check still yields 'denied', but with a network excluded it goes on to the request, whose
  // answer 0 is noted as 'granted'.
  await permissions().refresh();
  expect([store.get(locationPermissionsProvider), store.get(currentSSIDProvider)]).toEqual([
    'granted',
    'Home',
  ]);
  // Now the check itself yields 'granted', so the SSID is read again without a request.
  await describePhone({ locationPermission: 0, wifi: { ssid: 'Office' } });
  await permissions().refresh();
  expect(store.get(currentSSIDProvider)).toBe('Office');
});

test('there is no second request while the permission prompt is open', async () => {
  await describePhone({ locationPermission: 1 });
  store.set(excludeSSIDsProvider, ['Home']);
  const result = deferred<'denied'>();
  const ask = vi.spyOn(wifiSsidManager, 'requestPermission').mockReturnValue(result.promise);
  onTestFinished(() => ask.mockRestore());
  const checks = [permissions().checkLocation(), permissions().checkLocation()];
  // The call that finds a request open returns at once and wins the race. Without that guard both
  // calls would wait for `result`, and this line would never finish.
  await Promise.race(checks);
  result.resolve('denied');
  await Promise.all(checks);
  expect(ask).toHaveBeenCalledTimes(1);
});

test('permanentlyDenied is kept until the permission is granted', async () => {
  store.set(locationPermissionsProvider, 'permanentlyDenied');
  for (const [result, noted] of [
    [1, 'permanentlyDenied'],
    [0, 'granted'],
  ] as const) {
    // Result 1 alone would be noted as 'denied', which must not replace the stronger state.
    await describePhone({ locationPermission: result });
    await permissions().checkLocation();
    expect(store.get(locationPermissionsProvider)).toBe(noted);
  }
});

test('after a visit to the battery settings, the check is retried until the change shows', async () => {
  await describePhone({ batteryOptimizationDisabled: true });
  // Only the first attempt sees false; the retry reaches the real method, which finds true.
  const state = vi.spyOn(app, 'isBatteryOptimizationDisabled').mockResolvedValueOnce(false);
  onTestFinished(() => state.mockRestore());
  permissions().batteryCheckRequested = true;
  const check = permissions().checkBatteryOptimization();
  // Loading starts before the method's first await, so it shows without waiting.
  expect(store.get(loadingProvider('batteryOptimization'))).toBe(true);
  await check;
  expect(store.get(batteryOptimizationDisableProvider)).toBe(true);
  expect(permissions().batteryCheckRequested).toBe(false);
});
