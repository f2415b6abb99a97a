import { expect, test } from 'vitest';
import { BraskConfig, ProxyGroup } from './profile-config.ts';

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
  expect(config.rules[0]?.id).not.toBe(config.rules[1]?.id);
  expect(ProxyGroup.read(ProxyGroup.write(config.proxyGroups[0] as ProxyGroup))).toEqual(
    config.proxyGroups[0],
  );
});

test.each([204, '204'])('a group may expect the status %j', (status) => {
  const group = ProxyGroup.read({ name: 'G', type: 'fallback', 'expected-status': status });
  expect(group.expectedStatus).toBe('204');
});

test.each([
  [{ rules: ['DIRECT'] }, 'rules'],
  [{ 'rule-providers': [] }, 'rule-providers'],
  [{ 'proxy-groups': [{ name: 'G', type: 'selector' }] }, 'proxy-groups.type'],
])('%j cannot be read', (source, path) =>
  expect(() => BraskConfig.read(source)).toThrowError(expect.objectContaining({ path }) as Error),
);
