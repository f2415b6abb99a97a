/** Which member a group shows as selected, and which proxy it finally resolves to. */
import { SelectedProxyState, type Group, type GroupType } from './proxies.ts';

/** Whether the core chooses the current member of such groups. */
export const isComputedSelection = (type: GroupType): boolean => type === 'URLTest' || type === 'Fallback';

/** Whether the user can pick a member. Groups of the other types use several at once. */
export const takesPick = (type: GroupType): boolean => type === 'Selector' || isComputedSelection(type);

/** `picked` is the user's stored selection. It applies only while the group takes one and still has that member. */
export function currentSelectedName({ type, all, now }: Group, picked: string): string {
  if (!takesPick(type)) return '';
  if (now && isComputedSelection(type)) return now;
  return picked && all.some(({ name }) => name === picked) ? picked : (now ?? '');
}

/** Follows the selections through nested groups. `groups` is keyed by name. */
export function computeRealSelectedProxyState(
  name: string,
  groups: ReadonlyMap<string, Group>,
  selectedMap: ReadonlyMap<string, string>,
): SelectedProxyState {
  const visited = new Set<string>();
  let proxyName = name;
  let testUrl: string | null = null;
  // Stale selections can form a cycle.
  while (!visited.has(proxyName)) {
    visited.add(proxyName);
    const group = groups.get(proxyName);
    const next = group && currentSelectedName(group, selectedMap.get(proxyName) ?? '');
    if (!next) break;
    proxyName = next;
    testUrl = group.testUrl;
  }
  return SelectedProxyState({ proxyName, group: name !== '', testUrl });
}
