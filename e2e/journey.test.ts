/** What a newcomer does, step by step, in the real page: each test goes on where the last one ended. */
import { once } from 'node:events';
import { connect, createServer, type AddressInfo, type Server, type Socket } from 'node:net';
import { pipeline, Transform } from 'node:stream';
import type { Locator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { fetchBy, freePort, startSite, startSocks5, type TestServer } from '../testing/servers.ts';
import { loadAppLocalizations, type AppLocalizations } from '../src/l10n/localizations.ts';
import { layoutFaults } from './layout-faults.ts';
import { newPhone } from './new-phone.ts';
import { closeBrowser, openPage } from '../testing/open-page.ts';
import { axeViolations } from './axe-violations.ts';
import { startHost, type TestHost } from '../testing/start-host.ts';

let host: TestHost;
let page: Page;
/** In the language that the page speaks now. */
let texts: AppLocalizations;
let port: number;
let subscription: TestServer, site: TestServer, north: TestServer, south: TestServer;
let roadToNorth: Server;
const pageErrors: Error[] = [];

const profile = () => {
  const testUrl = `http://site.test:${site.port}/`;
  return `
proxies:
  - { name: North, type: socks5, server: 127.0.0.1, port: ${(roadToNorth.address() as AddressInfo).port} }
  - { name: South, type: socks5, server: 127.0.0.1, port: ${south.port} }
proxy-groups:
  - { name: Proxy, type: select, proxies: [North, South, Auto], url: "${testUrl}" }
  - { name: Auto, type: fallback, proxies: [North, South], url: "${testUrl}" }
rules: ["DOMAIN,auto.test,Auto", "DOMAIN,south.test,South", "MATCH,Proxy"]`;
};

/** Leads to the server, whose answers come late as from far away. */
async function startLongRoad(server: TestServer): Promise<Server> {
  const road = createServer((client) => {
    const late = new Transform({ transform: (data, _, done) => void setTimeout(done, 100, null, data) });
    pipeline(client, connect(server.port, '127.0.0.1'), late, client, () => {});
  });
  await once(road.listen(0, '127.0.0.1'), 'listening');
  return road;
}

beforeAll(async () => {
  [texts, port, north, south] = await Promise.all([
    loadAppLocalizations('en'),
    freePort(),
    startSocks5(),
    startSocks5(),
  ]);
  roadToNorth = await startLongRoad(north);
  site = await startSite(({ url }, response) => {
    if (url !== '/endless') return void response.end('hello');
    const timer = setInterval(() => response.write(Buffer.alloc(5000)), 100);
    response.once('close', () => clearInterval(timer));
  });
  subscription = await startSite((_request, response) => {
    response.setHeader('subscription-userinfo', 'upload=0; download=0; total=1073741824; expire=0');
    response.end(profile());
  });
  host = await startHost({ folder: await newPhone(port) });
  page = await openPage(host.address);
  page.on('pageerror', (error) => pageErrors.push(error));
});
afterEach(() => expect(pageErrors.splice(0)).toEqual([]));
afterAll(async () => {
  await closeBrowser();
  for (const server of [subscription, site, north, south]) server.stop();
  roadToNorth.close();
  await host.stop();
});

/** Not what lies below the page or dialog on top, or beside the open tab. */
const inReach = (locator: Locator) => locator.and(page.locator(':not([inert] *)'));
const button = (name: string | RegExp) => inReach(page.getByRole('button', { name, exact: true }));
/** The name of a row goes on with its description, that of the start button with the time. */
const buttonFrom = (start: string) => button(new RegExp(`^${start}`));
const shown = (text: string | RegExp) => inReach(page.getByText(text)).filter({ visible: true }).first();
const back = () => button(texts.back).click();

async function choose(item: string) {
  await button(texts.showMenu).click();
  await page.getByRole('menuitem', { name: item }).click();
}

/** By the bar or the rail; a phone keeps the further pages under its tools. */
async function onPage(title: string, work: () => Promise<void>) {
  const entry = (name: string) => inReach(page.getByRole('navigation').getByRole('button', { name }));
  await entry(texts.tools).waitFor();
  const isTool = (await entry(title).count()) === 0;
  await entry(isTool ? texts.tools : title).click();
  if (isTool) await buttonFrom(title).click();
  await inReach(page.getByRole('heading', { name: title, exact: true })).waitFor();
  await work();
  if (isTool) await back();
}

/** Asked again, since what fades in or out is neither readable nor in its place for a moment. */
const expectReadable = () =>
  expect.poll(async () => [...(await layoutFaults(page)), ...(await axeViolations(page))]).toEqual([]);

const visit = (name: string) => fetchBy('http', port, `http://${name}:${site.port}/`);

const expectToLeaveBy = (upstream: TestServer, name: string) =>
  vi.waitFor(async () => {
    expect(await visit(name)).toBe('200 hello');
    expect(upstream.asked).toContain(name);
  });

/** Goes on until somebody closes the connection. */
async function startDownload(name: string): Promise<Socket> {
  const socket = connect(port, '127.0.0.1').on('error', () => {});
  socket.write(`CONNECT ${name}:${site.port} HTTP/1.1\r\n\r\n`);
  await once(socket, 'data');
  socket.write(`GET /endless HTTP/1.1\r\nHost: ${name}\r\n\r\n`);
  return socket.resume();
}

/** What the cards of the open tab say, in their order: "North Socks5 12 ms". */
async function cards(): Promise<string[]> {
  const all = await inReach(page.getByRole('tabpanel').locator('[data-press]')).allInnerTexts();
  return all.map((text) => text.replaceAll(/\s+/g, ' '));
}
const selectedCard = () =>
  inReach(page.getByRole('tabpanel').getByRole('button', { pressed: true })).getAttribute('aria-label');
/** The floating one; a card without a delay has a button of the same name. */
const testDelays = () => button(texts.delayTest).last().click();

test('a profile is added by its address', async () => {
  await button('Agree').waitFor();
  await expectReadable();
  await button('Agree').click();
  await onPage('Profiles', async () => {
    await expectReadable();
    await button('Add Profile').click();
    await buttonFrom('URL').click();
    await page.getByRole('textbox').fill(`http://127.0.0.1:${subscription.port}/line`);
    await expectReadable();
    await button('Submit').click();
    await shown('0B / 1GB').waitFor();
    await expectReadable();
  });
});

test('traffic goes where the rules say, and the screens show it', async () => {
  await onPage('Dashboard', () => buttonFrom('Start').click());
  await expectToLeaveBy(north, 'site.test');
  await expectToLeaveBy(south, 'south.test');
  expect(north.asked).not.toContain('south.test');

  const download = await startDownload('film.test');
  await shown(/↓ [\d.]+KB\/s/).waitFor();
  await shown(/^[\d.]+[KM]B$/).waitFor();
  await shown(/^00:\d\d:(?!00)/).waitFor();
  await expectReadable();

  const film = inReach(page.getByRole('listitem')).filter({ hasText: `tcp://film.test:${site.port}` });
  await onPage('Connections', async () => {
    await film.getByText(/[\d.]+[KM]B ↓/).waitFor();
    await film.getByRole('button', { name: 'North' }).waitFor();
    await expectReadable();
    await film.getByRole('button', { name: 'Close' }).click();
    await film.waitFor({ state: 'detached' });
    await expect.poll(() => download.closed).toBe(true);
  });
  await onPage('Requests', async () => {
    // The app's own requests may have pushed it out of sight.
    await button('Search').click();
    await page.getByRole('textbox').fill('FILM');
    await film.waitFor();
    await expectReadable();
    await film.getByRole('button', { name: 'film.test' }).click();
    await shown('Proxy chains').waitFor();
    await expectReadable();
    await back();
    await back();
  });
});

test('the next request leaves through the picked proxy', () =>
  onPage('Proxies', async () => {
    await button('South').click();
    await expect.poll(selectedCard).toBe('South');
    await expectToLeaveBy(south, 'picked.test');
  }));

test('sorted by delay, the nearer proxy comes first', async () => {
  expect((await cards())[0]).toMatch(/^North/);
  await choose('Settings');
  await button('Delay').click();
  await expectReadable();
  await button('Close').click();
  // A busy machine may hold up one test for longer than the long road does.
  await vi.waitFor(async () => {
    await testDelays();
    await expect.poll(async () => (await cards())[0], { timeout: 5000 }).toMatch(/^South Socks5 \d+ ms$/);
  });
  await expect.poll(cards).toContainEqual(expect.stringMatching(/^Auto Fallback\(North\) \d{3,} ms$/));
  await expectReadable();
});

test('a dead upstream fails its test, the automatic group moves on, and the screens say so', async () => {
  await expectToLeaveBy(north, 'auto.test');
  north.stop();
  await testDelays();
  await expect.poll(async () => (await cards()).at(-1)).toBe('North Socks5 Timeout');
  await expect.poll(cards).toContainEqual(expect.stringMatching(/^Auto Fallback\(South\) \d+ ms$/));
  await page.getByRole('tab', { name: 'Auto' }).click();
  await expect.poll(selectedCard).toBe('South');
  await expectReadable();
  await expectToLeaveBy(south, 'auto.test');
});

test('a reload finds the proxy running, and stop ends it', async () => {
  await page.reload();
  await buttonFrom('Stop').waitFor();
  await expectToLeaveBy(south, 'reloaded.test');
  await buttonFrom('Stop').click();
  await vi.waitFor(() => expect(visit('stopped.test')).rejects.toThrow('fetch failed'));
  await buttonFrom('Start').waitFor();
});

test('after a restart of the host it starts again, with the proxy that was picked', async () => {
  await host.kill();
  await page.getByText('Lumvane is not running').waitFor();
  host = await startHost({ folder: host.folder, port: host.port });
  await buttonFrom('Start').click();
  await expectToLeaveBy(south, 'again.test');
  await buttonFrom('Stop').waitFor();
});

test('the screens off the beaten track are readable too', async () => {
  const lookAt = async (text: string | RegExp) => {
    await shown(text).waitFor();
    await expectReadable();
  };
  await onPage('Dashboard', async () => {
    await button('Edit').click();
    await button('Add').click();
    await lookAt('Add');
    for (const card of ['Outbound mode', 'VPN', 'Memory info']) await button(`Add: ${card}`).click();
    await button('Close').click();
    await expectReadable();
    await button('Save').click();
  });
  await onPage('Profiles', async () => {
    await choose('Preview');
    await lookAt('proxy-groups');
    await back();
    await choose('Edit');
    await lookAt('Upload');
    await button('Edit').click();
    await lookAt('proxy-groups');
    await back();
    await back();
    await button('Add Profile').click();
    await buttonFrom('QR code').click();
    await lookAt('The camera cannot be used');
    await button('Close').click();
    await back();
  });
  await onPage('Proxies', async () => {
    await choose('Settings');
    await button('List').click();
    await button('Close').click();
    await button('Proxy').click();
    await lookAt('Fallback(');
  });
  await onPage('Application', () => page.getByRole('switch', { name: 'Logcat' }).click());
  await onPage('Logs', () => lookAt('[APP]'));
});

/** Each with something on it. */
async function expectAllPagesReadable() {
  const download = await startDownload('film.test');
  const contents = {
    dashboard: texts.memoryInfo,
    proxies: 'Socks5',
    profiles: '1GB',
    connections: 'film.test',
    requests: 'tcp://',
    logs: '[APP]',
  };
  for (const name of Object.keys(contents) as (keyof typeof contents)[])
    await onPage(texts[name], async () => {
      await shown(contents[name]).waitFor();
      await expectReadable();
    });
  download.destroy();
}

// The language with the longest words stays for what follows.
test.each(['ja', 'zh_CN', 'en', 'ru'] as const)('all is readable in the language %s', async (locale) => {
  await onPage(texts.tools, async () => {
    await buttonFrom(texts.language).click();
    await page.getByRole('radio', { name: texts[locale] }).click();
  });
  texts = await loadAppLocalizations(locale);
  await expectAllPagesReadable();
});

test('all is readable in the dark', async () => {
  await onPage(texts.theme, () => button(texts.dark).click());
  await page.locator('[data-dark]').first().waitFor({ state: 'attached' });
  await expectAllPagesReadable();
});

test('all is readable on a tablet, where a rail offers every page', async () => {
  await page.setViewportSize({ width: 820, height: 1180 });
  await page.getByRole('navigation').getByRole('button', { name: texts.connections }).waitFor();
  await expectAllPagesReadable();
});
