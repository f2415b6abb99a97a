/** Which groups the proxy screens show, and in how many columns. */
import { atom } from 'jotai';
import { derived, holder } from '../common/atoms.ts';
import type { Group } from '../models/proxies.ts';
import type { ProxiesLayout } from '../models/settings.ts';
import { currentProfileProvider } from './current-profile.ts';
import { groupsProvider } from './proxies.ts';
import { queryProvider } from './screen-state.ts';
import { patchBraskConfigProvider, proxiesStyleSettingProvider } from './settings.ts';
import { contentWidthProvider } from './view.ts';

const modeProvider = derived((get) => get(patchBraskConfigProvider).mode);

/** The groups without their selections, so that selecting a proxy does not recompute the lists. */
const plainGroupsProvider = derived((get) =>
  get(groupsProvider).map((group) => ({
    ...group,
    now: '',
    all: group.all.map((proxy) => ({ ...proxy, now: '' })),
  })),
);

export const currentGroupsStateProvider = derived((get): readonly Group[] => {
  const mode = get(modeProvider);
  if (mode === 'direct') return [];
  const groups = get(plainGroupsProvider);
  return mode === 'global'
    ? groups
    : groups.filter((group) => group.hidden === false && group.name !== 'GLOBAL');
});

/** The groups, filtered to the proxies that match the search. */
export const shownGroupsProvider = derived((get): readonly Group[] => {
  const query = get(queryProvider('proxies')).toLowerCase();
  const groups = get(currentGroupsStateProvider);
  if (!query) return groups;
  return groups
    .map((group) => ({ ...group, all: group.all.filter(({ name }) => name.toLowerCase().includes(query)) }))
    .filter((group) => group.all.length > 0);
});

const currentGroupNameProvider = derived((get) => get(currentProfileProvider)?.currentGroupName ?? null);

/** The group whose tab is open: the current one of the profile, or else the first. */
export const shownGroupProvider = derived((get): Group | null => {
  const groups = get(shownGroupsProvider);
  const current = get(currentGroupNameProvider);
  return groups.find(({ name }) => name === current) ?? groups[0] ?? null;
});

const columnWidth = 250;
const extraColumns: Record<ProxiesLayout, number> = { loose: -1, standard: 0, tight: 1 };

/** The number of cards per row. */
export const proxiesColumnsProvider = derived((get) => {
  const fitting = Math.max(2, Math.ceil(get(contentWidthProvider) / columnWidth));
  return fitting + extraColumns[get(proxiesStyleSettingProvider).layout];
});

export const proxyCardTypeProvider = derived((get) => get(proxiesStyleSettingProvider).cardType);

/** Incrementing this re-sorts the proxies. */
export const sortNumProvider = holder(0);
export const SortNum = {
  add: atom(null, (_get, set) => set(sortNumProvider, (number) => number + 1)),
};
