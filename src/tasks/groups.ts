/** Turns the core's flat list of proxies into groups, sorted as the user chose. */
import { list, map, json, text } from '../../values/record.ts';
import { firstNonBlank } from '../common/collections.ts';
import { computeRealSelectedProxyState } from '../models/picked-proxy.ts';
import { Group, GroupType, Proxy } from '../models/proxies.ts';
import type { ComputeGroupsState } from '../models/task-data.ts';

const groupTypes = new Set<unknown>(GroupType.names);

export function toGroups(state: ComputeGroupsState): Group[] {
  const { proxies, all } = state.proxiesData;
  if (proxies.size === 0) return [];
  const groups = all.flatMap((name) => {
    const entry = map(json).read(proxies.get(name) ?? {});
    return groupTypes.has(entry.get('type')) ? [readGroup(entry)] : [];
  });
  const sorted = sorting(state, groups.map(({ group }) => group)); // prettier-ignore
  const member = memberReader(proxies);
  return groups.map(({ group, names }) => {
    const own = names.map(member).filter((proxy) => proxy !== null);
    return { ...group, all: sorted(own, group) };
  });
}

const names = list(text);

/** The group without its members, which the core gives by name. */
function readGroup(entry: ReadonlyMap<string, unknown>) {
  const group = Group.read({ ...Object.fromEntries(entry), all: null });
  return { group, names: names.read(entry.get('all') ?? []) };
}

/** Reads each proxy once, however many groups it is in. One that is not listed vanishes from its groups. */
function memberReader(proxies: ReadonlyMap<string, unknown>) {
  const read = new Map<string, Proxy | null>();
  return (name: string): Proxy | null => {
    let member = read.get(name);
    if (member === undefined) {
      const entry = proxies.get(name);
      member = entry === undefined ? null : Proxy.read(entry);
      read.set(name, member);
    }
    return member;
  };
}

type Sorting = (members: Proxy[], group: Group) => Proxy[];

function sorting(state: ComputeGroupsState, groups: readonly Group[]): Sorting {
  switch (state.sortType) {
    case 'none':
      return (members) => members;
    case 'name':
      return (members) => members.sort((a, b) => (a.name < b.name ? -1 : a.name > b.name ? 1 : 0));
    case 'delay':
      return sortingByDelay(state, groups);
  }
}

/** Measured proxies first, then those without a delay, then those that failed. */
function sortingByDelay(
  { delayMap, selectedMap, defaultTestUrl }: ComputeGroupsState,
  groups: readonly Group[],
) {
  const byName = new Map(groups.map((group) => [group.name, group]));
  const delayOf = (name: string, groupUrl: string) => {
    if (!byName.has(name)) return delayMap.get(groupUrl)?.get(name);
    const { proxyName, testUrl } = computeRealSelectedProxyState(name, byName, selectedMap);
    return delayMap.get(firstNonBlank(testUrl, groupUrl))?.get(proxyName);
  };
  return (members: Proxy[], { testUrl }: Group) => {
    const url = firstNonBlank(testUrl, defaultTestUrl);
    return members
      .map((proxy) => ({ proxy, rank: rankOf(delayOf(proxy.name, url) ?? 0) }))
      .sort((a, b) => a.rank - b.rank)
      .map(({ proxy }) => proxy);
  };
}

const rankOf = (delay: number) => (delay > 0 ? delay : delay === 0 ? 1e9 : 2e9);
