/*
 * Feeds `BraskConfig.read` plain objects shaped like parsed profiles and checks what is kept,
 * converted, dropped or refused. The first two tests cover readable input, the last one the path
 * that an error reports.
 */
import { expect, test } from 'vitest';
import { BraskConfig } from './profile-config.ts';
import { ProxyGroup } from './proxy-group.ts';

test('reads the parts of a configuration that the app needs', () => {
  const config = BraskConfig.read({
    'proxy-groups': [{ name: 'G', type: 'url-test', use: ['p'], 'disable-udp': true, 'max-failed-times': 3 }],
    rules: ['DOMAIN,a.example,G', 'MATCH,G'],
    proxies: [{ name: 'A', type: 'ss', server: 'a.example' }],
    'proxy-providers': { b: {}, a: {} },
    'sub-rules': null,
  });
  expect(config).toMatchObject({
    proxyGroups: [
      { name: 'G', type: 'URLTest', use: ['p'], disableUDP: true, maxFailedTimes: 3, proxies: null },
    ],
    rules: [{ ruleAction: 'DOMAIN' }, { ruleAction: 'MATCH' }],
    proxyProviders: ['b', 'a'],
    ruleProviders: [],
    subRules: [],
  });
  // Rules have no id in the configuration, so each line must draw a fresh one.
  expect(config.rules[0]?.id).not.toBe(config.rules[1]?.id);
  // Writing keeps the generated id, and reading takes it back; otherwise the two groups would
  // differ.
  expect(ProxyGroup.read(ProxyGroup.write(config.proxyGroups[0] as ProxyGroup))).toEqual(
    config.proxyGroups[0],
  );
});

test('reads quoted numbers, numeric names and empty parts as the core does', () => {
  // `id` and `order` are keys of a stored group. The reader clears both, so the group gets a new
  // id instead of 7. The unreadable `timeout` becomes null without failing the group.
  const group = {
    name: 1, id: 7, order: 'a5', type: 'fallback', proxies: [123, null, 'A'], interval: '300', lazy: 'true', filter: 5, 'expected-status': 204, timeout: 'soon',
  }; // prettier-ignore
  const config = BraskConfig.read({
    'proxy-groups': [group, null],
    proxies: [{ name: 123, type: 'ss', now: 5 }],
    rules: ['', null, 'match,1'],
    'rule-providers': [],
    'sub-rules': {},
  });
  expect(config).toMatchObject({
    proxyGroups: [
      { name: '1', proxies: ['123', 'A'], interval: 300, lazy: true, filter: '5', expectedStatus: '204', timeout: null },
    ],
    proxies: [{ name: '123' }],
    rules: [{ ruleAction: 'MATCH', ruleTarget: '1' }],
    ruleProviders: [],
  }); // prettier-ignore
  expect(config.proxyGroups[0]).not.toMatchObject({ id: 7n });
});

// An empty list passes for an empty map above, but a filled one fails. `selector` fails because
// the keyword is `select`.
test.each([
  [{ rules: ['DIRECT'] }, 'rules'],
  [{ 'rule-providers': ['a'] }, 'rule-providers'],
  [{ 'proxy-groups': [{ name: 'G', type: 'selector' }] }, 'proxy-groups.type'],
])('%j cannot be read', (source, path) =>
  expect(() => BraskConfig.read(source)).toThrowError(expect.objectContaining({ path }) as Error),
);
