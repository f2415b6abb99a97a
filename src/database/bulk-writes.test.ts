/*
 * Checks restoreAll in its replacing and its merging mode against the database file of a test
 * host. Before each test the same stored data is written with isOverride, so a test does not
 * depend on what the previous one left. The tests then restore a backup that partly overlaps this
 * data, and compare the ids that content reads back through the DAOs. They share one host and one
 * file, so they must run one after the other.
 */
import { DatabaseSync } from '@photostructure/sqlite';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { connectHost, type TestHost } from '../../testing/start-host.ts';
import { ProfileRuleLink, Script } from '../models/overwrite.ts';
import { ProxyGroup } from '../models/proxy-group.ts';
import { Profile } from '../models/profile.ts';
import { Rule } from '../models/rule.ts';
import { restoreAll } from './bulk-writes.ts';
import { profilesDao } from './profiles-dao.ts';
import { proxyGroupsDao } from './proxy-groups-dao.ts';
import { rulesDao } from './rules-dao.ts';
import { scriptsDao } from './scripts-dao.ts';

let host: TestHost;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());

const profile = (id: bigint) => Profile({ id, autoUpdateDuration: 0 });
const script = (id: bigint) => Script({ id, label: '', lastUpdateTime: { us: 0, utc: false } });
const rule = (id: bigint) => Rule({ id, ruleAction: 'MATCH', ruleTarget: 'DIRECT' });
const group = (id: bigint, profileId: bigint) => ProxyGroup({ id, profileId, name: `${id}`, type: 'Relay' });
/**
 * Without a profile the link makes its rule a global one and has no scene. With a profile the rule
 * becomes one of that profile's custom rules.
 */
const link = (ruleId: bigint, profileId: bigint | null = null) =>
  ProfileRuleLink({ ruleId, profileId, scene: profileId === null ? null : 'custom' });

/** Two profiles, each with a rule and a group of its own, and the global rules 11 and 12. */
const stored = {
  profiles: [profile(1n), profile(2n)],
  scripts: [script(1n)],
  rules: [rule(11n), rule(12n), rule(21n), rule(22n)],
  links: [link(11n), link(12n), link(21n, 1n), link(22n, 2n)],
  proxyGroups: [group(31n, 1n), group(32n, 2n)],
};
/** Profile 2 with different content, a new profile, and orphaned rows. */
const backup = {
  profiles: [profile(3n), profile(2n)],
  scripts: [script(2n)],
  rules: [rule(13n), rule(12n), rule(23n)],
  links: [link(13n), link(12n), link(23n, 2n), link(99n), link(12n, 99n)],
  proxyGroups: [group(33n, 2n), group(34n, 99n)],
};

/**
 * Converts to number so that the expected lists can be plain literals. The ids here are small
 * enough to lose nothing.
 */
const ids = (rows: readonly { id: bigint }[]) => rows.map(({ id }) => Number(id));
const content = async () => ({
  profiles: ids(await profilesDao.all()),
  scripts: ids(await scriptsDao.all()),
  global: ids(await rulesDao.globalRules()),
  custom: [ids(await rulesDao.customRules(1n)), ids(await rulesDao.customRules(2n))],
  groups: ids(await proxyGroupsDao.all()),
});
const before = { profiles: [1, 2], scripts: [1], global: [11, 12], custom: [[21], [22]], groups: [31, 32] };

beforeEach(() => restoreAll(stored, { isOverride: true }));

test('a backup replaces everything', async () => {
  expect(await content()).toEqual(before);
  await restoreAll(backup, { isOverride: true });
  // Profile 1 goes together with rule 21 and group 31. The links to rule 99 and profile 99 and
  // group 34 are dropped, as the backup has no such rule or profile. The global rules follow the
  // order of their links, 13 before 12.
  expect(await content()).toEqual({ profiles: [3, 2], scripts: [2], global: [13, 12], custom: [[], [23]], groups: [33] }); // prettier-ignore
  expect(ids(await rulesDao.allRules())).toEqual([12, 13, 23]);
});

test('a backup is merged: only the profiles in it change, and its global rules come first', async () => {
  await restoreAll(backup);
  expect(await content()).toEqual({
    profiles: [1, 2, 3],
    scripts: [1, 2],
    global: [13, 12, 11],
    custom: [[21], [23]],
    groups: [31, 33],
  });
});

test('a backup is merged into a file that has an orphaned rule link', async () => {
  // With foreign keys enforced, deleting rule 11 would also delete its link by cascade, and there
  // would be no orphan to test with.
  const file = new DatabaseSync(join(host.folder, 'home/database.sqlite'), {
    enableForeignKeyConstraints: false,
  });
  file.exec('DELETE FROM rules WHERE id = 11');
  file.close();
  await restoreAll(backup);
  expect(ids(await rulesDao.globalRules())).toEqual([13, 12]);
});

test('nothing is written when a part fails, or when the backup has only groups', async () => {
  // Groups are the last rows that replaceAll writes, so the statements before this one have
  // already run when it fails. The unchanged content below shows that they were rolled back.
  const broken = { ...group(40n, 2n), name: null as unknown as string };
  await expect(restoreAll({ ...backup, proxyGroups: [broken] }, { isOverride: true })).rejects.toThrow(
    'name',
  );
  const empty = { profiles: [], scripts: [], rules: [], links: [] };
  // Groups do not count when restoreAll decides whether a backup is empty. It returns early here,
  // although isOverride would otherwise clear the tables.
  await restoreAll({ ...empty, proxyGroups: backup.proxyGroups }, { isOverride: true });
  expect(await content()).toEqual(before);
});
