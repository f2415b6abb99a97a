/** Proxies, groups, providers and delays as the running core reports them. */
import { anyText } from '../../values/profile-fields.ts';
import {
  bool, choice, dateTime, int, json, kebab, list, map, record, text, type Of,
} from '../../values/record.ts'; // prettier-ignore
import { subscriptionFromCore, SubscriptionInfo } from './profile.ts';

/** Serialized as the configuration keyword. The core's proxy list uses the names (such as URLTest) instead. */
export const GroupType = choice('GroupType', {
  Selector: 'select',
  URLTest: 'url-test',
  Fallback: 'fallback',
  LoadBalance: 'load-balance',
  Relay: 'relay',
});
export type GroupType = Of<typeof GroupType>;

const groupTypes = new Map(
  GroupType.names.flatMap((type) => [
    [type.toLowerCase(), type] as const,
    [GroupType.wire[type], type] as const,
  ]),
);

/** Parses a keyword or a name, ignoring case. */
export const parseGroupType = (source: unknown): GroupType =>
  groupTypes.get(text.read(source).toLowerCase()) ?? GroupType.read(source);

/** A proxy or, with its current member in `now`, a group. */
export const Proxy = record('Proxy', { name: anyText, type: anyText, now: text.or(null).lenient(null) });
export type Proxy = Of<typeof Proxy>;

export const Group = record('Group', {
  type: GroupType.reading(parseGroupType),
  all: list(Proxy).or([]),
  now: text.or(null),
  hidden: bool.or(null),
  testUrl: text.or(null),
  icon: text.or(''),
  name: text,
});
export type Group = Of<typeof Group>;

/** All proxies and groups by name, and their names in the core's order. */
export const ProxiesData = record('ProxiesData', { proxies: map(json), all: list(text) });
export type ProxiesData = Of<typeof ProxiesData>;

/** A provider of proxies or rules. */
export const ExternalProvider = record(
  'ExternalProvider',
  {
    name: text,
    type: text,
    path: text.or(null),
    count: int,
    subscriptionInfo: SubscriptionInfo.or(null).reading(subscriptionFromCore),
    vehicleType: text,
    updateAt: dateTime,
  },
  kebab,
);
export type ExternalProvider = Of<typeof ExternalProvider>;

/** The key that tracks an update of this provider in progress. */
export const updatingProviderKey = (name: string): string => `provider_${name}`;

/** In milliseconds. Null: not tested; 0: a test is running; -1: it timed out. */
export const Delay = record('Delay', { name: text, url: text, value: int.or(null) });
export type Delay = Of<typeof Delay>;

/** The proxy that nested group selections resolve to, with the test URL of the innermost group. */
export const SelectedProxyState = record('SelectedProxyState', {
  proxyName: text,
  group: bool.or(false),
  testUrl: text.or(null),
});
export type SelectedProxyState = Of<typeof SelectedProxyState>;
