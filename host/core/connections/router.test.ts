import { afterAll, beforeAll, expect, test } from 'vitest';
import { readConfig } from '../config.ts';
import { Log } from '../log.ts';
import { Delays, Proxies } from '../proxies.ts';
import { Resolver } from './resolver.ts';
import { Router } from './router.ts';
import { RuleList } from '../rules/rules.ts';
import { startSite, type TestServer } from '../../../testing/servers.ts';
import { Traffic } from './traffic.ts';

let site: TestServer;
beforeAll(async () => void (site = await startSite((_request, response) => response.end())));
afterAll(() => site.stop());

const config = readConfig({ mode: 'direct', hosts: { 'hidden.test': '127.0.0.1' } });
const settings = () => config.settings;
const countryOf = () => null;
const log = new Log(() => {});
log.level = 'silent';
const router = new Router({
  settings,
  routes: () => ({
    proxies: new Proxies(config, () => [], new Delays(), new Map(), ''),
    rules: new RuleList([], { countryOf, ruleSet: () => null }, () => {}),
  }),
  resolver: new Resolver(settings),
  traffic: new Traffic(),
  log,
  countryOf,
  programOf: async () => '',
  report: () => {},
});

const openFrom = (source: string, host: string) =>
  router.open({
    host,
    port: site.port,
    kind: 'HTTPS',
    source: { host: source, port: 1 },
    inPort: 1,
    user: '',
  });

test.each(['127.0.0.1', 'localhost', 'hidden.test', '0.0.0.0', '::1'])(
  'a LAN client cannot reach the local host as %s',
  async (host) => {
    await expect(openFrom('192.168.1.5', host)).rejects.toThrow('Only local clients');
  },
);

test('a local client can reach the local host', async () => {
  const socket = await openFrom('127.0.0.1', 'hidden.test');
  expect(socket.remotePort).toBe(site.port);
  socket.destroy();
});
