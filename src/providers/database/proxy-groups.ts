/** The proxy groups that the user made for a profile. */
import { atom } from 'jotai';
import { atomFamily } from 'jotai-family';
import { iconRecordsDao } from '../../database/icon-records-dao.ts';
import { proxyGroupsDao } from '../../database/proxy-groups-dao.ts';
import type { ProxyGroup } from '../../models/profile-config.ts';
import { moveWithKey, storedList, storedValue, writeThrough, type ChangeOutcome } from './stored-list.ts';

/** By profile. */
export const proxyGroupsProvider = atomFamily((id: bigint) => storedList(() => proxyGroupsDao.groups(id)));
export const proxyGroupsCountProvider = atomFamily((id: bigint) =>
  storedValue(() => proxyGroupsDao.groupsCount(id)),
);

const put = writeThrough(proxyGroupsProvider, (groups, profileId: bigint, given: ProxyGroup) => {
  const group = { ...given, profileId };
  if (groups.some(({ id, name }) => name === group.name && id !== group.id)) return null;
  const at = groups.findIndex(({ id }) => id === group.id);
  const old = groups[at];
  if (!old) {
    const { items, changed } = moveWithKey([...groups, group], groups.length, groups.length + 1);
    return { items, write: () => proxyGroupsDao.put(profileId, ...changed) };
  }
  if (old.name === group.name)
    return { items: groups.with(at, group), write: () => proxyGroupsDao.put(profileId, group) };
  const renamed = groups.with(at, group).map((other) => withMemberRenamed(other, old.name, group.name));
  return { items: renamed, write: () => proxyGroupsDao.putRenamed(profileId, renamed[at]!, old.name) };
});

const withMemberRenamed = (group: ProxyGroup, oldName: string, name: string): ProxyGroup =>
  group.proxies?.includes(oldName)
    ? { ...group, proxies: group.proxies.map((member) => (member === oldName ? name : member)) }
    : group;

export const ProxyGroups = {
  /** Adds or changes a group. It is refused when another group of the profile has its name. */
  putGroup: atom(null, async (_get, set, profileId: bigint, group: ProxyGroup): Promise<ChangeOutcome> => {
    const outcome = await set(put, profileId, group);
    if (outcome === 'written' && group.icon) void iconRecordsDao.touchIcon(group.icon);
    return outcome;
  }),

  deleteGroups: writeThrough(proxyGroupsProvider, (groups, profileId: bigint, name: string) => ({
    items: groups.filter((group) => group.name !== name),
    write: () => proxyGroupsDao.delete(profileId, name),
  })),

  /** Moves a group before the one that stands at `to`. */
  reorder: writeThrough(proxyGroupsProvider, (groups, profileId: bigint, from: number, to: number) => {
    const { items, changed } = moveWithKey(groups, from, to);
    return { items, write: () => proxyGroupsDao.put(profileId, ...changed) };
  }),
};
