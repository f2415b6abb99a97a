/** A new user's journey through the real page. Each test continues from the previous one. */
import { once } from 'node:events';
import { connect, createServer, type AddressInfo, type Server, type Socket } from 'node:net';
import { pipeline, Transform } from 'node:stream';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { fetchBy, freePort, startSite, startSocks5, type TestServer } from '../testing/servers.ts';
import { loadAppLocalizations, type AppLocalizations } from '../src/l10n/localizations.ts';
import { layoutViolations } from './layout-violations.ts';
import { newDataFolder } from './new-data-folder.ts';
import { closeBrowser, interactive, openPage, skipUntilVisible } from '../testing/open-page.ts';
import { axeViolations } from './axe-violations.ts';
import { startHost, type TestHost } from '../testing/start-host.ts';
import { stopAtFailure } from './stop-at-failure.ts';

/**
 * Replaced when a test kills and restarts the host, so the teardown has to read the variable then
 * and not keep the first value.
 */
let host: TestHost;
let page: Page;
/** The strings of the page's current language. */
let texts: AppLocalizations;
let port: number;
let subscription: TestServer, site: TestServer, north: TestServer, south: TestServer;
/**
 * Stands in front of North only, which makes South the measurably nearer proxy.
 */
let relayToNorth: Server;
const pageErrors: Error[] = [];

/**
 * A function, because the ports are known only after the servers have started. By its rules
 * auto.test goes to the group Auto, south.test to South and the rest to Proxy, where North comes
 * first.
 */
const profile = () => {
  const testUrl = `http://site.test:${site.port}/`;
  return `
proxies:
  - { name: North, type: socks5, server: 127.0.0.1, port: ${(relayToNorth.address() as AddressInfo).port} }
  - { name: South, type: socks5, server: 127.0.0.1, port: ${south.port} }
proxy-groups:
  - { name: Proxy, type: select, proxies: [North, South, Auto], url: "${testUrl}" }
  - { name: Auto, type: fallback, proxies: [North, South], url: "${testUrl}" }
rules: ["DOMAIN,auto.test,Auto", "DOMAIN,south.test,South", "MATCH,Proxy"]`;
};

/** Relays to the server and delays its responses, to simulate a distant proxy. */
async function startSlowRelay(server: TestServer): Promise<Server> {
  const relay = createServer((client) => {
    // Each chunk on its way back to the client is passed on after 100 ms, as done(null, data).
    // Requests are not delayed, so a response takes at least 100 ms longer.
    const late = new Transform({ transform: (data, _, done) => void setTimeout(done, 100, null, data) });
    // The client is both source and destination, so closing either side ends the whole chain. The
    // empty callback receives the errors of connections that break off.
    pipeline(client, connect(server.port, '127.0.0.1'), late, client, () => {});
  });
  // listen returns the server itself, so its event can be awaited directly. Port 0 picks a free
  // port, which profile reads from address.
  await once(relay.listen(0, '127.0.0.1'), 'listening');
  return relay;
}

beforeAll(async () => {
  [texts, port, north, south] = await Promise.all([
    loadAppLocalizations('en'),
    freePort(),
    startSocks5(),
    startSocks5(),
  ]);
  relayToNorth = await startSlowRelay(north);
  site = await startSite(({ url }, response) => {
    if (url !== '/endless') return void response.end('hello');
    // 5000 bytes every 100 ms are about 50 KB/s, enough for the dashboard to show a rate in KB/s.
    const timer = setInterval(() => response.write(Buffer.alloc(5000)), 100);
    // Without this the timer would go on writing after the client has left.
    response.once('close', () => clearInterval(timer));
  });
  subscription = await startSite((_request, response) => {
    // The total of 1073741824 bytes is 1024 × 1024 × 1024, the 1GB that the first test looks for.
    response.setHeader('subscription-userinfo', 'upload=0; download=0; total=1073741824; expire=0');
    response.end(profile());
  });
  host = await startHost({ folder: await newDataFolder(port) });
  page = await openPage(host.address, { hasClock: true });
  page.on('pageerror', (error) => pageErrors.push(error));
});
stopAtFailure();
// The splice empties the list, so an error fails the test during which it occurred and not the
// following ones as well.
afterEach(() => expect(pageErrors.splice(0)).toEqual([]));
afterAll(async () => {
  await closeBrowser();
  // north has already been stopped by the test about a dead upstream, so stop must tolerate a
  // second call.
  for (const server of [subscription, site, north, south]) server.stop();
  relayToNorth.close();
  await host.stop();
});

/**
 * Playwright ignores exact for a regular expression, which is what lets buttonFrom match a prefix.
 */
