/** Turns the core's flat list of proxies into groups, sorted as the user chose. */
import { list, text } from '../../values/record.ts';
import { firstNonBlank } from '../common/collections.ts';
import { computeRealSelectedProxyState } from '../models/picked-proxy.ts';
import { Group, GroupType, type Proxy } from '../models/proxies.ts';
import type { ComputeGroupsState } from '../models/task-data.ts';

type Entry = Readonly<Record<string, unknown>>;

const groupTypes = new Set<unknown>(GroupType.names);
const names = list(text);

/** Runs in the page: copying the data to a worker would take longer than the work itself. */
export function toGroups(state: ComputeGroupsState): Group[] {
  const { proxies, all } = state.proxiesData;
  const groups: Group[] = [];
  for (const name of all) {
    const entry = proxies.get(name) as Entry | null | undefined;
    if (entry && groupTypes.has(entry.type))
      groups.push({ ...Group.read({ ...entry, all: null }), all: membersOf(entry, proxies) });
  }
  if (state.sortType === 'none') return groups;
  const sorted = state.sortType === 'name' ? byName : byDelay(state, groups);
  return groups.map((group) => ({ ...group, all: sorted(group) }));
}

/** Drops members that are missing from the proxy list. */
function membersOf(group: Entry, proxies: ReadonlyMap<string, unknown>): Proxy[] {
  const members: Proxy[] = [];
  for (const name of names.read(group.all ?? [])) {
    const entry = proxies.get(name) as Entry | null | undefined;
    if (entry) members.push(readProxy(entry));
  }
  return members;
}

/** A much faster equivalent of `Proxy.read`, which matters with thousands of members. */
const readProxy = ({ name, type, now }: Entry): Proxy => ({
  $kind: 'Proxy',
  name: text.read(name),
  type: text.read(type),
  now: now == null ? null : text.read(now),
});

const byName = ({ all }: Group) => all.toSorted((a, b) => (a.name < b.name ? -1 : a.name > b.name ? 1 : 0));

/** A nested group uses the delay of the proxy it resolves to. */
function byDelay({ delayMap, selectedMap, defaultTestUrl }: ComputeGroupsState, groups: readonly Group[]) {
  const named = new Map(groups.map((group) => [group.name, group]));
  const delayOfGroup = (name: string, outerUrl: string) => {
    const { proxyName, testUrl } = computeRealSelectedProxyState(name, named, selectedMap);
    return delayMap.get(firstNonBlank(testUrl, outerUrl))?.get(proxyName);
  };
  return ({ all, testUrl }: Group): Proxy[] => {
    const url = firstNonBlank(testUrl, defaultTestUrl);
    const delays = delayMap.get(url);
    const ranks = all.map(({ name, type }) =>
      rankOf((groupTypes.has(type) ? delayOfGroup(name, url) : delays?.get(name)) ?? 0),
    );
    return all
      .map((_, place) => place)
      .sort((a, b) => ranks[a]! - ranks[b]!)
      .map((place) => all[place]!);
  };
}

/** Measured proxies first, then those without a delay, then those that failed. */
const rankOf = (delay: number) => (delay > 0 ? delay : delay === 0 ? 1e8 : 2e8);
