/*
 * Starts a host, opens its page in a browser and checks that the app's name appears, both at first
 * and after a reload.
 */
import { afterAll, afterEach, test } from 'vitest';
import { closeBrowser, openPage } from './open-page.ts';
import { startHost, type TestHost } from './start-host.ts';

const hosts: TestHost[] = [];
const newHost = async (options?: Parameters<typeof startHost>[0]) => {
  const host = await startHost(options);
  hosts.push(host);
  return host;
};
afterEach(async () => {
  // `splice(0)` empties the list while handing over its hosts, so none is stopped twice.
  await Promise.all(hosts.splice(0).map((host) => host.stop()));
});
afterAll(closeBrowser);

test('the page shows the phone, and again after a reload', async () => {
  const host = await newHost();
  const page = await openPage(host.address);
  await page.getByText('Lumvane').first().waitFor();
  await page.reload();
  await page.getByText('Lumvane').first().waitFor();
});
