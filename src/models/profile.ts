/** A profile, and the usage that its provider reports. */
import {
  bool,
  dateTime,
  duration,
  int,
  int64,
  map,
  record,
  set,
  text,
  type Of,
} from '../../values/record.ts';
import { snowflake } from '../common/ids.ts';
import { OverwriteType } from './overwrite.ts';

/** Bytes of the current period, and the expiry in seconds since 1970; 0 when there is none. */
export const SubscriptionInfo = record('SubscriptionInfo', {
  upload: int64.or(0n),
  download: int64.or(0n),
  total: int64.or(0n),
  expire: int64.or(0n),
});
export type SubscriptionInfo = Of<typeof SubscriptionInfo>;

/** Reads the header "subscription-userinfo", such as "upload=1; download=2; total=3; expire=4". */
export function subscriptionFromHeader(value: string | null): SubscriptionInfo {
  const parts = new Map<string, bigint>();
  for (const part of value?.split(';') ?? []) {
    const [key = '', digits = ''] = part.trim().split('=');
    parts.set(key, parseInt64(digits));
  }
  const part = (key: string) => parts.get(key) ?? 0n;
  return SubscriptionInfo({
    upload: part('upload'),
    download: part('download'),
    total: part('total'),
    expire: part('expire'),
  });
}

/** Parses a decimal or hexadecimal 64-bit integer; returns 0 for anything else. */
function parseInt64(source: string): bigint {
  const match = /^([+-]?)(0x[\da-f]+|\d+)$/i.exec(source.trim());
  if (!match?.[2]) return 0n;
  const size = BigInt(match[2]);
  const value = match[1] === '-' ? -size : size;
  const signed = BigInt.asIntN(64, value);
  if (/^0x/i.test(match[2])) return size < 2n ** 64n ? signed : 0n;
  return value === signed ? value : 0n;
}

/** Reads a proxy provider's usage as the core reports it: the same fields with capitalized keys. */
export function subscriptionFromCore(json: unknown): SubscriptionInfo | null {
  return json === null ? null : { ...CoreSubscription.read(json), $kind: 'SubscriptionInfo' };
}

const CoreSubscription = record('CoreSubscription', {
  upload: int64.or(0n).as('Upload'),
  download: int64.or(0n).as('Download'),
  total: int64.or(0n).as('Total'),
  expire: int64.or(0n).as('Expire'),
});

export const Profile = record('Profile', {
  id: int64,
  label: text.or(''),
  currentGroupName: text.or(null),
  /** Empty for a profile that came from a file. */
  url: text.or(''),
  lastUpdateDate: dateTime.or(null),
  /** In microseconds. */
  autoUpdateDuration: duration,
  subscriptionInfo: SubscriptionInfo.or(null),
  autoUpdate: bool.or(true),
  /** The selected proxy of each group. */
  selectedMap: map(text).or(new Map()),
  unfoldSet: set(text).or(new Set<string>()),
  overwriteType: OverwriteType.or('standard'),
  scriptId: int64.or(null),
  order: int.or(null),
});
export type Profile = Of<typeof Profile>;

const day = 86_400e6;

export const newProfile = ({ label = '', url = '' }: { label?: string; url?: string } = {}): Profile =>
  Profile({ id: snowflake.nextId(), label, url, autoUpdateDuration: day });

export const displayLabel = ({ label, id }: Profile): string => label.trim() || String(id);

/** The key that tracks an update of this profile in progress. */
export const updatingKey = (profile: Profile): string => `profile_${profile.id}`;

/**
 * A renamed group keeps its selected proxy, and groups that have selected it still do. The selection of the old name stays,
 * because the profile itself may have a group of that name.
 */
export function withGroupRenamed(profile: Profile, oldName: string, name: string): Profile {
  const renamed = (group: string) => (group === oldName ? name : group);
  const picks = [...profile.selectedMap]
    .filter(([group]) => group !== name)
    .map(([group, proxy]) => [group, renamed(proxy)] as const);
  return {
    ...profile,
    currentGroupName: profile.currentGroupName && renamed(profile.currentGroupName),
    selectedMap: new Map([...picks, ...picks.map(([group, proxy]) => [renamed(group), proxy] as const)]),
    unfoldSet: new Set([...profile.unfoldSet].map(renamed)),
  };
}
