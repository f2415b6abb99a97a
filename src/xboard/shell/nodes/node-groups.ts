/** The proxy groups as the shell shows them, the line in use, and picking another. */
import { atom } from 'jotai';
import { atomFamily } from 'jotai-family';
import { profilesActionProvider } from '../../../actions/profiles/profiles-action.ts';
import { proxiesActionProvider } from '../../../actions/proxies-action.ts';
import { derived } from '../../../common/atoms.ts';
import { currentSelectedName, isComputedSelection } from '../../../models/picked-proxy.ts';
import type { Group, GroupType } from '../../../models/proxies.ts';
import { selectedMapProvider } from '../../../providers/current-profile.ts';
import { currentGroupsStateProvider } from '../../../providers/proxies-view.ts';
import { groupsProvider, proxyNameProvider, selectedProxyNameProvider } from '../../../providers/proxies.ts';
import { patchBraskConfigProvider } from '../../../providers/settings.ts';

export interface XbGroupSummary {
  readonly name: string;
  readonly kind: GroupType;
  readonly testUrl: string | null;
  /** The names of its members: proxies or other groups. */
  readonly nodes: readonly string[];
}

/** The node that traffic leaves through, and the group that chose it. */
export interface XbLine {
  readonly group: string;
  readonly node: string;
}

/** The core's built-in targets. They count as a line only when the user has picked one. */
export const isSpecialName = (name: string) =>
  ['DIRECT', 'REJECT', 'GLOBAL', 'PASS', 'COMPATIBLE'].includes(name);

/** Follows the picks from the first group through nested groups. */
export function resolveCurrentLine(
  groups: readonly Group[],
  picks: ReadonlyMap<string, string>,
  isGlobal: boolean,
): XbLine | null {
  const isStart = ({ name, hidden }: Group) => (isGlobal ? name === 'GLOBAL' : !hidden && name !== 'GLOBAL');
  const visited = new Set<Group>();
  let group = groups.find(isStart) ?? groups[0];
  let line: XbLine | null = null;
  while (group && !visited.has(group)) {
    visited.add(group);
    const node = memberInUse(group, picks.get(group.name) ?? '');
    if (!node) break;
    line = { group: group.name, node };
    group = groups.find(({ name }) => name === node);
  }
  return line && isSpecialName(line.node) && !isSpecialName(picks.get(line.group) ?? '') ? null : line;
}

function memberInUse(group: Group, pick: string): string {
  const member = currentSelectedName(group, pick);
  if (member && (!isSpecialName(member) || hasMember(group, pick))) return member;
  return group.all.find(({ name }) => !isSpecialName(name))?.name ?? member;
}

const hasMember = (group: Group, member: string) => group.all.some(({ name }) => name === member);

const isGlobalProvider = derived((get) => get(patchBraskConfigProvider).mode === 'global');

const validPickProvider = atomFamily((name: string) =>
  derived((get) => {
    const group = get(groupsProvider).find((candidate) => candidate.name === name);
    const pick = get(proxyNameProvider(name));
    return group && pick && hasMember(group, pick) ? pick : null;
  }),
);

export const XbNodesAdapter = {
  groups: derived((get): readonly XbGroupSummary[] =>
    get(currentGroupsStateProvider)
      .filter(({ name, hidden }) => !hidden && (name === 'GLOBAL' || !get(isGlobalProvider)))
      .map(({ name, type, testUrl, all }) => ({
        name,
        kind: type,
        testUrl,
        nodes: all.map((member) => member.name),
      })),
  ),

  currentLine: derived((get) =>
    resolveCurrentLine(get(groupsProvider), get(selectedMapProvider), get(isGlobalProvider)),
  ),

  /** The member to mark in a group, and whether the user picked it. A pick shows before the core has confirmed it. */
  selection: atomFamily((group: string) =>
    derived((get) => {
      const pick = get(validPickProvider(group));
      return { node: pick ?? get(selectedProxyNameProvider(group)), isPinned: pick !== null };
    }),
  ),

  /** Picking the pinned member of an automatic group unpins it. Returns the pick, which is then empty. */
  selectNode: atom(null, (get, _set, { name, kind }: Pick<XbGroupSummary, 'name' | 'kind'>, node: string) => {
    const pick = isComputedSelection(kind) && get(proxyNameProvider(name)) === node ? '' : node;
    get(profilesActionProvider).updateCurrentSelectedMap(name, pick);
    get(proxiesActionProvider).changeProxyDebounce(name, pick);
    return pick;
  }),
};
