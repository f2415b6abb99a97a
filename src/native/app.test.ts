import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { connectHost, type TestHost } from '../../testing/start-host.ts';
import { app } from './app.ts';
import { wifiSsidManager } from './wifi-ssid.ts';

let host: TestHost;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());

const describePhone = (description: object) =>
  writeFile(join(host.folder, 'phone.json'), JSON.stringify(description));

test('installed apps are deduplicated and have icons usable in an image', async () => {
  const mail = { packageName: 'org.example.mail', label: 'Mail' };
  const notes = { packageName: 'org.example.notes', label: 'Notes' };
  await describePhone({ packages: [mail, notes, mail], chinaPackages: ['org.example.notes'] });
  expect((await app.getPackages()).map(({ label }) => label)).toEqual(['Mail', 'Notes']);
  expect(await app.getChinaPackageNames()).toEqual(['org.example.notes']);
  const icon = await app.getPackageIcon('org.example.mail');
  expect(await (await fetch(icon!)).text()).toContain('<svg');
  expect(await app.getPackageIcon('')).toBeNull();
});

test('Wi-Fi permission codes are mapped to names', async () => {
  await describePhone({ locationPermission: 1, locationAnswer: 2 });
  expect(await wifiSsidManager.checkPermission()).toBe('denied');
  expect(await wifiSsidManager.requestPermission()).toBe('permanentlyDenied');
  expect(await wifiSsidManager.getSsid()).toBeNull();
  await describePhone({ locationPermission: 3 });
  await expect(wifiSsidManager.checkPermission()).rejects.toThrow('not one of the supported values');
});
