/*
 * Loads the sample subscription into the real core, checks that its responses can be parsed and
 * has Chromium fetch a page through it. The set-up writes and validates the configuration before
 * it opens the listener, and the tests then share this one core. The name news.test is mapped to
 * the local site in the core's own hosts, so the page can load only if the browser's request went
 * through the proxy.
 */
import { chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { bridge } from '../bridge/client.ts';
import { freePort, startSite, type TestServer } from '../testing/servers.ts';
import { launchOptions } from '../scripts/browser.mjs';
import { coreController } from '../src/core/core-controller.ts';
import { SetupParams } from '../src/models/core-protocol.ts';
import { storeWithCore } from '../testing/app-core.ts';
import { connectHost, type TestHost } from '../testing/start-host.ts';

let host: TestHost;
let site: TestServer;
let port: number;

/** The sample subscription with a site that only the core knows. */
beforeAll(async () => {
  [host, port, site] = await Promise.all([
    connectHost(),
    freePort(),
    startSite(({ url = '' }, response) => {
      response.setHeader('Content-Type', url === '/' ? 'text/html' : 'image/svg+xml');
      response.end(url === '/' ? page : '<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>');
    }),
  ]);
  await storeWithCore();
  const subscription = await (await fetch(/Sample subscription: (\S+)/.exec(host.output())![1]!)).text();
  const settings = `mixed-port: ${port}\nhosts: { news.test: 127.0.0.1 }\n`;
  await bridge.call('file.write', 'config.yaml', settings + subscription);
  expect(await coreController.validateConfig(`${host.facts.home}/config.yaml`)).toBe('');
  // With News set to DIRECT, the core connects to the local site itself. The last test finds this
  // choice in the chains.
  const params = SetupParams({ selectedMap: new Map([['News', 'DIRECT']]), testUrl: '' });
  // Both are sent without waiting in between, so the core has to take them in this order. An empty
  // string from setupConfig means no error.
  const results = [coreController.setupConfig(params), coreController.startListener()];
  expect(await Promise.all(results)).toEqual(['', true]);
});
afterAll(async () => {
  site.stop();
  await host.stop();
});

/**
 * The images are one pixel wide, so the browser test can count those that have loaded by their
 * width.
 */
const page = `<title>Here</title>${Array.from({ length: 40 }, (_, i) => `<img src="/${i}.svg">`).join('')}`;

test('the sample subscription works without a network, and the app can parse every response of the core', async () => {
  const { all, proxies } = await coreController.getProxies();
  expect(all).toEqual(['GLOBAL', 'Proxy', 'Fastest', 'First available', 'News']);
  const { testUrl } = proxies.get('Fastest') as { testUrl: string };
  for (const name of ['Sample HTTP', 'Sample SOCKS5'])
    expect((await coreController.getDelay(testUrl, name)).value).toBeGreaterThan(0);
  expect(await coreController.getExternalProviders()).toEqual([]);
  expect(await coreController.getMemory()).toBeGreaterThan(10_000_000);
  expect(await coreController.getTraffic(false)).toMatchObject({ up: expect.any(Number) });
});

test.each(['http', 'socks5'])('a browser that uses the port as %s proxy loads a page', async (protocol) => {
  const browser = await chromium.launch({
    ...launchOptions(),
    proxy: { server: `${protocol}://127.0.0.1:${port}` },
  });
  try {
    const view = await browser.newPage();
    await view.goto(`http://news.test:${site.port}/`);
    const loaded = () =>
      view.evaluate(() => [...document.images].filter((image) => image.width === 1).length);
    await vi.waitFor(async () => expect(await loaded()).toBe(40));
    if (protocol === 'http') return;
    // Chromium leaves the lookup of names to a SOCKS5 proxy, so the core sees news.test here and
    // not an address.
    const open = await coreController.getConnections();
    expect(open[0]).toMatchObject({ chains: ['News', 'DIRECT'], metadata: { host: 'news.test' } });
  } finally {
    await browser.close();
  }
});
