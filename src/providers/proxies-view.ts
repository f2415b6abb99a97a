/** Which groups the proxy screens show, and in how many columns. */
import { atom } from 'jotai';
import { derived, holder } from '../common/atoms.ts';
import type { Group } from '../models/proxies.ts';
import type { ProxiesLayout } from '../models/settings.ts';
import { currentProfileProvider, unfoldSetProvider } from './current-profile.ts';
import { groupsProvider } from './proxies.ts';
import { queryProvider } from './screen-state.ts';
import { patchBraskConfigProvider, proxiesStyleSettingProvider } from './settings.ts';
import { contentWidthProvider } from './view.ts';

const modeProvider = derived((get) => get(patchBraskConfigProvider).mode);

/** Without their selections, so that picking a proxy does not compute the lists again. */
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

/** The groups with only those proxies that the search asks for. */
const filteredGroupsProvider = derived((get): readonly Group[] => {
  const query = get(queryProvider('proxies')).toLowerCase();
  const groups = get(currentGroupsStateProvider);
  if (!query) return groups;
  return groups
    .map((group) => ({ ...group, all: group.all.filter(({ name }) => name.toLowerCase().includes(query)) }))
    .filter((group) => group.all.length > 0);
});

const columnWidth = 250;
const extraColumns: Record<ProxiesLayout, number> = { loose: -1, standard: 0, tight: 1 };

const columnsProvider = derived((get) => {
  const fitting = Math.max(2, Math.ceil(get(contentWidthProvider) / columnWidth));
  return fitting + extraColumns[get(proxiesStyleSettingProvider).layout];
});

const cardTypeProvider = derived((get) => get(proxiesStyleSettingProvider).cardType);

export const proxiesListStateProvider = derived((get) => ({
  groups: get(filteredGroupsProvider),
  currentUnfoldSet: get(unfoldSetProvider),
  proxyCardType: get(cardTypeProvider),
  columns: get(columnsProvider),
}));

const currentGroupNameProvider = derived((get) => get(currentProfileProvider)?.currentGroupName ?? null);

export const proxiesTabStateProvider = derived((get) => ({
  groups: get(filteredGroupsProvider),
  currentGroupName: get(currentGroupNameProvider),
  proxyCardType: get(cardTypeProvider),
  columns: get(columnsProvider),
}));

export const proxiesTabControllerStateProvider = derived((get) => ({
  groupNames: get(filteredGroupsProvider).map(({ name }) => name),
  currentGroupName: get(currentGroupNameProvider),
}));

/** Each new number asks for the proxies to be sorted again. */
export const sortNumProvider = holder(0);
export const SortNum = {
  add: atom(null, (_get, set) => set(sortNumProvider, (number) => number + 1)),
};
