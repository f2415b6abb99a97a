/*
 * Opens connections through a real router in direct mode and checks who may reach this computer's
 * own services. The source address is just a field of the request, so a LAN client can be played
 * without a second computer. A permitted request really connects to a local site, while a refused
 * one has to fail with the message for guests.
 */
import { networkInterfaces } from 'node:os';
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

/**
 * The name alone does not give the address away, so the router's first check lets it pass. It is
 * caught after the lookup, by `lookUpElsewhere`.
 */
const config = readConfig({ mode: 'direct', hosts: { 'hidden.test': '127.0.0.1' } });
const settings = () => config.settings;
const countryOf = () => null;
const rules = new RuleList([], { countryOf, ruleSet: () => null }, () => {});
const log = new Log(() => {});
log.level = 'silent';
const router = new Router({
  settings,
  // In direct mode the router follows `DIRECT` and reads neither the rules nor `targets`, so empty
  // ones suffice.
  routes: () => ({
    proxies: new Proxies(config, () => [], new Delays(), new Map(), ''),
    rules,
    allRules: rules,
    targets: [],
  }),
  resolver: new Resolver(settings),
  traffic: new Traffic(),
  log,
  countryOf,
  programOf: async () => '',
  report: () => {},
  suspect: () => {},
});

const openFrom = (source: string, host: string, port = site.port) =>
  router.open({
    host,
    port,
    kind: 'HTTPS',
    source: { host: source, port: 1 },
    inPort: 1,
    user: '',
  });

/** With the addresses that other computers use, if this one is in a network. */
const ownAddresses = Object.values(networkInterfaces()).flatMap((each = []) =>
  each.map(({ address }) => address),
);
const unusedPort = 1;

test.each(['localhost', 'hidden.test', '0.0.0.0', ...ownAddresses])(
  'a LAN client cannot reach this computer as %s, nor learn which ports are open',
  async (host) => {
    // The same message for an open and an unused port shows that no connection error gets through
    // to the client.
    for (const port of [site.port, unusedPort])
      await expect(openFrom('198.51.100.5', host, port)).rejects.toThrow('Only local clients');
  },
);

test.each(ownAddresses)('a local client at %s can reach this computer', async (address) => {
  const socket = await openFrom(address, 'hidden.test');
  expect(socket.remotePort).toBe(site.port);
  socket.destroy();
});
