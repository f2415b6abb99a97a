/*
 * Tests the DAOs and the bulk writes against the SQLite file of a test host. Data usually goes in
 * through a DAO and is checked twice: as raw rows through run, which shows the stored format, and
 * through the DAO again, which shows what the app gets back. The tests share one file and run in
 * order, so they clear what would disturb a later one or use profiles of their own.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { bridge } from '../../bridge/client.ts';
import { Statement } from '../../bridge/contract.ts';
import { connectHost, type TestHost } from '../../testing/start-host.ts';
import { ProxyGroup } from '../models/proxy-group.ts';
import { newProfile, Profile, SubscriptionInfo } from '../models/profile.ts';
import { Rule } from '../models/rule.ts';
import { setProfileCustomData } from './bulk-writes.ts';
import { iconRecordsDao } from './icon-records-dao.ts';
import { profilesDao } from './profiles-dao.ts';
import { proxyGroupsDao } from './proxy-groups-dao.ts';
import { rulesDao } from './rules-dao.ts';

let host: TestHost;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());

/**
 * Sends SQL straight to the host, past the DAOs and their column conversions. The result is the
 * list of rows of this one statement, each row an array of stored values.
 */
const run = async (sql: string, ...values: unknown[]) =>
  (await bridge.call('sql.run', 'database.sqlite', [Statement({ sql, values })]))[0];

const profile = async () => {
  const made = newProfile();
  await profilesDao.put(made);
  return made.id;
};
const rule = (id: bigint, order: string | null = null, ruleTarget = 'DIRECT') =>
  Rule({ id, ruleAction: 'DOMAIN', content: `${id}.example`, ruleTarget, order });

test('a new file has the same schema as the phone app’s', async () => {
  // A DAO query has to come first: it goes through the declared database with its tables, while
  // run only sends SQL to the file.
  await profilesDao.all();
  const boolColumn = (name: string) => `INTEGER NULL CHECK ("${name}" IN (0, 1))`;
  const owner = 'INTEGER NULL REFERENCES profiles (id) ON DELETE CASCADE';
  const tables = {
    profiles: `"id" INTEGER NOT NULL, "label" TEXT NOT NULL, "current_group_name" TEXT NULL, "url" TEXT NOT NULL, "last_update_date" INTEGER NULL, "overwrite_type" TEXT NOT NULL, "script_id" INTEGER NULL, "auto_update_duration_millis" INTEGER NOT NULL, "subscription_info" TEXT NULL, "auto_update" INTEGER NOT NULL CHECK ("auto_update" IN (0, 1)), "selected_map" TEXT NOT NULL, "unfold_set" TEXT NOT NULL, "order" INTEGER NULL, PRIMARY KEY ("id")`,
    scripts: `"id" INTEGER NOT NULL, "label" TEXT NOT NULL, "last_update_time" INTEGER NOT NULL, PRIMARY KEY ("id")`,
    rules: `"id" INTEGER NOT NULL, "rule_action" TEXT NOT NULL, "content" TEXT NULL, "rule_target" TEXT NULL, "rule_provider" TEXT NULL, "sub_rule" TEXT NULL, "no_resolve" INTEGER NOT NULL DEFAULT 0 CHECK ("no_resolve" IN (0, 1)), "src" INTEGER NOT NULL DEFAULT 0 CHECK ("src" IN (0, 1)), PRIMARY KEY ("id")`,
    profile_rule_mapping: `"id" TEXT NOT NULL, "profile_id" ${owner}, "rule_id" INTEGER NOT NULL REFERENCES rules (id) ON DELETE CASCADE, "scene" TEXT NULL, "order" TEXT NULL, PRIMARY KEY ("id")`,
    proxy_groups: `"id" INTEGER NOT NULL, "profile_id" ${owner}, "name" TEXT NOT NULL, "type" TEXT NOT NULL, "proxies" TEXT NULL, "use" TEXT NULL, "url" TEXT NULL, "interval" INTEGER NULL, "timeout" INTEGER NULL, "max_failed_times" INTEGER NULL, "lazy" ${boolColumn('lazy')}, "disable_u_d_p" ${boolColumn('disable_u_d_p')}, "filter" TEXT NULL, "exclude_filter" TEXT NULL, "exclude_type" TEXT NULL, "expected_status" TEXT NULL, "include_all" ${boolColumn('include_all')}, "include_all_proxies" ${boolColumn('include_all_proxies')}, "include_all_providers" ${boolColumn('include_all_providers')}, "hidden" ${boolColumn('hidden')}, "icon" TEXT NULL, "order" TEXT NULL, PRIMARY KEY ("id")`,
    icon_records: `"url" TEXT NOT NULL, "last_accessed" INTEGER NOT NULL, PRIMARY KEY ("url")`,
  };
  // The comparison is by exact text, so the order of tables and columns counts too. SQLite keeps
  // the text of a CREATE TABLE statement but leaves out IF NOT EXISTS, which is why the expected
  // text lacks it.
  expect(await run(`SELECT name, sql FROM sqlite_master WHERE type = 'table'`)).toEqual(
    Object.entries(tables).map(([name, columns]) => [name, `CREATE TABLE "${name}" (${columns})`]),
  );
  expect(await run('PRAGMA user_version')).toEqual([[2]]);
});

