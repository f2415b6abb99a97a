/** Profiles as providers write them: requests go the same way as they are, after "Quick fill", and after a restart. */
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { bridge } from '../bridge/client.ts';
import { applyProfile } from '../src/actions/connect/apply-profile.ts';
import { overwriteActionProvider } from '../src/actions/profiles/overwrite-action.ts';
import { appPath } from '../src/common/app-path.ts';
import type { Store } from '../src/common/atoms.ts';
import { coreController } from '../src/core/core-controller.ts';
import { coreManager } from '../src/manager/core-manager.ts';
import { ProxyGroup } from '../src/models/proxy-group.ts';
import { newProfile } from '../src/models/profile.ts';
import { waitingMessages } from '../src/navigation/messages.ts';
import { Profiles } from '../src/providers/database/profiles.ts';
import { currentProfileIdProvider } from '../src/providers/settings.ts';
import { storeWithProxy } from '../testing/app-core.ts';
import { fetchBy, freePort, startSite, startSocks5, type TestServer } from '../testing/servers.ts';
import { connectHost, type TestHost } from '../testing/start-host.ts';

let host: TestHost;
let store: Store;
let port: number;
/**
 * Destructuring an empty array leaves all three undefined until `beforeAll` has run, hence the `!`
 * where they are used and the `?.` in the cleanup, which also runs after a failed start.
 */
let [site, north, south]: TestServer[] = [];

beforeAll(async () => {
  [host, port, site, north, south] = await Promise.all([
    connectHost(),
    freePort(),
    startSite((_request, response) => response.end()),
    startSocks5(),
    startSocks5(),
  ]);
  // Needs both the connected host and the free port, so it cannot join the parallel part above.
  store = await storeWithProxy(port);
});
afterAll(async () => {
  for (const server of [site, north, south]) server?.stop();
  await host.stop();
});

/** The proxies of every profile below. Those with a number as name lead to the same server as South. */
const proxies = () => `
server: &server { type: socks5, server: 127.0.0.1, tls: "false" }
proxies:
  - { <<: *server, name: North, port: ${north!.port} }
  - { <<: *server, name: South, port: "${south!.port}" }
  - { <<: *server, name: 123, port: ${south!.port} }
`;

type Route = 'North' | 'South' | 'DIRECT' | 'REJECT';

/**
 * Each text continues the YAML of `proxies()`, so it can refer to those names and must start at
 * the left margin. The routes list the host names to request and what has to carry them. With
 * numbers as names, for example, "a.test" goes to proxy 123, which has the port of South and so
 * counts as "South"; "b.test" goes to group 2.5, whose filter 12 matches just 123; and
 * "other.test" takes group 1, where 123 comes first.
 */