const button = (name: string | RegExp) => interactive(page.getByRole('button', { name, exact: true }));
/** Matches by prefix: a row's name ends with its description, and the start button's with the run time. */
const buttonFrom = (start: string) => button(new RegExp(`^${start}`));
const shown = (text: string | RegExp) => interactive(page.getByText(text)).filter({ visible: true }).first();
/**
 * The strings are read at each call, so these helpers keep working after the language has changed.
 */
const back = () => button(texts.back).click();

async function choose(item: string) {
  await button(texts.showMenu).click();
  await page.getByRole('menuitem', { name: item }).click();
}

/** Opens a page from the navigation bar or rail, or from Tools, where a narrow screen lists the rest. */
async function onPage(title: string, work: () => Promise<void>) {
  const entry = (name: string) => interactive(page.getByRole('navigation').getByRole('button', { name }));
  // count does not wait. On a page that is still loading it would return 0, and a page with its
  // own entry would be looked for under Tools.
  await entry(texts.tools).waitFor();
  const isTool = (await entry(title).count()) === 0;
  await entry(isTool ? texts.tools : title).click();
  if (isTool) await buttonFrom(title).click();
  await interactive(page.getByRole('heading', { name: title, exact: true })).waitFor();
  await work();
  // Leaves the page that was opened from Tools, so that the navigation can be used again by the
  // next call.
  if (isTool) await back();
}

/** Polls, because elements are briefly faded or displaced during transitions. */
const expectReadable = () =>
  expect.poll(async () => [...(await layoutViolations(page)), ...(await axeViolations(page))]).toEqual([]);

const visit = (name: string) => fetchBy('http', port, `http://${name}:${site.port}/`);

/**
 * The name is looked up among those the upstream has recorded, so a check proves something only
 * with a name that this upstream has not seen before.
 */
const expectToLeaveBy = (upstream: TestServer, name: string) =>
  vi.waitFor(async () => {
    expect(await visit(name)).toBe('200 hello');
    expect(upstream.hosts).toContain(name);
  });

/** Downloads until the connection is closed. */
async function startDownload(name: string): Promise<Socket> {
  // Without a listener, an error on the connection, such as a reset when it is closed, would be
  // thrown as uncaught.
  const socket = connect(port, '127.0.0.1').on('error', () => {});
  socket.write(`CONNECT ${name}:${site.port} HTTP/1.1\r\n\r\n`);
  // The first data is the answer to CONNECT. From then on the socket is a tunnel, and the GET
  // reaches the site.
  await once(socket, 'data');
  socket.write(`GET /endless HTTP/1.1\r\nHost: ${name}\r\n\r\n`);
  // The data is discarded, but it has to be read: full buffers would stall the download.
  return socket.resume();
}

/** The text of each card in the open tab, in order: "North Socks5 12 ms". */
async function cards(): Promise<string[]> {
  const all = await interactive(page.getByRole('tabpanel').locator('[data-press]')).allInnerTexts();
  // The parts of a card are separated by line breaks, which become single spaces for the patterns
  // in the tests.
  return all.map((text) => text.replaceAll(/\s+/g, ' '));
}
const selectedCard = () =>
  interactive(page.getByRole('tabpanel').getByRole('button', { pressed: true })).getAttribute('aria-label');
/** The floating button; a card without a delay has a button of the same name. */
const testDelays = () => button(texts.delayTest).last().click();