test('values are stored in the phone app’s format and round-trip', async () => {
  // The values are picked to show rounding and range. The date 1,700,000,000,999,999 µs is stored
  // as 1,700,000,000 s, and the duration 86,400,001,500 µs as 86,400,001 ms. The id and the total
  // are beyond what a number holds exactly, so they have to stay bigints all the way.
  const full = Profile({
    id: 300000000000000001n,
    label: 'Work',
    lastUpdateDate: { us: 1_700_000_000_999_999, utc: false },
    autoUpdateDuration: 86_400e6 + 1500,
    subscriptionInfo: SubscriptionInfo({ total: 2n ** 63n - 1n }),
    selectedMap: new Map([['10', 'a "b"']]),
    unfoldSet: new Set(['G']),
    overwriteType: 'custom',
    order: 7,
  });
  // An empty list and a missing one must stay distinct: proxies is stored as '[]', while the unset
  // use is stored as null. Likewise lazy is 0 here and not null.
  const group = ProxyGroup({ id: 1n, name: 'G', type: 'URLTest', proxies: [], lazy: false });
  await profilesDao.put(full);
  await proxyGroupsDao.put(full.id, group);
  const columns = 'last_update_date, auto_update_duration_millis, subscription_info, auto_update, selected_map, unfold_set'; // prettier-ignore
  expect(await run(`SELECT ${columns} FROM profiles WHERE id = ?`, full.id)).toEqual([
    [1_700_000_000, 86_400_001, '{"upload":0,"download":0,"total":9223372036854775807,"expire":0}', 1, '{"10":"a \\"b\\""}', '["G"]'], // prettier-ignore
  ]);
  expect(await run('SELECT profile_id, type, proxies, use, lazy FROM proxy_groups')).toEqual([
    [full.id, 'url-test', '[]', null, 0],
  ]);
  // Only the parts below the stored unit are lost: the date comes back without its 999,999 µs, and
  // the duration with 1000 µs in place of 1500.
  expect(await profilesDao.all()).toContainEqual({
    ...full,
    lastUpdateDate: { us: 1_700_000_000e6, utc: false },
    autoUpdateDuration: 86_400e6 + 1000,
  });
  expect(await proxyGroupsDao.groups(full.id)).toEqual([{ ...group, profileId: full.id }]);
  // Deletes only the profile; its group goes through the foreign key's cascade.
  await profilesDao.delete(full.id);
  expect(await proxyGroupsDao.all()).toEqual([]);
});

