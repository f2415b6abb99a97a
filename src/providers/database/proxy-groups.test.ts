import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { connectHost, type TestHost } from '../../../e2e/start-host.ts';
import { newStore, type Store } from '../../common/atoms.ts';
import { setProfileCustomData } from '../../database/bulk-writes.ts';
import { iconRecordsDao } from '../../database/icon-records-dao.ts';
import { profilesDao } from '../../database/profiles-dao.ts';
import { proxyGroupsDao } from '../../database/proxy-groups-dao.ts';
import { rulesDao } from '../../database/rules-dao.ts';
import { ProxyGroup } from '../../models/profile-config.ts';
import { newProfile } from '../../models/profile.ts';
import { Rule } from '../../models/rule.ts';
import { ProxyGroups } from './proxy-groups.ts';

let host: TestHost;
let store: Store;
let here: bigint;
let there: bigint;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());
beforeEach(async () => {
  store = newStore();
  const profiles = [newProfile(), newProfile()] as const;
  await profilesDao.put(...profiles);
  [here, there] = [profiles[0].id, profiles[1].id];
});

const group = (name: string, proxies: string[] | null = null) =>
  ProxyGroup({ name, type: 'Selector', proxies });
const names = async () => (await proxyGroupsDao.groups(here)).map(({ name }) => name);

test('a new name reaches members and custom rules of the same profile, whatever is in it', async () => {
  const oldName = 'Hong "A" \\ 1';
  const rules = (first: bigint) => [
    Rule({ id: first, ruleAction: 'MATCH', ruleTarget: oldName }),
    Rule({ id: first + 1n, ruleAction: 'MATCH', ruleTarget: 'DIRECT' }),
  ];
  for (const [id, first] of [
    [here, 1n],
    [there, 3n],
  ] as const)
    // prettier-ignore
    await setProfileCustomData(id, [group(oldName), group('All', [oldName, `${oldName}0`])], rules(first));
  await rulesDao.putRule(rules(5n)[0]!, { profileId: here, scene: 'added' });

  const [changed] = await proxyGroupsDao.groups(here);
  expect(await store.set(ProxyGroups.putGroup, here, { ...changed!, name: 'HK' })).toBe('written');
  expect((await proxyGroupsDao.groups(here)).map(({ name, proxies }) => [name, proxies])).toEqual([
    ['HK', null],
    ['All', ['HK', `${oldName}0`]],
  ]);
  expect((await proxyGroupsDao.groups(there))[1]?.proxies).toEqual([oldName, `${oldName}0`]);
  expect((await rulesDao.allRules()).map(({ ruleTarget }) => ruleTarget)).toEqual(
    ['HK', 'DIRECT', oldName, 'DIRECT', oldName], // prettier-ignore
  );
});

test('a name stands for one group, also after a change', async () => {
  await store.set(ProxyGroups.putGroup, here, group('A'));
  await store.set(ProxyGroups.putGroup, here, group('B'));
  expect(await store.set(ProxyGroups.putGroup, here, group('A'))).toBe('refused');
  const [first] = await proxyGroupsDao.groups(here);
  expect(await store.set(ProxyGroups.putGroup, here, { ...first!, name: 'B' })).toBe('refused');
  expect(await names()).toEqual(['A', 'B']);
  await store.set(ProxyGroups.deleteGroups, here, 'A');
  expect(await names()).toEqual(['B']);
});

test('new groups come last, and moved ones stay where they were put', async () => {
  // Groups that an earlier app stored without a place.
  await proxyGroupsDao.put(here, group('A'), group('B'), group('C'));
  await store.set(ProxyGroups.reorder, here, 0, 3);
  await store.set(ProxyGroups.putGroup, here, { ...group('D'), icon: 'https://icon.example/d' });
  await store.set(ProxyGroups.reorder, here, 1, 0);
  expect(await names()).toEqual(['C', 'B', 'A', 'D']);
  expect(await iconRecordsDao.has('https://icon.example/d')).toBe(true);
});
