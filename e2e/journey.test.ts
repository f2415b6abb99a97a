/** What a newcomer does, step by step, in the real page: each test goes on where the last one ended. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { fetchBy, freePort, startSite, startSocks5, type TestServer } from '../host/core/test-core.ts';
import { newPhone } from './new-phone.ts';
import { closeBrowser, openPage } from './open-page.ts';
import { seriousFaults } from './serious-faults.ts';
import { startHost, type TestHost } from './start-host.ts';

let host: TestHost;
let page: Page;
let port: number;
let [subscription, site, north, south]: TestServer[] = [];

const profile = () => {
  const test = `http://site.test:${site!.port}/`;
  return `
proxies:
  - { name: North, type: socks5, server: 127.0.0.1, port: ${north!.port} }
  - { name: South, type: socks5, server: 127.0.0.1, port: ${south!.port} }
proxy-groups:
  - { name: Proxy, type: select, proxies: [North, South, Auto], url: "${test}" }
  - { name: Auto, type: fallback, proxies: [North, South], url: "${test}", interval: 30 }
rules: ["DOMAIN,auto.test,Auto", "DOMAIN,direct.test,DIRECT", "MATCH,Proxy"]`;
};

beforeAll(async () => {
  [port, site, north, south] = await Promise.all([
    freePort(),
    startSite((_request, response) => response.end('hello')),
    startSocks5(),
    startSocks5(),
  ]);
  subscription = await startSite((_request, response) => {
    response.setHeader('subscription-userinfo', 'upload=0; download=0; total=1073741824; expire=0');
    response.end(profile());
  });
  host = await startHost({ folder: await newPhone(port) });
  page = await openPage(host.address);
});
afterAll(async () => {
  await closeBrowser();
  for (const server of [subscription, site, north, south]) server?.stop();
  await host.stop();
});

const button = (name: string | RegExp) => page.getByRole('button', { name });
const open = (name: string) => page.getByRole('navigation').getByRole('button', { name }).click();
const visit = (name: string) => fetchBy('http', port, `http://${name}:${site!.port}/`);

test('a profile is added by its address', async () => {
  await button('Agree').click();
  await open('Profiles');
  await button('Add Profile').click();
  await button(/URL/).click();
  await page.getByRole('textbox').fill(`http://127.0.0.1:${subscription!.port}/my%20line`);
  await button('Submit').click();
  await page.getByText('1GB').waitFor();
  expect(await seriousFaults(page)).toEqual([]);
});

test('traffic goes where the rules say, and the screens show it', async () => {
  await open('Dashboard');
  await button('Start').click();
  await vi.waitFor(async () => expect(await visit('site.test')).toBe('200 hello'), 10_000);
  expect(north!.asked).toContain('site.test');
  await page.getByText('00:00:0').waitFor();
  expect(await seriousFaults(page)).toEqual([]);
  await open('Tools');
  await button(/Requests/).click();
  await page.getByText('site.test').first().waitFor();
  expect(await seriousFaults(page)).toEqual([]);
  await page.goBack();
});

test('the next request leaves through the picked proxy', async () => {
  await open('Proxies');
  await button(/South/).first().click();
  await vi.waitFor(async () => {
    await visit('picked.test');
    expect(south!.asked).toContain('picked.test');
  }, 10_000);
  await button('Delay Test').click();
  await page.getByText(/\d ms/).first().waitFor();
  expect(await seriousFaults(page)).toEqual([]);
});

test('a dead upstream is shown, and the automatic group moves on', async () => {
  north!.stop();
  await button('Delay Test').click();
  await page.getByText('Timeout').first().waitFor();
  await vi.waitFor(async () => expect(await visit('auto.test')).toBe('200 hello'), 10_000);
  expect(south!.asked).toContain('auto.test');
});

test('a reload shows the proxy running, and after a restart of the host it starts again', async () => {
  await page.reload();
  await button('Stop').waitFor();
  await button('Stop').click();
  await button('Start').waitFor();
  await host.kill();
  host = await startHost({ folder: host.folder, port: host.port });
  await vi.waitFor(async () => {
    await button('Start').click({ timeout: 1000 });
    await button('Stop').waitFor({ timeout: 2000 });
  }, 15_000);
  await vi.waitFor(async () => expect(await visit('again.test')).toBe('200 hello'), 10_000);
});