const profiles: [what: string, text: string, routes: Record<string, Route>][] = [
  [
    'keywords in lower case, with blanks',
    'rules: ["domain-suffix, news.test, South", "Ip-Cidr,10.0.0.0/8,DIRECT,no-resolve", " match ,North "]',
    { 'a.news.test': 'South', 'other.test': 'North' },
  ],
  [
    'quoted numbers and flags',
    `proxy-groups: [{ name: G, type: fallback, interval: "300", lazy: "true", hidden: no, include-all: "true", filter: South }]
rules: ["MATCH,G"]`,
    { 'other.test': 'South' },
  ],
  [
    'empty lists in place of maps, and empty items',
    `${['dns', 'tun', 'hosts', 'sniffer', 'profile', 'proxy-providers', 'rule-providers', 'sub-rules'].join(': []\n')}: []
proxy-groups:
  - { name: G, type: select, proxies: [~, South], use: ~ }
  -
rules:
  -
  - ""
  - MATCH,G`,
    { 'other.test': 'South' },
  ],
  [
    'names and filters that are numbers',
    `proxy-groups:
  - { name: 1, type: select, proxies: [123, North] }
  - { name: 2.5, type: select, include-all: true, filter: 12 }
rules: ["DOMAIN,a.test,123", "DOMAIN,b.test,2.5", "DOMAIN,c.test,North", "MATCH,1"]`,
    { 'a.test': 'South', 'b.test': 'South', 'c.test': 'North', 'other.test': 'South' },
  ],
  [
    'rules of unknown types',
    `rules: ["DOMAIN-WILDCARD,*.news.test,South", "domain-new,b.test,South,src", "FINAL,South", "DOMAIN,a.test,South", "MATCH,North"]`,
    { 'a.news.test': 'North', 'b.test': 'North', 'a.test': 'South' },
  ],
  [
    'anchors in groups and rules',
    `base: &base { type: select, proxies: &members [South, North] }
ads: &ads DOMAIN-KEYWORD,ads,REJECT
proxy-groups: [{ <<: *base, name: G }, { <<: *base, name: H, proxies: [North, G] }, { name: I, type: url-test, proxies: *members }]
rules: [*ads, "DOMAIN,h.test,H", "MATCH,G"]`,
    { 'my-ads.test': 'REJECT', 'h.test': 'North', 'other.test': 'South' },
  ],
  [
    'rules with commas and brackets',
    String.raw`rules:
  - AND, ((DOMAIN-SUFFIX, a.test), (NOT, ((DOMAIN, b.a.test)))), South
  - DOMAIN-REGEX,^x{1,2}\.test$,South
  - MATCH,North`,
    { 'a.test': 'South', 'b.a.test': 'North', 'xx.test': 'South', 'xxx.test': 'North' },
  ],
  [
    'providers',
    `proxy-providers: { 7: { type: inline, payload: [{ name: Inner, type: direct }] } }
rule-providers: { 8: { type: inline, behavior: classical, payload: ["domain-suffix,news.test"] } }
proxy-groups: [{ name: G, type: select, use: [7], exclude-filter: North }]
hosts: { " Direct.TEST": " 127.0.0.1 " }
rules: ["rule-set,8,South", "DOMAIN,direct.test,G", "MATCH,North"]`,
    { 'a.news.test': 'South', 'direct.test': 'DIRECT', 'other.test': 'North' },
  ],
];

/** Requests every name through the core, and returns what carried it. */
async function routesOf(names: readonly string[]): Promise<Record<string, Route>> {
  // Emptied in place, because names recur from one call to the next: an "other.test" that went
  // through North earlier would still be found there and hide its present route.
  for (const server of [site, north, south]) server!.hosts.length = 0;
  const route = async (name: string): Promise<[string, Route]> => {
    // A request that fails for whatever reason counts as "REJECT", so a broken connection shows up
    // as a wrong route and not as an exception.
    const response = await fetchBy('http', port, `http://${name}:${site!.port}/`).catch(() => null);
    if (response === null) return [name, 'REJECT'];
    // An answer that neither proxy server has a record of must have come from the site directly.
    return [name, north!.hosts.includes(name) ? 'North' : south!.hosts.includes(name) ? 'South' : 'DIRECT'];
  };
  // The requests run at the same time. They can share the servers' lists because each looks only
  // for its own name.
  return Object.fromEntries(await Promise.all(names.map(route)));
}

/** Makes the profile the current one, and returns the routes. */
async function routesWith(id: bigint, routes: Record<string, Route>) {
  store.set(currentProfileIdProvider, id);
  await applyProfile(store);
  // Only the names are taken from the expected routes. The caller compares the result with them.
  return routesOf(Object.keys(routes));
}

async function addProfile(label: string, text: string): Promise<bigint> {
  const profile = newProfile({ label });
  // The core judges the text before anything is stored, so an unacceptable profile fails here and
  // not later as a puzzling route.
  expect(await coreController.validateConfigContent(proxies() + text)).toBe('');
  // The content is written before the profile is put into the database, so no entry exists without
  // its file.
  await bridge.call('file.write', appPath.profile(profile.id), proxies() + text);
  await store.set(Profiles.putProfile, profile);
  return profile.id;
}

/**
 * Changes the stored profile only. The core learns of it with the next `applyProfile`.
 */
