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
  const compare = comparison(state, groups.map(({ group }) => group)); // prettier-ignore
  const members = memberReader(proxies);
  return groups.map(({ group, names }) => {
    const own = names.flatMap(members);
    return { ...group, all: compare ? own.toSorted(compare(group)) : own };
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
  const read = new Map<string, Proxy[]>();
  return (name: string): Proxy[] => {
    let member = read.get(name);
    if (!member) {
      const entry = proxies.get(name);
      member = entry === undefined ? [] : [Proxy.read(entry)];
      read.set(name, member);
    }
    return member;
  };
}

type Comparison = (group: Group) => (a: Proxy, b: Proxy) => number;

function comparison(state: ComputeGroupsState, groups: readonly Group[]): Comparison | null {
  switch (state.sortType) {
    case 'none':
      return null;
    case 'name':
      return () => (a, b) => (a.name < b.name ? -1 : a.name > b.name ? 1 : 0);
    case 'delay':
      return delayComparison(state, groups);
  }
}

/** Measured proxies first, then those without a delay, then those that failed. */
function delayComparison(state: ComputeGroupsState, groups: readonly Group[]): Comparison {
  const byName = new Map(groups.map((group) => [group.name, group]));
  const ranksByUrl = new Map<string, Map<string, number>>();
  const rankOf = (name: string, groupUrl: string) => {
    const { proxyName, testUrl } = computeRealSelectedProxyState(name, byName, state.selectedMap);
    const delay = state.delayMap.get(firstNonBlank(testUrl, groupUrl))?.get(proxyName) ?? 0;
    return delay > 0 ? delay : delay === 0 ? Number.MAX_SAFE_INTEGER : Infinity;
  };
  return ({ testUrl }) => {
    const url = firstNonBlank(testUrl, state.defaultTestUrl);
    const ranks = ranksByUrl.get(url) ?? new Map<string, number>();
    ranksByUrl.set(url, ranks);
    const rank = (name: string) => {
      let known = ranks.get(name);
      if (known === undefined) ranks.set(name, (known = rankOf(name, url)));
      return known;
    };
    return ({ name: a }, { name: b }) => (rank(a) === rank(b) ? 0 : rank(a) - rank(b));
  };
}
