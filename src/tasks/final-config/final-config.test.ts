/*
 * Checks the configuration that finalConfig builds from a raw profile and the user's settings.
 * Most cases call `read`, which builds the YAML from default state plus the overrides of the case
 * and parses it again, so they compare values and not text. Cases about the exact text or about
 * errors call `build` directly. Together they pin down who wins for each part, the profile or the
 * user, and that the output is deterministic. Each case builds its own state, so their order does
 * not matter.
 */
import { load, YAML11_SCHEMA } from 'js-yaml';
import { describe, expect, test } from 'vitest';
import { readYaml } from '../../../values/yaml.ts';
import { md5Hex } from '../../common/md5.ts';
import { Dns, PatchBraskConfig } from '../../models/core-settings.ts';
import { ProxyGroup } from '../../models/proxy-group.ts';
import { fromRuleText } from '../../models/rule-line.ts';
import { MakeRealProfileState } from '../../models/task-data.ts';
import { finalConfig } from './final-config.ts';

/**
 * Any fields of the state, to override the defaults in `build`.
 */
type Init = Partial<Parameters<typeof MakeRealProfileState>[0]>;

const build = (rawConfig: Record<string, unknown>, rest: Init = {}) =>
  finalConfig(
    MakeRealProfileState({
      profilesPath: '/home/profiles',
      profileId: 42n,
      rawConfig,
      realPatchConfig: PatchBraskConfig({
        dns: Dns({ nameserver: ['1.1.1.1'], nameserverPolicy: new Map() }),
      }),
      overrideDns: false,
      appendSystemDns: false,
      proxyGroups: [],
      rules: [],
      addedRules: [],
      defaultUA: 'agent',
      ...rest,
    }),
  ).yaml;
/**
 * The value type `never` lets a test access any key and pass it on without a cast.
 */
const read = (...given: Parameters<typeof build>) => readYaml(build(...given)) as Record<string, never>;
const rule = (line: string) => fromRuleText(line, 1n);

test('a subscription full of YAML edge cases reads the same in another YAML parser', () => {
  // In this template string `\\"` yields `\"`, which YAML reads as a quote inside the
  // double-quoted name.
  const subscription = readYaml(`
base: &base { type: ss, server: "1.2.3.4", port: 443, udp: true }
proxies:
  - { <<: *base, name: "🇭🇰 香港 01 | \\"Fast\\"", password: 0123 }
  - { <<: *base, name: 'no', password: 12345678901234567890, plugin-opts: { mode: tls } }
proxy-groups:
  - { name: Proxy, type: select, proxies: ["🇭🇰 香港 01 | \\"Fast\\"", 'no'] }
proxy-providers:
  NO: { type: file, path: ./norway.yaml, $kind: Tun }
  '"Fast" nodes': { type: file, path: ./fast.yaml }
dns: { enable: true, nameserver: [8.8.8.8] }
sniffer: { sniff: { TLS: { ports: [443, 8443-8444] }, HTTP: {} } }
rules: ["AND,((DOMAIN,a.org),(NETWORK,UDP)),Proxy", "MATCH,Proxy"]`) as Record<string, unknown>;
  const yaml = build(subscription);
  // YAML 1.1 takes a bare `no` for false and a bare 0123 for the octal number 83. The values
  // survive this parser only if the writer quotes them.
  const other = load(yaml, { schema: YAML11_SCHEMA }) as Record<string, unknown>;
  // The ports come back as strings because withStringPorts converts 443 to '443'. HTTP has no
  // ports and stays an empty object.
  expect(other).toMatchObject({
    proxies: [
      { name: '🇭🇰 香港 01 | "Fast"', password: '0123', udp: true },
      { name: 'no', 'plugin-opts': { mode: 'tls' } },
    ],
    sniffer: { sniff: { TLS: { ports: ['443', '8443-8444'] }, HTTP: {} } },
  });
  // These parts pass through unchanged: the providers are files and not downloads, the DNS is
  // enabled, and there are no custom groups or rules.
  for (const part of ['proxy-groups', 'proxy-providers', 'dns', 'rules'])
    expect(other[part]).toEqual(subscription[part]);
  // Checked in the text, since a JavaScript number cannot hold this value exactly and a parsed
  // comparison could hide a rounding.
  expect(yaml).toContain('password: 12345678901234567890');
  expect(build(structuredClone(subscription))).toBe(yaml);
});