test('a profile is added by URL', async () => {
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
  // Shows that the rule for south.test was applied, since the group Proxy would have sent it to
  // North.
  expect(north.hosts).not.toContain('south.test');

  // Stays open across the pages: it gives the dashboard its rate and Connections its row, and
  // Requests finds it again after it has been closed.
  const download = await startDownload('film.test');
  await shown(/↓ [\d.]+KB\/s/).waitFor();
  await shown(/^[\d.]+[KM]B$/).waitFor();
  // Matches 00:00:05 but not 00:00:00, so the run time is seen to advance.
  await skipUntilVisible(shown(/^00:\d\d:(?!00)/));
  await expectReadable();

  // A locator is evaluated anew at each use, so the same one finds the row on Connections and
  // later on Requests.
  const film = interactive(page.getByRole('listitem')).filter({ hasText: `tcp://film.test:${site.port}` });
  await onPage('Connections', async () => {
    await film.getByText(/[\d.]+[KM]B ↓/).waitFor();
    await film.getByRole('button', { name: 'North' }).waitFor();
    await expectReadable();
    await film.getByRole('button', { name: 'Close' }).click();
    await film.waitFor({ state: 'detached' });
    // The button has to end the client's connection too, not merely remove the row.
    await expect.poll(() => download.closed).toBe(true);
  });
  await onPage('Requests', async () => {
    // The app's own requests may have pushed it out of sight.
    await button('Search').click();
    // Typed in capitals although the host is film.test, so the search has to ignore case.
    await page.getByRole('textbox').fill('FILM');
    await film.waitFor();
    await expectReadable();
    await film.getByRole('button', { name: 'film.test' }).click();
    await shown('Proxy chains').waitFor();
    await expectReadable();
    // The first step back leaves the details, the second the search.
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
  // Before sorting, the cards follow the order in the profile, which lists North first.
  expect((await cards())[0]).toMatch(/^North/);
  await choose('Settings');
  await button('Delay').click();
  await expectReadable();
  await button('Close').click();
  // Retried, because a busy machine may delay one test by more than the relay does.
  await vi.waitFor(async () => {
    // Each attempt measures again, since repeating only the check would see the same delays.
    await testDelays();
    await expect.poll(async () => (await cards())[0], { timeout: 5000 }).toMatch(/^South Socks5 \d+ ms$/);
  });
  // Auto keeps to North, its first working member, although South is faster. The relay adds at
  // least 100 ms, hence three digits or more.
  await expect.poll(cards).toContainEqual(expect.stringMatching(/^Auto Fallback\(North\) \d{3,} ms$/));
  await expectReadable();
});

test('a dead upstream fails its test, the automatic group moves on, and the screens say so', async () => {
  await expectToLeaveBy(north, 'auto.test');
  // The relay in front of North goes on accepting connections, but they no longer lead anywhere.
  north.stop();
  await testDelays();
  // Sorting by delay puts a proxy without a result last.
  await expect.poll(async () => (await cards()).at(-1)).toBe('North Socks5 Timeout');
  await expect.poll(cards).toContainEqual(expect.stringMatching(/^Auto Fallback\(South\) \d+ ms$/));
  await page.getByRole('tab', { name: 'Auto' }).click();
  await expect.poll(selectedCard).toBe('South');
  await expectReadable();
  await expectToLeaveBy(south, 'auto.test');
});

test('a reload finds the proxy running, and the stop button stops it', async () => {
  await page.reload();
  await buttonFrom('Stop').waitFor();
  await expectToLeaveBy(south, 'reloaded.test');
  await buttonFrom('Stop').click();
  // Retried, because the port may still be open for a moment after the click. The message is that
  // of Node's fetch when no connection is made.
  await vi.waitFor(() => expect(visit('stopped.test')).rejects.toThrow('fetch failed'));
  await buttonFrom('Start').waitFor();
});

test('after a restart of the host it starts again, with the proxy that was picked', async () => {
  await host.kill();
  const notice = page.getByText('Lumvane is not running');
  await skipUntilVisible(notice);
  // The same folder brings back the profile and the picked proxy, and the same port lets the page
  // that is still open reconnect.
  host = await startHost({ folder: host.folder, port: host.port });
  await notice.waitFor({ state: 'detached' });
  await buttonFrom('Start').click();
  await expectToLeaveBy(south, 'again.test');
  await buttonFrom('Stop').waitFor();
});

test('the less common screens are readable too', async () => {
  const lookAt = async (text: string | RegExp) => {
    await shown(text).waitFor();
    await expectReadable();
  };
  await onPage('Dashboard', async () => {
    await button('Edit').click();
    await button('Add').click();
    await lookAt('Add');
    // The cards remain on the dashboard, and expectAllPagesReadable later waits for the one about
    // memory there.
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
  // Stays switched on, since the later visits to Logs also wait for an [APP] entry.
  await onPage('Application', () => page.getByRole('switch', { name: 'Logcat' }).click());
  await onPage('Logs', () => lookAt('[APP]'));
});

/** Checks each page while it has content. */
async function expectAllPagesReadable() {
  // Provides the row that Connections and Requests need, and is closed only after the last page.
  const download = await startDownload('film.test');
  // For each page a text that shows its content has arrived. The keys are also the names of the
  // page titles in texts.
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

// Russian, with the longest words, comes last and stays active for the remaining tests.
test.each(['ja', 'zh_CN', 'en', 'ru'] as const)(
  'every page is readable in the language %s',
  async (locale) => {
    await onPage(texts.tools, async () => {
      await buttonFrom(texts.language).click();
      await page.getByRole('radio', { name: texts[locale] }).click();
    });
    // Loaded only after the choice, because until then the page still carries the labels of the
    // previous language.
    texts = await loadAppLocalizations(locale);
    await expectAllPagesReadable();
  },
);

test('every page is readable in dark mode', async () => {
  await onPage(texts.theme, () => button(texts.dark).click());
  await page.locator('[data-dark]').first().waitFor({ state: 'attached' });
  await expectAllPagesReadable();
});

test('every page is readable on a tablet, where the navigation rail lists them all', async () => {
  await page.setViewportSize({ width: 820, height: 1180 });
  // Connections has no entry of its own on a narrow screen. Waiting for it makes sure that the
  // rail is there before onPage decides which way to go.
  await page.getByRole('navigation').getByRole('button', { name: texts.connections }).waitFor();
  await expectAllPagesReadable();
});