const useCustom = (id: bigint) =>
  store.set(Profiles.updateProfile, id, (profile) => ({ ...profile, overwriteType: 'custom' }));

async function quickFill(id: bigint) {
  // Not awaited yet, because it waits for the answer to a question. The question is already the
  // last one in the list when the call returns, and only confirming it lets `filled` resolve.
  const filled = store.get(overwriteActionProvider).quickFill(id);
  const { questions } = waitingMessages;
  questions.resolve(questions.items.get().at(-1)!, true);
  await filled;
  await useCustom(id);
}

/**
 * Filled by the test for each profile and read by the last test, which therefore cannot run on its
 * own.
 */
const ids = new Map<string, bigint>();

test.each(profiles)('%s', async (what, text, routes) => {
  const id = await addProfile(what, text);
  ids.set(what, id);
  expect(await routesWith(id, routes)).toEqual(routes);
  // From here the groups and rules come from the custom set-up that was filled from the profile,
  // and the same requests have to take the same routes.
  await quickFill(id);
  expect(await routesWith(id, routes)).toEqual(routes);
});

test('nodes that the provider renames are left out of the custom groups and rules, with one notice', async () => {
  const text = `proxy-groups: [{ name: G, type: select, proxies: [123, South] }]
rules: ["DOMAIN,a.test,123", "DOMAIN,b.test,123", "MATCH,G"]`;
  const id = await addProfile('renamed', text);
  await quickFill(id);
  // The new file has no groups or rules of its own, and 123 is now called 124. The custom set-up
  // still refers to 123 three times: in group G and in two rules.
  const renamed = proxies().replace('name: 123', 'name: 124');
  await bridge.call('file.write', appPath.profile(id), renamed);
  const stop = coreManager(store);
  onTestFinished(stop);
  // Without their own rules both names fall through to "MATCH,G", and South is the only member
  // that G has left.
  const routes = { 'a.test': 'South', 'b.test': 'South' } as const;
  expect(await routesWith(id, routes)).toEqual(routes);
  const { notices } = waitingMessages;
  // The notice may come after the routes are known, hence the polling. Comparing the whole list
  // shows that three omissions make one notice.
  await expect
    .poll(() => notices.items.get().map(({ text: shown }) => shown))
    .toEqual([
      'Left out: proxy group "G": "123" not found; rule "DOMAIN,a.test,123": "123" not found; rule "DOMAIN,b.test,123": "123" not found',
    ]);
});

test('a set-up that would lose its catch-all is refused, and the previous one stays active', async () => {
  const text = 'proxy-groups: [{ name: G, type: select, proxies: [South] }]\nrules: ["MATCH,G"]';
  const id = await addProfile('own group', text);
  const routes = { 'a.test': 'South' } as const;
  expect(await routesWith(id, routes)).toEqual(routes);
  // Once the set-up is custom, "Mine" is its only group, while the catch-all rule still points to
  // G. Unlike the rules in the test above, this one cannot be left out, since names that no other
  // rule matches would then have no route.
  const mine = ProxyGroup({ id: -1n, name: 'Mine', type: 'Selector', proxies: ['North'] });
  expect(await store.get(overwriteActionProvider).saveProxyGroup(id, mine)).toBe(true);
  await useCustom(id);
  await expect(applyProfile(store)).rejects.toThrow('rule "MATCH,G": "G" not found');
  // `routesOf` and not `routesWith`, which would apply the refused set-up again. The requests have
  // to pass through what was active before.
  expect(await routesOf(['a.test'])).toEqual(routes);
});

test('all routes are the same after a restart', async () => {
  const { folder } = host;
  await host.kill();
  // A new host and a new store on the same folder keep nothing from memory, so the routes can only
  // come from what was saved. The profiles are still set to custom from the earlier test.
  host = await connectHost({ folder });
  store = await storeWithProxy(port);
  for (const [what, , routes] of profiles) expect(await routesWith(ids.get(what)!, routes)).toEqual(routes);
});