test('new keys are appended in a fixed order, and the profile’s keys keep their position', () => {
  // `mode` and `port` get new values but stay in front, because assigning an existing key of an
  // object does not move it.
  const keys = Object.keys(read({ mode: 'global', port: 1, proxies: [] }));
  expect(keys.slice(0, 5)).toEqual(['mode', 'port', 'proxies', 'external-controller', 'external-ui']);
  // This profile has no sniffer, providers or custom groups, so their spreads add no keys between
  // these.
  expect(keys.slice(-8)).toEqual([
    'tun',
    'geodata-loader',
    'profile',
    'geox-url',
    'global-ua',
    'hosts',
    'dns',
    'rules',
  ]);
  // The profile's mode gives way to the user's default, and `store-selected` is turned off even if
  // the profile turns it on.
  expect(read({ mode: 'global', profile: { 'store-selected': true } })).toMatchObject({
    mode: 'rule',
    rules: [],
    profile: { 'store-selected': false },
  });
});

test('the user’s settings map to the core’s keys, and the profile’s other keys are kept', () => {
  // Written with the core's keys, so that the same object serves as the input of
  // PatchBraskConfig.read and as the expected output.
  const settings = {
    port: 1, 'socks-port': 2, 'mixed-port': 3, 'redir-port': 4, 'tproxy-port': 5, 'keep-alive-interval': 6,
    'allow-lan': true, ipv6: true, 'unified-delay': false, 'tcp-concurrent': false, mode: 'direct',
    'log-level': 'debug', 'find-process-mode': 'always', 'geodata-loader': 'standard', 'global-ua': 'mine',
    'external-controller': '127.0.0.1:9090',
    'geox-url': { mmdb: 'm', asn: 'a', geoip: 'i', geosite: 's' },
    tun: { enable: true, device: 'd', 'dns-hijack': ['h'], stack: 'system', 'route-address': ['r'], 'auto-route': true },
  }; // prettier-ignore
  const raw = { 'external-ui': 'ui', 'interface-name': 'eth0', tun: { mtu: 9000, enable: false } };
  // The two interface keys are blanked whatever the profile says. Within `tun`, the user's
  // `enable` wins over the profile's false, while `mtu`, which the settings do not have, is kept.
  expect(read(raw, { realPatchConfig: PatchBraskConfig.read(settings) })).toMatchObject({
    ...settings,
    'external-ui': '',
    'interface-name': '',
    tun: { ...settings.tun, mtu: 9000 },
  });
  // Without a user agent in the settings, the `defaultUA` of the state is used.
  expect(read({})['global-ua']).toBe('agent');
});

test('a profile cannot open the proxy or the controller to other computers', () => {
  const raw = { 'allow-lan': true, 'external-controller': '0.0.0.0:9090', tun: { enable: true } };
  // All three values come from the user's default settings, which replace the profile's.
  expect(read(raw)).toMatchObject({ 'allow-lan': false, 'external-controller': '', tun: { enable: false } });
});

test('each HTTP provider gets its own file in the profile’s folder', () => {
  // Both providers share this address, so their file names have the same hash and only the folders
  // `proxies` and `rules` keep them apart.
  const url = 'https://example.org/list';
  const config = read({
    'proxy-providers': {
      sub: { type: 'http', url, path: '/etc/passwd' },
      local: { type: 'file', path: './a' },
    },
    'rule-providers': { ads: { type: 'http', url } },
  });
  // The path that the profile chose for `sub` is replaced, so a download cannot land outside the
  // profile's folder. The provider of type `file` keeps its path.
  expect(config).toMatchObject({
    'proxy-providers': {
      sub: { path: `/home/profiles/providers/42/proxies/${md5Hex(url)}` },
      local: { path: './a' },
    },
    'rule-providers': { ads: { path: `/home/profiles/providers/42/rules/${md5Hex(url)}` } },
  });
});

