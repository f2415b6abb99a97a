/** Atomic writes that replace whole sets of rows. */
import type { MigrationData } from '../models/task-data.ts';
import { ProfileRuleLink } from '../models/overwrite.ts';
import type { ProxyGroup } from '../models/proxy-group.ts';
import type { Rule } from '../models/rule.ts';
import { database } from './database.ts';
import { profilesDao } from './profiles-dao.ts';
import { proxyGroupsDao } from './proxy-groups-dao.ts';
import { linkRow, rulesDao } from './rules-dao.ts';
import { isAmong, numbered, putAllAndPrune, upsert } from './rows.ts';
import {
  profileRuleLinksTable,
  profilesTable,
  proxyGroupsTable,
  rulesTable,
  scriptsTable,
} from './tables.ts';

type StoredData = Omit<MigrationData, '$kind' | 'configMap'>;

/**
 * Stores the data of a backup or an older app version. With `isOverride` it replaces everything. Otherwise it is
 * merged: rows it lacks are kept, and its profiles get exactly the rules and groups they have in it.
 */
export async function restoreAll(data: StoredData, { isOverride = false } = {}): Promise<void> {
  const { profiles, scripts, rules } = data;
  if ([profiles, scripts, rules, data.links].every((rows) => rows.length === 0)) return;
  const { links, proxyGroups } = withoutOrphans(data);
  await (isOverride ? replaceAll({ ...data, links, proxyGroups }) : merge({ ...data, links, proxyGroups }));
}

function replaceAll({ profiles, scripts, rules, links, proxyGroups }: StoredData): Promise<void> {
  const file = database();
  return file.atomic([
    ...profilesDao.replacing(profiles),
    ...putAllAndPrune(file, scriptsTable, scripts),
    ...putAllAndPrune(file, rulesTable, rules),
    ...putAllAndPrune(file, profileRuleLinksTable, numbered(links).map(linkRow)),
    ...putAllAndPrune(file, proxyGroupsTable, numbered(proxyGroups)),
  ]);
}

/** Keeps both the existing and the restored global rules, the restored ones first. */
async function merge({ profiles, scripts, rules, links, proxyGroups }: StoredData): Promise<void> {
  const file = database();
  const ids = profiles.map(({ id }) => id);
  const restored = new Set(links.filter(({ profileId }) => profileId === null).map(({ ruleId }) => ruleId));
  // Query the rules, not the links: stored links may be orphaned.
  const others = (await rulesDao.globalRules())
    .filter(({ id }) => !restored.has(id))
    .map(({ id }) => ProfileRuleLink({ ruleId: id }));
  await file.atomic([
    upsert(profilesTable, profiles),
    upsert(scriptsTable, scripts),
    upsert(rulesTable, rules),
    file.delete(profileRuleLinksTable).where(isAmong(profileRuleLinksTable.profileId, ids)),
    upsert(profileRuleLinksTable, numbered([...links, ...others]).map(linkRow)),
    file.delete(proxyGroupsTable).where(isAmong(proxyGroupsTable.profileId, ids)),
    upsert(proxyGroupsTable, numbered(proxyGroups)),
  ]);
}

/** Some installations did not delete links and groups along with their profile or rule. */
function withoutOrphans({ profiles, rules, links, proxyGroups }: StoredData) {
  const profileIds = new Set(profiles.map(({ id }) => id));
  const ruleIds = new Set(rules.map(({ id }) => id));
  const hasProfile = ({ profileId }: ProfileRuleLink | ProxyGroup) =>
    profileId === null || profileIds.has(profileId);
  return {
    links: links.filter((link) => ruleIds.has(link.ruleId) && hasProfile(link)),
    proxyGroups: proxyGroups.filter(hasProfile),
  };
}

/** Replaces a profile's groups and custom rules, keeping the given order. */
export const setProfileCustomData = (
  profileId: bigint,
  groups: readonly ProxyGroup[],
  rules: readonly Rule[],
): Promise<void> =>
  rulesDao.replaceCustomRules(profileId, rules, proxyGroupsDao.replacing(profileId, groups));