test('profiles without an order come last', async () => {
  // The ids are 1 to 5 by position. Sorted by order this gives 3 (0), 4 and 5 (both 1), 1 (2) and
  // then 2 (null). SQLite by itself would sort null first.
  const ids = [2, null, 0, 1, 1].map((order, i) =>
    Profile({ id: BigInt(i + 1), autoUpdateDuration: 0, order }),
  );
  // Removes the profiles of earlier tests, which would otherwise appear in the list.
  await profilesDao.replaceAll([]);
  await profilesDao.put(...ids);
  expect((await profilesDao.all()).map(({ id }) => id)).toEqual([3n, 4n, 5n, 1n, 2n]);
});

test('a profile gets its enabled global rules, followed by its added ones', async () => {
  const [here, there] = [await profile(), await profile()];
  await rulesDao.putRule(rule(1n, 'a1'), null);
  await rulesDao.putRule(rule(2n, 'a0'), null);
  await rulesDao.putRule(rule(3n, 'a0'), { profileId: here, scene: 'added' });
  await rulesDao.putRule(rule(4n, 'a1'), { profileId: here, scene: 'added' });
  // A custom rule is not among the effective ones expected below, even though it belongs to the
  // same profile.
  await rulesDao.putRule(rule(5n, 'a1'), { profileId: here, scene: 'custom' });
  // Disables rule 1 for the other profile only, so the first check below still expects it here.
  await rulesDao.putDisabledLink(there, 1n);
  const effective = async () => (await rulesDao.effectiveRules(here)).map(({ id }) => id);
  // Global rules 1 (a1) and 2 (a0) come first, then the added rules 4 (a1) and 3 (a0). Within each
  // group the higher order key leads.
  expect(await effective()).toEqual([1n, 2n, 4n, 3n]);
  await rulesDao.putDisabledLink(here, 1n);
  expect(await effective()).toEqual([2n, 4n, 3n]);
  await rulesDao.deleteDisabledLink(here, 1n);
  expect(await effective()).toEqual([1n, 2n, 4n, 3n]);
  // The id of a link is built from what it joins: just the rule id for a global link, and profile,
  // rule and scene for the others. No disabled link of this profile is left after
  // deleteDisabledLink.
  expect(await run('SELECT id FROM profile_rule_mapping WHERE rule_id IN (1, 3)')).toEqual(
    expect.arrayContaining([['1'], [`${here}_3_added`], [`${there}_1_disabled`]]),
  );
  await rulesDao.deleteRules([1n, 2n, 3n, 4n, 5n]);
  expect(await run('SELECT * FROM profile_rule_mapping')).toEqual([]);
});

test('new custom rules and groups replace only that profile’s, and unlinked rules are deleted', async () => {
  const [here, there] = [await profile(), await profile()];
  const groups = () => ['B', 'A'].map((name) => ProxyGroup({ name, type: 'Selector' }));
  await setProfileCustomData(there, groups(), [rule(1n), rule(2n)]);
  await setProfileCustomData(here, groups(), [rule(1n), rule(3n)]);
  // Rule 3 loses its only link here and is deleted. Rule 1 loses one too, but the other profile
  // still uses it, so it stays.
  await setProfileCustomData(here, [], [rule(5n), rule(4n)]);
  // The order keys come from the position in the given list, so 5 gets a0 and 4 gets a1, whatever
  // their ids.
  expect(await rulesDao.customRules(here)).toEqual([rule(5n, 'a0'), rule(4n, 'a1')]);
  expect((await rulesDao.customRules(there)).map(({ id }) => id)).toEqual([1n, 2n]);
  expect((await rulesDao.allRules()).map(({ id }) => id)).toEqual([1n, 2n, 4n, 5n]);
  expect((await proxyGroupsDao.all()).map(({ name, profileId }) => [name, profileId])).toEqual([
    ['B', there],
    ['A', there],
  ]);
});