describe('DNS and hosts', () => {
  const own = { dns: { enable: true, nameserver: ['8.8.8.8'], listen: 'x' } };
  // Disabled or absent DNS gets the system resolver even without `appendSystemDns`, and with it
  // the resolver is still listed once. With `overrideDns` over an enabled profile it is not added.
  // An empty list counts as absent, and a quoted 'true' as enabled.
  test.each<[string, Record<string, unknown>, Init, string[]]>([
    ['missing', {}, {}, ['1.1.1.1', 'system://']],
    ['missing, with the system resolver appended', {}, { appendSystemDns: true }, ['1.1.1.1', 'system://']],
    ['the profile’s own', own, {}, ['8.8.8.8']],
    ['the profile’s own with the system resolver', own, { appendSystemDns: true }, ['8.8.8.8', 'system://']],
    ['overridden', own, { overrideDns: true }, ['1.1.1.1']],
    [
      'an empty list',
      { dns: [], tun: [], hosts: [], sniffer: [], profile: [] },
      {},
      ['1.1.1.1', 'system://'],
    ],
    [
      'quoted, with a single server',
      { dns: { enable: 'true', nameserver: '8.8.8.8' } },
      { appendSystemDns: true },
      ['8.8.8.8', 'system://'],
    ],
  ])('%s', (_what, raw, rest, nameserver) => {
    expect((read(raw, rest).dns as unknown as { nameserver: string[] }).nameserver).toEqual(nameserver);
  });

  test('a string with several addresses becomes a list', () => {
    const hosts = new Map([[' A', '1.1.1.1, 2.2.2.2;3.3.3.3'], ['b', ' 1.1.1.1 ']]); // prettier-ignore
    const realPatchConfig = PatchBraskConfig({ hosts });
    expect(read({ hosts: { a: 'x', C: '9.9.9.9' } }, { realPatchConfig }).hosts).toEqual({
      a: ['1.1.1.1', '2.2.2.2', '3.3.3.3'],
      c: '9.9.9.9',
      b: ' 1.1.1.1 ',
    });
  });
});

describe('rules', () => {
  // The last MATCH line with a target is `match, Proxy`, so an added rule with the target `match`
  // gets Proxy: neither First nor the empty target of the final line. The profile's own lines are
  // not rewritten.
  const rules = ['DOMAIN,a.org,Old', 'MATCH,First', 'match, Proxy', 'MATCH,'];
  test.each<[string, Init, string[]]>([
    ['added rules come first and resolve MATCH to the last MATCH target', { addedRules: [rule('DOMAIN,b.org,match')] }, ['DOMAIN,b.org,Proxy', ...rules]],
    ['custom rules replace all others', { rules: [rule('MATCH,DIRECT')], addedRules: [rule('DOMAIN,b.org,X')] }, ['MATCH,DIRECT']],
    ['without added or custom rules nothing changes', {}, rules],
  ])('%s', (_what, rest, expected) => expect(read({ rules }, rest).rules).toEqual(expected)); // prettier-ignore

  test('without a MATCH line the target is unchanged', () => {
    // There is no target to take over, so the word stays as it was written.
    expect(read({}, { addedRules: [rule('DOMAIN,b.org,match')] }).rules).toEqual(['DOMAIN,b.org,match']);
  });
});

test('custom groups replace the profile’s', () => {
  const group = ProxyGroup({ name: 'Mine', type: 'URLTest', proxies: ['A'] });
  const config = read({ 'proxy-groups': [{ name: 'Old' }] }, { proxyGroups: [group] });
  // A list must match in length too, so this also proves that Old is gone. The type is written in
  // the core's spelling.
  expect(config['proxy-groups']).toMatchObject([
    { name: 'Mine', type: 'url-test', proxies: ['A'], url: null },
  ]);
});

// Unlike an empty list in place of an object, a value of another type is an error and not treated
// as absent.
test.each([
  [{ dns: 'x' }, '"dns" in the configuration: expected an object, got a string'],
  [{ rules: 'MATCH,DIRECT' }, '"rules" in the configuration: expected a list, got a string'],
])('the error names the key with the wrong type: %j', (raw, message) => {
  expect(() => build(raw)).toThrow(message);
});
