/*
 * Tests changes to proxy groups together with what depends on a group's name: members of other
 * groups, custom rules and the profile's own selections. The changes go through a store, and the
 * groups and rules are read back with the DAOs, so it is the written state that counts. Each test
 * gets a new store and two new profiles, `here` and `there`, because the tests share one database;
 * groups are looked up by profile.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { connectHost, type TestHost } from '../../../testing/start-host.ts';
import { newStore, type Store } from '../../common/atoms.ts';
import { setProfileCustomData } from '../../database/bulk-writes.ts';
import { iconRecordsDao } from '../../database/icon-records-dao.ts';
import { profilesDao } from '../../database/profiles-dao.ts';
import { proxyGroupsDao } from '../../database/proxy-groups-dao.ts';
import { rulesDao } from '../../database/rules-dao.ts';
import { ProxyGroup } from '../../models/proxy-group.ts';
import { newProfile } from '../../models/profile.ts';
import { Rule } from '../../models/rule.ts';
import { Profiles, profilesProvider } from './profiles.ts';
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

// The names include quotes, a backslash and a comma, characters that could confuse a rename
// working on the members as stored text.
test.each(['Hong', 'Hong "A" \\ 1', ','])(
  'renaming %j updates group members and custom rules in its profile',
  async (oldName) => {
    // Just the first member is the old name; the others merely contain it and must stay as they
    // are.
    const members = [oldName, `${oldName}0`, `"${oldName}`];
    const rules = (first: bigint) => [
      Rule({ id: first, ruleAction: 'MATCH', ruleTarget: oldName }),
      Rule({ id: first + 1n, ruleAction: 'MATCH', ruleTarget: 'DIRECT' }),
    ];
    const groups = () => [group(oldName), group('All', members)];
    await setProfileCustomData(here, groups(), rules(1n));
    await setProfileCustomData(there, groups(), rules(3n));
    await rulesDao.putRule(rules(5n)[0]!, { profileId: here, scene: 'added' });

    const [changed] = await proxyGroupsDao.groups(here);
    expect(await store.set(ProxyGroups.putGroup, here, { ...changed!, name: 'HK' })).toBe('written');
    expect((await proxyGroupsDao.groups(here)).map(({ name, proxies }) => [name, proxies])).toEqual([
      ['HK', null],
      ['All', members.with(0, 'HK')],
    ]);
    expect((await proxyGroupsDao.groups(there))[1]?.proxies).toEqual(members);
    // Rule 1 follows the rename. Rule 3 belongs to the other profile, and rule 5 was attached as
    // 'added' instead of being one of the custom rules, so both keep the old name.
    expect((await rulesDao.allRules()).map(({ ruleTarget }) => ruleTarget)).toEqual(
      ['HK', 'DIRECT', oldName, 'DIRECT', oldName], // prettier-ignore
    );
  },
);

test('a renamed group keeps its selected proxy, and is still selected in other groups; so does one of its old name', async () => {
  const selectedMap = new Map([['Old', 'North'], ['New', 'South'], ['All', 'Old']]); // prettier-ignore
  const profile = { ...newProfile(), selectedMap, currentGroupName: 'Old' };
  await store.set(Profiles.putProfile, profile);
  const old = group('Old');
  // Both puts carry the same ID: the first adds the group, the second renames it. 'New' then takes
  // over North in place of South, 'All' selects 'New', and the entry for 'Old' stays.
  for (const name of ['Old', 'New']) await store.set(ProxyGroups.putGroup, profile.id, { ...old, name });
  expect(store.get(profilesProvider)).toMatchObject([
    { selectedMap: new Map([['Old', 'North'], ['New', 'North'], ['All', 'New']]), currentGroupName: 'New' }, // prettier-ignore
  ]);
});

test('group names stay unique on add and on rename', async () => {
  await store.set(ProxyGroups.putGroup, here, group('A'));
  await store.set(ProxyGroups.putGroup, here, group('B'));
  expect(await store.set(ProxyGroups.putGroup, here, group('A'))).toBe('rejected');
  const [first] = await proxyGroupsDao.groups(here);
  // The ID is that of 'A', but the name belongs to another group.
  expect(await store.set(ProxyGroups.putGroup, here, { ...first!, name: 'B' })).toBe('rejected');
  expect(await names()).toEqual(['A', 'B']);
  await store.set(ProxyGroups.deleteGroups, here, 'A');
  expect(await names()).toEqual(['B']);
});

test('new groups come last, and moved ones stay where they were put', async () => {
  // Groups that an older version stored without an order key.
  const early = [group('A'), group('B'), group('C')] as const;
  await proxyGroupsDao.put(here, ...early);
  // A goes in front of index 3, the end of the list, giving B, C, A. D is then added last, and
  // moving index 1 to 0 gives C, B, A, D.
  await store.set(ProxyGroups.reorder, here, 0, 3);
  await store.set(ProxyGroups.putGroup, here, { ...group('D'), icon: 'https://icon.example/d' });
  await store.set(ProxyGroups.reorder, here, 1, 0);
  // This copy of B was made before the moves and has no order key; saving it must not undo the
  // stored position.
  await store.set(ProxyGroups.putGroup, here, { ...early[1], lazy: true });
  expect(await names()).toEqual(['C', 'B', 'A', 'D']);
  expect(await iconRecordsDao.has('https://icon.example/d')).toBe(true);
});
