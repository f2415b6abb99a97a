/** The proxy groups that the user made for a profile. */
import { atom } from 'jotai';
import { atomFamily } from 'jotai-family';
import { iconRecordsDao } from '../../database/icon-records-dao.ts';
import { proxyGroupsDao } from '../../database/proxy-groups-dao.ts';
import type { ProxyGroup } from '../../models/proxy-group.ts';
import { withGroupRenamed } from '../../models/profile.ts';
import { Profiles } from './profiles.ts';
import { moveWithKey, storedList, storedValue, writeThrough, type ChangeOutcome } from './stored-list.ts';

/** Keyed by profile ID. */
export const proxyGroupsProvider = atomFamily((id: bigint) => storedList(() => proxyGroupsDao.groups(id)));
export const proxyGroupsCountProvider = atomFamily((id: bigint) =>
  storedValue(() => proxyGroupsDao.groupsCount(id)),
);

/**
 * Returning null rejects the change; otherwise `items` is the new list and `write` stores it.
 */
const put = writeThrough(proxyGroupsProvider, (groups, profileId: bigint, given: ProxyGroup) => {
  // Comparing the IDs lets a group be saved again under its own name.
  if (groups.some(({ id, name }) => name === given.name && id !== given.id)) return null;
  const at = groups.findIndex(({ id }) => id === given.id);
  const old = groups[at];
  // Keep the stored order key: the list may have been renumbered since the given group was read.
  const group = { ...given, profileId, order: old?.order ?? null };
  if (!old) {
    // Moves the appended group in front of the end, so it stays last but gets an order key: with
    // three groups, from 3 to 4. Other groups that had to change come back in `changed` and are
    // stored too.
    const { items, changed } = moveWithKey([...groups, group], groups.length, groups.length + 1);
    return { items, write: () => proxyGroupsDao.put(profileId, ...changed) };
  }
  if (old.name === group.name)
    return { items: groups.with(at, group), write: () => proxyGroupsDao.put(profileId, group) };
  const items = groups.with(at, group).map((other) => withMemberRenamed(other, old.name, group.name));
  // withMemberRenamed returns the same object when it has nothing to replace, so identity picks
  // out the renamed group and those that list it.
  const changed = items.filter((item, i) => item !== groups[i]);
  // Both names go along because custom rules that target the old name are updated as well.
  return { items, write: () => proxyGroupsDao.putRenamed(profileId, changed, group.name, old.name) };
});

/**
 * Members are compared as whole names, so renaming "Hong" leaves "Hong0" alone.
 */
const withMemberRenamed = (group: ProxyGroup, oldName: string, name: string): ProxyGroup =>
  group.proxies?.includes(oldName)
    ? { ...group, proxies: group.proxies.map((member) => (member === oldName ? name : member)) }
    : group;

export const ProxyGroups = {
  /** Adds or changes a group. Returns 'rejected' if another group of the profile has the same name. */
  putGroup: atom(null, async (get, set, profileId: bigint, group: ProxyGroup): Promise<ChangeOutcome> => {
    const list = proxyGroupsProvider(profileId);
    // Taken before the write, which replaces the old name. The list is queried if it has no value
    // yet; a new group yields undefined and so skips the profile update.
    const oldName = (get(list) ?? (await list.query()))?.find(({ id }) => id === group.id)?.name;
    const outcome = await set(put, profileId, group);
    if (outcome === 'written' && oldName !== undefined && oldName !== group.name)
      await set(Profiles.updateProfile, profileId, (profile) =>
        withGroupRenamed(profile, oldName, group.name),
      );
    // Not awaited, so the outcome doesn't wait for the icon record.
    if (outcome === 'written' && group.icon) void iconRecordsDao.touchIcon(group.icon);
    return outcome;
  }),

  deleteGroups: writeThrough(proxyGroupsProvider, (groups, profileId: bigint, name: string) => ({
    items: groups.filter((group) => group.name !== name),
    write: () => proxyGroupsDao.delete(profileId, name),
  })),

  /** Moves a group in front of the one at index `to`. */
  reorder: writeThrough(proxyGroupsProvider, (groups, profileId: bigint, from: number, to: number) => {
    // `to` counts positions before the move: with three groups, 0 to 3 puts the first one last.
    const { items, changed } = moveWithKey(groups, from, to);
    return { items, write: () => proxyGroupsDao.put(profileId, ...changed) };
  }),
};
