/*
 * Checks that a profile whose overrides name a missing proxy or group is refused, and that its
 * traffic never falls back to a direct connection. A local site and a SOCKS5 server stand at the
 * two ends, and the hosts recorded by the latter show which way a request went. Each case first
 * applies a working profile, then breaks it and expects the old configuration to stay active. It
 * then kills the host and expects no traffic at all, since a new one has nothing earlier to keep.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { bridge } from '../../../bridge/client.ts';
import { storeWithProxy } from '../../../testing/app-core.ts';
import { fetchBy, freePort, startSite, startSocks5, type TestServer } from '../../../testing/servers.ts';
import { connectHost, type TestHost } from '../../../testing/start-host.ts';
import { appPath } from '../../common/app-path.ts';
import type { Store } from '../../common/atoms.ts';
import { setProfileCustomData } from '../../database/bulk-writes.ts';
import { newProfile } from '../../models/profile.ts';
import { ProxyGroup } from '../../models/proxy-group.ts';
import { fromRuleText } from '../../models/rule-line.ts';
import { waitingMessages } from '../../navigation/messages.ts';
import { Profiles } from '../../providers/database/profiles.ts';
import { currentProfileIdProvider } from '../../providers/settings.ts';
import { applyProfile } from './apply-profile.ts';

/**
 * The test replaces host and store after the kill, so later cases and the final cleanup use the
 * latest ones.
 */
let host: TestHost;
let store: Store;
let port: number;
let site: TestServer;
let proxy: TestServer;

beforeAll(async () => {
  [host, port, site, proxy] = await Promise.all([
    connectHost(),
    freePort(),
    startSite((_request, response) => response.end()),
    startSocks5(),
  ]);
  store = await storeWithProxy(port);
});
afterAll(async () => {
  for (const server of [site, proxy]) server.stop();
  await host.stop();
});

/**
 * Only the proxy's name varies. The last rule sends unmatched traffic directly, so a lost first
 * rule would show up as "direct". Call it only once beforeAll has set the proxy.
 */
const profileText = (node: string) => `
hosts: { site.test: 127.0.0.1 }
proxies: [{ name: ${node}, type: socks5, server: 127.0.0.1, port: ${proxy.port} }]
proxy-groups: [{ name: Proxy, type: select, proxies: [${node}] }]
rules: ["DOMAIN,site.test,Proxy", "MATCH,DIRECT"]`;

/** What carried a request to the site, or null if nothing did. */
async function way() {
  // Forget earlier requests, so that only the one below counts.
  proxy.hosts.length = 0;
  const response = await fetchBy('http', port, `http://site.test:${site.port}/`).catch(() => null);
  return response && (proxy.hosts.length > 0 ? 'proxy' : 'direct');
}

/**
 * DIRECT is the trap: if the missing proxy were merely dropped from the group, DIRECT would be
 * left to carry the traffic.
 */
const mine = ProxyGroup({ id: 1n, name: 'Mine', type: 'Selector', proxies: ['HK 12 GB', 'DIRECT'] });

// In the first case the file renames the node while the group keeps the old name. In the second
// there are no own rules, so the profile's rule still asks for "Proxy", which the own groups have
// replaced.
test.each([
  [
    'the only proxy of an own group is renamed',
    ['DOMAIN,site.test,Mine', 'MATCH,DIRECT'],
    'HK 11 GB',
    'proxy group "Mine": "HK 12 GB"',
  ],
  ['own groups replace those that the rules name', [], 'HK 12 GB', 'rule "DOMAIN,site.test,Proxy": "Proxy"'],
])('when %s, the profile is refused, and nothing leaves directly', async (_what, rules, node, missing) => {
  const profile = newProfile({ label: 'A' });
  const write = (name: string) => bridge.call('file.write', appPath.profile(profile.id), profileText(name));
  await write('HK 12 GB');
  await store.set(Profiles.putProfile, profile);
  store.set(currentProfileIdProvider, profile.id);
  await applyProfile(store);
  expect(await way()).toBe('proxy');

  await setProfileCustomData(
    profile.id,
    [mine],
    rules.map((line) => fromRuleText(line)),
  );
  // The stored rules and groups count only once the type is "custom".
  await store.set(Profiles.updateProfile, profile.id, (before) => ({ ...before, overwriteType: 'custom' }));
  await write(node);
  const message = `cannot be used: ${missing} not found`;
  await expect(applyProfile(store)).rejects.toThrow(message);
  expect(await way()).toBe('proxy');

  await host.kill();
  // The same folder keeps the files that were written before the kill.
  host = await connectHost({ folder: host.folder });
  store = await storeWithProxy(port);
  store.set(currentProfileIdProvider, profile.id);
  await expect(applyProfile(store)).rejects.toThrow(message);
  expect(await way()).toBeNull();
  const { questions } = waitingMessages;
  // Two refusals leave one message, because applyProfile adds none while another is waiting.
  expect(questions.items.get().map((each) => each.kind === 'message' && each.message)).toEqual([
    expect.stringMatching(/put the new name first.*\n\n(proxy group|rule) .* not found$/),
  ]);
  // Answer it, or the next case would find it still waiting and get no message of its own.
  questions.resolve(questions.items.get()[0]!, true);
});
