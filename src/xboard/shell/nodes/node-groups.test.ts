/*
 * Checks how the line in use follows from the proxy groups and the user's picks, first through the
 * plain function `resolveCurrentLine`, then through the atoms of `XbNodesAdapter` in a fresh
 * store. Both parts share the groups in `usual`, whose order matters because the walk starts at
 * the first group that qualifies.
 */
import { expect, test } from 'vitest';
import { newStore } from '../../../common/atoms.ts';
import { Group, Proxy, type GroupType } from '../../../models/proxies.ts';
import { groupsProvider } from '../../../providers/proxies.ts';
import { patchBraskConfigProvider } from '../../../providers/settings.ts';
import { resolveCurrentLine, XbNodesAdapter } from './node-groups.ts';

/** The core's current member is the first. */
const group = (name: string, members: string[], type: GroupType = 'Selector', hidden = false) =>
  Group({
    name,
    type,
    hidden,
    now: members[0] ?? null,
    all: members.map((member) => Proxy({ name: member, type: 'Http' })),
  });

const global = group('GLOBAL', ['JP', 'Proxy']);
const auto = group('Auto', ['JP', 'HK'], 'URLTest');
const hidden = group('Hidden', ['US'], 'Selector', true);
const proxy = group('Proxy', ['Auto', 'HK', 'DIRECT']);
const usual = [global, hidden, proxy, auto];

// The expected text is group/node of the last step of the walk. In the cycle, A gives A/B, B gives
// B/A, and the walk stops because A was visited. With an empty nested group the last complete
// step, Proxy/Empty, stays.
test.each<[string, Group[], Record<string, string>, string | null]>([
  ['no groups', [], {}, null],
  ['a pick in the first visible group', usual, { Proxy: 'HK' }, 'Proxy/HK'],
  ['an automatic group, where the core has the last word', usual, { Auto: 'HK' }, 'Auto/JP'],
  ['a pick that is no longer a member', usual, { Proxy: 'Gone' }, 'Auto/JP'],
  ['DIRECT, picked', usual, { Proxy: 'DIRECT' }, 'Proxy/DIRECT'],
  ['DIRECT, not picked', [group('Proxy', ['DIRECT', 'US'])], {}, 'Proxy/US'],
  ['only built-in members', [group('Proxy', ['REJECT'])], {}, null],
  ['an empty nested group', [group('Proxy', ['Empty']), group('Empty', [])], {}, 'Proxy/Empty'],
  ['a cycle', [group('A', ['B']), group('B', ['A'])], {}, 'B/A'],
])('the current line with %s', (_case, groups, picks, expected) => {
  const line = resolveCurrentLine(groups, new Map(Object.entries(picks)), false);
  expect(line && `${line.group}/${line.node}`).toBe(expected);
});

test.each([
  ['rule', ['Proxy', 'Auto'], 'Auto'],
  ['global', ['GLOBAL'], 'GLOBAL'],
] as const)('%s mode shows the groups %j', (mode, names, lineGroup) => {
  const store = newStore();
  store.set(groupsProvider, usual);
  store.set(patchBraskConfigProvider, (patch) => ({ ...patch, mode }));
  // `Hidden` stands before `Proxy` in the input, so this also proves that hidden groups are
  // dropped and the order is kept.
  expect(store.get(XbNodesAdapter.groups).map(({ name }) => name)).toEqual(names);
  // In rule mode the walk goes from Proxy to Auto to JP. GLOBAL has JP as its first member, which
  // is no group, so the walk ends there.
  expect(store.get(XbNodesAdapter.currentLine)).toEqual({ group: lineGroup, node: 'JP' });
});
