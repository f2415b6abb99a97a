/** Groups, delays and providers as the core reports them, and values derived for each proxy. */
import { atom } from 'jotai';
import { atomFamily, atomTree } from 'jotai-family';
import { derived, holder } from '../common/atoms.ts';
import { firstNonBlank } from '../common/collections.ts';
import { computeRealSelectedProxyState, currentSelectedName } from '../models/picked-proxy.ts';
import { GroupType, type Delay, type ExternalProvider, type Group } from '../models/proxies.ts';
import { selectedMapProvider } from './current-profile.ts';
import { appSettingProvider } from './settings.ts';

export const groupsProvider = holder<readonly Group[]>([]);

export const providersProvider = holder<readonly ExternalProvider[]>([]);
export const Providers = {
  /** Replaces the provider of the same name; an unknown provider is ignored. */
  setProvider: atom(null, (get, set, provider: ExternalProvider | null) => {
    const all = get(providersProvider);
    const index = all.findIndex(({ name }) => name === provider?.name);
    if (provider && index >= 0) set(providersProvider, all.with(index, provider));
  }),
};

/** Keyed by test URL, then proxy name. Absent: never tested; 0: a test is running; -1: it failed. */
export type DelayMap = ReadonlyMap<string, ReadonlyMap<string, number | null>>;
export const delayDataSourceProvider = holder<DelayMap>(new Map());
export const DelayDataSource = {
  /** Takes a batch of results, since each call notifies every card. */
  setDelay: atom(null, (get, set, ...delays: Delay[]) => {
    const before = get(delayDataSourceProvider);
    if (delays.every(({ url, name, value }) => before.get(url)?.get(name) === value)) return;
    const all = new Map(before);
    for (const url of new Set(delays.map((delay) => delay.url))) {
      const ofUrl = new Map(before.get(url));
      for (const delay of delays) if (delay.url === url) ofUrl.set(delay.name, delay.value);
      all.set(url, ofUrl);
    }
    set(delayDataSourceProvider, all);
  }),
};

const groupsByNameProvider = atom((get) => new Map(get(groupsProvider).map((group) => [group.name, group])));
const groupProvider = atomFamily((name: string) =>
  derived((get) => get(groupsByNameProvider).get(name) ?? null),
);

/** The stored selection of a group. */
export const proxyNameProvider = atomFamily((group: string) =>
  derived((get) => get(selectedMapProvider).get(group) ?? null),
);

/** The member that a group shows as selected. */
export const selectedProxyNameProvider = atomFamily((name: string) =>
  derived((get) => {
    const group = get(groupProvider(name));
    return group && currentSelectedName(group, get(proxyNameProvider(name)) ?? '');
  }),
);

/** The proxy that a name resolves to through nested groups. */
export const realSelectedProxyStateProvider = atomFamily((name: string) =>
  derived((get) => computeRealSelectedProxyState(name, get(groupsByNameProvider), get(selectedMapProvider))),
);

const defaultTestUrlProvider = derived((get) => get(appSettingProvider).testUrl);
export const realTestUrlProvider = atomFamily((url: string | null) =>
  derived((get) => firstNonBlank(url, get(defaultTestUrlProvider))),
);

export const delayProvider = atomTree(([proxy, testUrl]: readonly [name: string, testUrl: string | null]) =>
  derived((get): number | null => {
    const { proxyName, testUrl: ownUrl } = get(realSelectedProxyStateProvider(proxy));
    const url = firstNonBlank(ownUrl, get(realTestUrlProvider(testUrl)));
    return get(delayDataSourceProvider).get(url)?.get(proxyName) ?? null;
  }),
);

const isGroupType = (type: string) => (GroupType.names as readonly string[]).includes(type);

/** A card's subtitle: the type and, for a group, the proxy it resolves to. */
export const proxyDescProvider = atomTree(([name, type]: readonly [name: string, type: string]) =>
  derived((get) => {
    if (!isGroupType(type) || !get(groupProvider(name))) return type;
    return `${type}(${get(realSelectedProxyStateProvider(name)).proxyName || '*'})`;
  }),
);
