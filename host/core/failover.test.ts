/*
 * Checks how a dead proxy is replaced, in two ways. The first tests drive a whole core that they
 * share: `setUp` loads a configuration with local SOCKS5 servers as proxies, a test stops some of
 * them, and visits through the core make it notice. The others need no network: `replaceA` runs a
 * single search on a small configuration with scripted test results and returns the proxies, whose
 * `follow` tells which one the group now uses.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { readConfig, readDocument } from './config.ts';
import { Failover } from './failover.ts';
import { Delays, Proxies } from './proxies.ts';
import { fetchBy, startSite, startSocks5, type TestServer } from '../../testing/servers.ts';
import { startTestCore, type TestCore } from '../../testing/test-core.ts';

let core: TestCore;
let site: TestServer;
beforeAll(async () => {
  [core, site] = await Promise.all([startTestCore(), startSite((_request, response) => response.end())]);
  await core.init();
  await core.call('startListener');
});
afterAll(async () => {
  site.stop();
  await core.stop();
});

/** Sets up fallback groups, and waits until their proxies have been tested. Returns a function that ends one of these. */
async function setUp(names: readonly string[], groups: Record<string, readonly string[]>) {
  const servers = new Map<string, TestServer>();
  for (const name of names) servers.set(name, await startSocks5());
  const kill = (name: string) => servers.get(name)!.stop();
  onTestFinished(() => names.forEach(kill));
  const proxies = Array.from(servers, ([name, { port }]) => ({
    name,
    type: 'socks5',
    server: '127.0.0.1',
    port,
  }));
  const url = `http://test.test:${site.port}/`;
  const entries = Object.entries(groups).map(([name, members]) => ({
    name,
    type: 'fallback',
    proxies: members,
    url,
  }));
  const config = { proxies, 'proxy-groups': entries, rules: ['MATCH,G'] };
  const lines = Object.entries(config).map(([key, value]) => `${key}: ${JSON.stringify(value)}\n`);
  expect(await core.setUp(lines.join(''))).toBe('');
  // A server that has seen a host has been used at least once. Without this wait, a proxy could be
  // stopped before its group has tested it.
  await vi.waitFor(() => expect([...servers.values()].every(({ hosts }) => hosts.length > 0)).toBe(true));
  return kill;
}

const visit = (port = site.port) =>
  fetchBy('http', core.port, `http://site.test:${port}/`).then(
    () => true,
    () => false,
  );
/**
 * The visits are more than polling: a failed one is what makes the core suspect the proxy.
 */
const untilItWorks = () => vi.waitFor(async () => expect(await visit()).toBe(true));
const nowOf = async (group: string) =>
  ((await core.call('getProxies')) as { proxies: Record<string, { now: string }> }).proxies[group]?.now;

test('when a proxy dies, its group uses the next one, or the outer group another group', async () => {
  const kill = await setUp(['A', 'B', 'C'], { G: ['Inner', 'C'], Inner: ['A', 'B'] });
  kill('A');
  await untilItWorks();
  // Inner is searched first and finds B, so G keeps Inner. When B is gone too, Inner has nothing
  // left and G moves on to C.
  expect([await nowOf('G'), await nowOf('Inner')]).toEqual(['Inner', 'B']);
  kill('B');
  await untilItWorks();
  expect(await nowOf('G')).toBe('C');
});

test('no group turns to DIRECT for that, and a dead site or a lost network changes nothing', async () => {
  const kill = await setUp(['D', 'E', 'F'], { G: ['D', 'E', 'F'], Half: ['D', 'DIRECT'] });
  kill('D');
  await untilItWorks();
  expect([await nowOf('G'), await nowOf('Half')]).toEqual(['E', 'D']);
  const unused = 1;
  // The first visit fails because of the port, not the proxy: E still works, so it stays in use.
  expect([await visit(unused), await visit()]).toEqual([false, true]);
  expect(await nowOf('G')).toBe('E');
  for (const name of ['E', 'F']) kill(name);
  expect([await visit(), await visit()]).toEqual([false, false]);
  expect(await nowOf('G')).toBe('E');
});

/**
 * A group that uses A, which has passed its regular test, and then a search in which the tests of a proxy have these
 * results, one after the other.
 */
async function replaceA(results: Record<string, number[]>, other = 'B') {
  const config = readConfig(
    readDocument(`proxies:
  - { name: A, type: http }
  - { name: B, type: http }
  - { name: C, type: http }
  - { name: Own, type: direct }
proxy-groups:
  - { name: G, type: fallback, proxies: [Mine, ${other}] }
  - { name: Mine, type: select, proxies: [A, C] }`),
  );
  const proxies = new Proxies(config, () => [], new Delays(), new Map(), '');
  proxies.setDelay('', 'A', 20);
  // Results are used up in order, and a proxy without any left counts as dead: `{ B: [20] }` makes
  // A fail each time.
  const measure = async ({ name }: { name: string }) => results[name]?.shift() ?? -1;
  const failover = new Failover({ proxies: () => proxies, tester: { measure }, report: () => {} });
  await failover.suspect(proxies.follow('G'));
  return proxies;
}

test('a group keeps its proxy if that works again as soon as another one does', async () => {
  // The -1 lets the search begin. B then answers with 20, which prompts another test of A, and the
  // 20 from that calls the replacement off.
  const proxies = await replaceA({ A: [-1, 20], B: [20] });
  expect(proxies.follow('G').proxy.name).toBe('A');
});

test.each(['DIRECT', 'Own'])('a dead proxy is not replaced by %s, which leads directly', async (name) => {
  // The other member would pass its test with 20, so only the fact that it leads directly rules it
  // out.
  const proxies = await replaceA({ [name]: [20] }, name);
  expect(proxies.follow('G').proxy.name).toBe('A');
});

test('a dead proxy is replaced until it is tested by the URL of the group, not by another', async () => {
  const proxies = await replaceA({ B: [20] });
  proxies.setDelay('http://other.test/', 'A', -1);
  expect(proxies.follow('G').proxy.name).toBe('B');
  proxies.setDelay('', 'A', 20);
  expect(proxies.follow('G').proxy.name).toBe('A');
});

test('a dead proxy is no longer replaced once the group would not use it anyway', async () => {
  const proxies = await replaceA({ B: [20] });
  expect(proxies.follow('G').proxy.name).toBe('B');
  // Mine no longer leads to A, so the replacement of A by B does not apply, and G follows Mine to
  // C.
  proxies.pin('Mine', 'C');
  proxies.setDelay('', 'C', 20);
  expect(proxies.follow('G').proxy.name).toBe('C');
});
