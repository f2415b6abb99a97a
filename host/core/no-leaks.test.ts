/** What a profile sends through a proxy must not leave directly because something is missing, renamed or unsupported. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { fetchBy, startSite, startSocks5, type TestServer } from '../../testing/servers.ts';
import { startTestCore, type TestCore } from '../../testing/test-core.ts';
import { readConfig } from './config.ts';
import { Delays, Proxies } from './proxies.ts';

let core: TestCore;
let site: TestServer;
let proxy: TestServer;

beforeAll(async () => {
  [core, site, proxy] = await Promise.all([
    startTestCore(),
    startSite((_request, response) => response.end()),
    startSocks5(),
  ]);
  await core.init();
  await core.call('startListener');
});
afterAll(async () => {
  for (const server of [site, proxy]) server.stop();
  await core.stop();
});

/**
 * A function, because the proxy's port is not known until `beforeAll` has run. `site.test`
 * resolves to this machine, so a request that leaks reaches the site and is noticed. The providers
 * called `late` have a URL at port 1, so their lists count as not loaded. `text` adds the groups
 * and rules of a case as further keys at the top level.
 */
const profile = (text: string) => `
hosts: { site.test: 127.0.0.1 }
proxies:
  - &node { name: P, type: socks5, server: 127.0.0.1, port: ${proxy.port} }
  - { <<: *node, name: Behind P, dialer-proxy: P }
  - { <<: *node, name: V, type: vmess }
  - { <<: *node, name: Down, port: 1 }
proxy-providers:
  late: { type: http, url: 'http://127.0.0.1:1/' }
  named: { type: inline, payload: [{ <<: *node, name: DIRECT }] }
  behind: { type: inline, override: { dialer-proxy: P }, payload: [{ <<: *node, name: Other }] }
rule-providers:
  late: &late { type: http, url: 'http://127.0.0.1:1/' }
  ranges: { <<: *late, behavior: ipcidr }
${text}`;
/**
 * The catch-all rule sends requests to G, so the result depends on the member that G uses.
 */
const group = (rest: string) => `proxy-groups: [{ name: G, ${rest} }]\nrules: ["MATCH,G"]`;
/**
 * JSON arrays are valid YAML, and the quotes keep the commas and brackets within a rule from being
 * read as YAML.
 */
const rules = (...lines: string[]) => `rules: ${JSON.stringify(lines)}`;

