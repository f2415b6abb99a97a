/** Which proxy a group shows as picked, and which one it really ends at. */
import { SelectedProxyState, type Group, type GroupType } from './proxies.ts';

/** Whether the core chooses the current member of such groups. */
export const isComputedSelection = (type: GroupType): boolean => type === 'URLTest' || type === 'Fallback';

/** `picked` is the user's stored choice. It counts only while the group still has that member. */
export function currentSelectedName({ type, all, now }: Group, picked: string): string {
  if (now && isComputedSelection(type)) return now;
  return picked && all.some(({ name }) => name === picked) ? picked : (now ?? '');
}

/** Follows the picks from group to group; `groups` are keyed by their names. */
export function computeRealSelectedProxyState(
  name: string,
  groups: ReadonlyMap<string, Group>,
  selectedMap: ReadonlyMap<string, string>,
): SelectedProxyState {
  const passed = new Set<string>();
  let proxyName = name;
  let testUrl: string | null = null;
  // Old picks can lead round in a circle.
  while (!passed.has(proxyName)) {
    passed.add(proxyName);
    const group = groups.get(proxyName);
    const next = group && currentSelectedName(group, selectedMap.get(proxyName) ?? '');
    if (!next) break;
    proxyName = next;
    testUrl = group.testUrl;
  }
  return SelectedProxyState({ proxyName, group: name !== '', testUrl });
}