test('a watched query is notified of cascading deletes', async () => {
  const id = await profile();
  await proxyGroupsDao.put(id, ProxyGroup({ name: 'G', type: 'Selector' }));
  const counts: number[] = [];
  onTestFinished(proxyGroupsDao.groupsCount(id).watch((count) => counts.push(count)));
  // Waits for the first count before deleting. Otherwise the query might run only after the delete
  // and never report 1.
  await expect.poll(() => counts).toEqual([1]);
  await profilesDao.delete(id);
  await expect.poll(() => counts).toEqual([1, 0]);
});

test('deletes more rules at once than SQLite’s parameter limit', async () => {
  const id = await profile();
  // SQLite's default limit is 32,766 parameters in one statement, and the 32,999 ids deleted below
  // exceed it. Only the first and the last id have a rule: the last must go, which shows that the
  // end of the list is reached, and the first must stay.
  const ids = Array.from({ length: 33_000 }, (_, i) => 300000000000000001n + BigInt(i));
  await setProfileCustomData(id, [], [rule(ids[0]!), rule(ids.at(-1)!)]);
  await rulesDao.deleteRules(ids.slice(1));
  expect(await rulesDao.customRules(id)).toEqual([rule(ids[0]!, 'a0')]);
});

test('a multi-chunk list is stored and watched whole, and is kept when replacing it fails', async () => {
  const here = await profile();
  // The ids run down from 9000 to 5001, so a list sorted by id instead of by its order would fail
  // the checks.
  const rules = Array.from({ length: 4000 }, (_, i) => rule(BigInt(9000 - i)));
  const group = ProxyGroup({ name: 'Old', type: 'Selector' });
  const ids = (list: readonly Rule[]) => list.map(({ id }) => id);
  await setProfileCustomData(here, [group], rules);
  onTestFinished(() => setProfileCustomData(here, [], []));

  const shown: bigint[][] = [];
  const stop = rulesDao.customRules(here).watch((list) => shown.push(ids(list)));
  onTestFinished(stop);
  // Delete between the reads of the first and second chunk.
  await rulesDao.customRulesCount(here);
  await rulesDao.deleteRules([9000n]);
  // Exactly one list may be shown, with the 3999 remaining rules. A list put together from chunks
  // before and after the delete must not reach the watcher.
  await vi.waitFor(() => expect(shown).toEqual([ids(rules.slice(1))]));
  stop();

  // The broken rule comes after 4000 changed ones, so the failure hits late in the write. The
  // rules kept must still have their old target, not REJECT, and the group must not have been
  // removed.
  const broken = { ...rule(1n), noResolve: null as unknown as boolean };
  const others = rules.map((old) => ({ ...old, ruleTarget: 'REJECT' }));
  await expect(setProfileCustomData(here, [], [...others, broken])).rejects.toThrow('NOT NULL');
  const kept = await rulesDao.customRules(here);
  expect(kept.map((one) => ({ ...one, order: null }))).toEqual(rules.slice(1));
  expect(await proxyGroupsDao.groups(here)).toMatchObject([{ name: 'Old' }]);
  // The failed write must not leave temporary tables behind either.
  expect(await run('SELECT name FROM sqlite_temp_master')).toEqual([]);
});

test('the most recently used icons are kept', async () => {
  // Fills the table with 1000 icons whose access time equals their number, so 1 is the oldest.
  // Touching 2 makes it recent, and adding a new icon pushes out 1. That leaves 1000 icons, with 3
  // as the oldest.
  await run(`WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 1000)
    INSERT INTO icon_records SELECT 'https://icon.example/' || i, i FROM n`);
  await iconRecordsDao.touchIcon('https://icon.example/2');
  await iconRecordsDao.touchIcon('https://icon.example/new');
  const icons = await iconRecordsDao.urlLike('icon.example');
  expect([icons.length, icons[0], icons[1], icons.at(-1)]).toEqual(
    [1000, 'new', '2', '3'].map((end) => (typeof end === 'string' ? `https://icon.example/${end}` : end)),
  );
});
