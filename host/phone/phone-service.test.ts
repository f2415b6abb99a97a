/*
 * Tests the simulated device through the bridge, as the app uses it, with one host for all tests.
 * Most set the scene by rewriting `phone.json` and then check what calls return or which events
 * arrive. Each rewrite replaces the whole file, so settings from an earlier test do not leak into
 * a test that starts with one. The rest cover rejected calls, saved files and payment URLs.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { bridge } from '../../bridge/client.ts';
import { findHost } from '../../bridge/host-connection.ts';
import { connectHost, type TestHost } from '../../testing/start-host.ts';

let host: TestHost;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());

/** Omitted properties take their defaults. */
const describePhone = (description: object) =>
  writeFile(join(host.folder, 'phone.json'), JSON.stringify(description));
const app = (method: string, argument?: unknown) => bridge.invoke('com.tarnwell.brask/app', method, argument);
const wifi = (method: string) => bridge.invoke('wifi_ssid', method);

test('changes to phone.json take effect immediately', async () => {
  expect(await app('isBatteryOptimizationDisabled')).toBe(false);
  await describePhone({ batteryOptimizationDisabled: true, platform: 'linux', sdk: 0 });
  expect(await app('isBatteryOptimizationDisabled')).toBe(true);
  expect((await findHost(host.address)).facts).toMatchObject({ platform: 'linux', sdk: 0 });
  // Cut-off JSON, as if the file were read in the middle of a write. The previous description must
  // stay in force, so the next call still returns true.
  await writeFile(join(host.folder, 'phone.json'), '{ "sdk": ');
  expect(await app('isBatteryOptimizationDisabled')).toBe(true);
  // The output arrives by another way than the result.
  await expect.poll(() => host.output()).toContain('phone.json cannot be read');
});

test('the Wi-Fi name needs Wi-Fi and the permission, and a permanent denial stays', async () => {
  await describePhone({ locationAnswer: 0 });
  // `locationPermission` is omitted and defaults to 1, denied, so the name is withheld although
  // Wi-Fi is connected.
  expect([await wifi('getSsid'), await wifi('checkPermission')]).toEqual([null, 1]);
  // The request applies `locationAnswer`, 0, and thereby grants the permission. The name is then
  // the default, `Home`.
  expect([await wifi('requestPermission'), await wifi('getSsid')]).toEqual([0, 'Home']);
  await describePhone({ locationPermission: 0, connections: ['mobile'] });
  expect(await wifi('getSsid')).toBeNull();
  // The simulated user would answer 0, but after a permanent denial the answer is not used and 2
  // remains.
  await describePhone({ locationPermission: 2, locationAnswer: 0 });
  expect(await wifi('requestPermission')).toBe(2);
});

test('a change of network or Wi-Fi name is reported once', async () => {
  await describePhone({ connections: ['wifi'] });
  const received: string[][] = [];
  const next = new Promise<void>((resolve) => {
    bridge.on('phone.connections', (kinds) => {
      if (received.push(kinds) === 3) resolve();
    });
  });
  expect(await bridge.call('phone.connections')).toEqual(['wifi']);
  await describePhone({ connections: ['mobile'] });
  // Waits for the event before the file changes again. The watcher reads whatever the file holds
  // at that moment, so two quick writes could be seen as one and an expected event would be
  // missing.
  while (received.length === 0) await bridge.call('phone.connections');
  // Changes just `sdk`, which must not cause an event.
  await describePhone({ connections: ['mobile'], sdk: 30 });
  await describePhone({ connections: [] });
  while (received.length === 1) await bridge.call('phone.connections');
  // The connections stay empty and the Wi-Fi name differs, which gives the third event with the
  // same empty list as the second.
  await describePhone({ connections: [], wifi: { ssid: 'Office' } });
  await next;
  expect(received).toEqual([['mobile'], [], []]);
});

test('apps have an icon, and the installer accepts only existing files in the home folder', async () => {
  await describePhone({});
  const icon = (await app('getPackageIcon', { packageName: 'org.example.mail' })) as string;
  expect(await bridge.call('file.readText', icon)).toContain('<svg');
  expect(await app('getPackageIcon', { packageName: 'org.example.none' })).toBeNull();

  const install = (path: string) => bridge.invoke('com.tarnwell.brask/apk_installer', 'installApk', { path });
  // The missing file lies inside the home folder and the next one outside it, so the two get
  // different errors.
  await expect(install(`${host.facts.home}/none.apk`)).rejects.toThrow('no package');
  await expect(install('/etc/passwd')).rejects.toMatchObject({ code: 'forbidden' });
  // The icon stands in for a package: the installer accepts it although it is an SVG file.
  expect(await install(icon)).toBeNull();
  await describePhone({ installApk: 'refuse' });
  await expect(install(icon)).rejects.toThrow('refused');
});

// Every object inherits `constructor`, so the first row fails if methods are looked up without
// checking for own properties. The second row has an unknown channel, the third an existing method
// with an argument of the wrong type.
test.each([
  ['com.tarnwell.brask/app', 'constructor', null, 'not-implemented'],
  ['com.tarnwell.brask/other', 'tip', null, 'not-implemented'],
  ['com.tarnwell.brask/app', 'getPackageIcon', 'no object', 'bad-argument'],
])('a call of %s %s with %j is rejected', async (channel, method, argument, code) => {
  await expect(bridge.invoke(channel, method, argument)).rejects.toMatchObject({ code });
});

test('a saved file gets an unused name and stays inside the download folder', async () => {
  await bridge.call('file.write', 'temporary/a', 'content');
  const save = (name: string) => bridge.call('phone.saveFile', 'temporary/a', name);
  const downloads = join(host.folder, 'downloads');
  expect(await save('back.up.zip')).toBe(join(downloads, 'back.up.zip'));
  // The number goes before the last ending, so `back.up` stays together.
  expect(await save('back.up.zip')).toBe(join(downloads, 'back.up (1).zip'));
  // The slashes become underscores, giving `.._.._.profile`, and then the leading dots are
  // removed. In the next case nothing is left of `..`, so the name falls back to `file`.
  expect(await save('../../.profile')).toBe(join(downloads, '_.._.profile'));
  expect(await save('..')).toBe(join(downloads, 'file'));
  expect(await readFile(join(downloads, 'back.up (1).zip'), 'utf8')).toBe('content');
  await expect(bridge.call('phone.saveFile', 'temporary/none', 'b')).rejects.toThrow('no such file');
});

test('only a payment may open the URL of another app', async () => {
  expect(await bridge.call('phone.open', 'wallet://pay?id=1')).toBe(false);
  expect(await bridge.call('phone.open', 'wallet://pay?id=1', true)).toBe(true);
});