// `way` is the path that a request for site.test must take, and `picked` is the saved selection of
// G. For example, `RULE-SET,late,P` before `MATCH,DIRECT` must lead to P, because nothing tells
// whether the missing list contains the host. With `DOMAIN,site.test,Gone` the request must fail
// rather than go on to `DOMAIN-SUFFIX,test,DIRECT`, which matches as well.
test.each<[what: string, text: string, way: 'proxy' | 'none' | 'direct', picked?: string]>([
  ['a group lacks its first member', group('type: select, proxies: [Gone, DIRECT, P]'), 'proxy'],
  ['the selected member is gone', group('type: select, proxies: [DIRECT, P]'), 'proxy', 'Gone'],
  [
    'the same, and there is no other proxy',
    group('type: select, proxies: [DIRECT], use: [late]'),
    'none',
    'Gone',
  ],
  [
    'the selected member is gone, and the group rejects by default',
    group('type: select, proxies: [REJECT, P]'),
    'proxy',
    'Gone',
  ],
  ['the selected member was a spare one', group('type: select, proxies: [DIRECT, Gone]'), 'none', 'Gone'],
  ['a member that is gone was not in use', group('type: select, proxies: [DIRECT, Gone]'), 'direct'],
  ['DIRECT comes first', group('type: select, proxies: [DIRECT, P]'), 'direct'],
  ['DIRECT is selected', group('type: select, proxies: [P, DIRECT]'), 'direct', 'DIRECT'],
  [
    'the same, and a rule is not supported',
    `proxy-groups: [{ name: G, type: select, proxies: [P, DIRECT] }]\n${rules('GEOSITE,gfw,P', 'MATCH,G')}`,
    'direct',
    'DIRECT',
  ],
  ['the group has no proxies any more', group('type: select, proxies: [DIRECT, REJECT]'), 'direct', 'Gone'],
  ['a provided proxy is called DIRECT', group('type: select, use: [named]'), 'none'],
  ['a proxy is behind another one', rules('MATCH,Behind P'), 'none'],
  ['a provider’s proxies are behind another one', group('type: select, use: [behind]'), 'none'],
  ['a rule lacks its target', rules('DOMAIN,site.test,Gone', 'DOMAIN-SUFFIX,test,DIRECT', 'MATCH,P'), 'none'],
  ['a rule set is not loaded', rules('RULE-SET,late,P', 'MATCH,DIRECT'), 'proxy'],
  [
    'a list of IP ranges is not loaded, and an earlier rule looks up names',
    rules('IP-CIDR,10.0.0.0/8,DIRECT', 'RULE-SET,ranges,P,no-resolve', 'MATCH,DIRECT'),
    'proxy',
  ],
  ['the same, but it is about clients', rules('RULE-SET,ranges,P,src,no-resolve', 'MATCH,DIRECT'), 'proxy'],
  ['an excluded rule set is not loaded', rules('NOT,((RULE-SET,late)),DIRECT', 'MATCH,P'), 'proxy'],
  ['there is no country database', rules('GEOIP,US,P', 'MATCH,DIRECT'), 'proxy'],
  [
    'a rule is not supported',
    rules('GEOSITE,ads,REJECT', 'GEOSITE,cn,DIRECT', 'GEOSITE,gfw,P', 'MATCH,DIRECT'),
    'proxy',
  ],
  [
    'the same, and the rule’s own proxy is unusable',
    rules('GEOSITE,gfw,V', 'DOMAIN,a.test,P', 'MATCH,DIRECT'),
    'proxy',
  ],
  [
    'the same, and a special proxy is for another such rule',
    rules('GEOSITE,films,Down', 'GEOSITE,gfw,P', 'DOMAIN,a.test,P', 'MATCH,DIRECT'),
    'proxy',
  ],
  [
    'the same, and a special proxy is used more often',
    rules('DOMAIN,a.test,Down', 'DOMAIN,b.test,Down', 'GEOSITE,gfw,P', 'MATCH,DIRECT'),
    'proxy',
  ],
  ['a rule names a company in place of a country', rules('GEOIP,google,P', 'MATCH,DIRECT'), 'proxy'],
  ['the same, and it is only for IP addresses', rules('GEOIP,google,P,no-resolve', 'MATCH,DIRECT'), 'direct'],
  [
    'sub-rules are not supported',
    `sub-rules: { s: ["DOMAIN,a.test,DIRECT", "MATCH,P"] }\n${rules('SUB-RULE,(NETWORK,tcp),s', 'MATCH,DIRECT')}`,
    'proxy',
  ],
  ['a rule is invalid', rules('DOMAIN-REGEX,(,P', 'MATCH,DIRECT'), 'proxy'],
  [
    'the rule comes after the catch-all',
    rules('MATCH,DIRECT', 'GEOSITE,gfw,P', 'DOMAIN,site.test,Gone'),
    'direct',
  ],
  [
    'the rule is about programs',
    rules('PROCESS-NAME,a,P', 'AND,((PROCESS-NAME,a),(DST-PORT,80)),P', 'MATCH,DIRECT'),
    'direct',
  ],
  [
    'the rule is about all other programs',
    rules('AND,((NOT,((PROCESS-NAME,a))),(DOMAIN,site.test)),P', 'MATCH,DIRECT'),
    'proxy',
  ],
])('%s', async (_what, text, way, picked) => {
  // Hosts from earlier cases would otherwise make a direct request look proxied.
  proxy.hosts.length = 0;
  await core.write(profile(text));
  expect(await core.call('setupConfig', picked ? { 'selected-map': { G: picked } } : {})).toBe('');
  const response = await fetchBy('http', core.port, `http://site.test:${site.port}/`).catch(() => null);
  // A failed request counts as 'none' even if the proxy was asked for the host. A response counts
  // as 'direct' unless the proxy has seen the name.
  expect(response ? (proxy.hosts.includes('site.test') ? 'proxy' : 'direct') : 'none').toBe(way);
});

test('global mode rejects requests until the only proxies are loaded', async () => {
  const text = "mode: global\nproxy-providers: { late: { type: http, url: 'http://127.0.0.1:1/' } }";
  expect(await core.setUp(text)).toBe('');
  // The site is running and could be reached directly, so the rejection shows that the core does
  // not fall back to DIRECT while the list is missing.
  await expect(fetchBy('http', core.port, `http://127.0.0.1:${site.port}/`)).rejects.toThrow();
});

test('a fallback group uses DIRECT once the test of its proxy has failed, and for no other reason', () => {
  // Four fallback groups with DIRECT as their spare. The filter of Empty matches neither P nor V,
  // and the selected member of Lost is gone.
  const config = readConfig({
    proxies: [{ name: 'P', type: 'socks5' }, { name: 'V', type: 'vmess' }], // prettier-ignore
    'proxy-groups': [
      { name: 'Empty', type: 'select', 'include-all': true, filter: 'none' },
      { name: 'Lost', type: 'select', proxies: ['DIRECT', 'REJECT', 'Gone'] },
      ...['P', 'V', 'Empty', 'Lost'].map((name) => ({
        name: `${name}?`,
        type: 'fallback',
        proxies: [name, 'DIRECT'],
      })),
    ],
  });
  const delays = new Delays();
  const proxies = new Proxies(config, () => [], delays, new Map([['Lost', 'Gone']]), 'url');
  // The entry after the fallback group. For Empty and Lost it is REJECT, not the name of the
  // member group.
  const used = () => ['P?', 'V?', 'Empty?', 'Lost?'].map((name) => proxies.follow(name).chain[1]);
  // DIRECT has the one good result, so a choice by delay alone would take it for all four groups.
  // P has no result yet and must stay in use until its test has failed.
  delays.set('url', 'DIRECT', 5);
  delays.set('url', 'V', -1);
  delays.set('url', 'REJECT', -1);
  expect(used()).toEqual(['P', 'V', 'REJECT', 'REJECT']);
  // -1 is a failed test. V has had one from the start and is still kept, so DIRECT is used for the
  // failure of P alone.
  delays.set('url', 'P', -1);
  expect(used()).toEqual(['DIRECT', 'V', 'REJECT', 'REJECT']);
});
