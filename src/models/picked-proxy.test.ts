/*
 * Checks which member a group shows as selected, and where a chain of selections ends. The local
 * builder makes every member a plain `ss` proxy. A member counts as a nested group only if the map
 * given to the resolver has an entry under its name.
 */
import { expect, test } from 'vitest';
import { computeRealSelectedProxyState, currentSelectedName } from './picked-proxy.ts';
import { Group, Proxy, type GroupType } from './proxies.ts';

const group = (
  name: string,
  type: GroupType,
  members: string[],
  now: string | null,
  testUrl: string | null = null,
) => Group({ name, type, now, testUrl, all: members.map((member) => Proxy({ name: member, type: 'ss' })) });

test.each<[GroupType, string | null, string, string]>([
  ['Selector', 'A', 'B', 'B'],
  ['Selector', 'A', '', 'A'],
  ['Selector', 'A', 'gone', 'A'],
  ['Selector', null, 'gone', ''],
  ['URLTest', 'A', 'B', 'A'],
  ['Fallback', '', 'B', 'B'],
  ['LoadBalance', '', 'B', ''],
])('a %s group currently at %s with the selection "%s" shows "%s"', (type, now, picked, shown) =>
  expect(currentSelectedName(group('G', type, ['A', 'B'], now), picked)).toBe(shown),
);

test('selections are followed through nested groups, and cycles terminate', () => {
  const groups = [
    group('Proxy', 'Selector', ['Auto', 'Loop'], 'Auto', 'https://one.example'),
    group('Auto', 'URLTest', ['HK'], 'HK'),
    group('Loop', 'Selector', ['Proxy'], 'Proxy'),
  ];
  const byName = new Map(groups.map((each) => [each.name, each]));
  const end = (name: string, picked = {}) =>
    computeRealSelectedProxyState(name, byName, new Map(Object.entries(picked)));
  // The path is Proxy, Auto, HK. Auto is the last group passed, so its null replaces the URL of
  // Proxy.
  expect(end('Proxy')).toMatchObject({ proxyName: 'HK', group: true, testUrl: null });
  expect(end('')).toMatchObject({ proxyName: '', group: false });
  expect(end('US')).toMatchObject({ proxyName: 'US', group: true, testUrl: null });
  // Loop leads to Proxy through `now`, the stored pick leads back, and the walk stops at the first
  // repeated name.
  expect(end('Loop', { Proxy: 'Loop' })).toMatchObject({ proxyName: 'Loop' });
});
