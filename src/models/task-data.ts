/** What background tasks are given and give back. */
import { bool, int, int64, list, map, opaque, record, text, type Of } from '../../values/record.ts';
import { PatchBraskConfig } from './core-settings.ts';
import { ProfileRuleLink, Script } from './overwrite.ts';
import { ProxyGroup } from './profile-config.ts';
import { Profile } from './profile.ts';
import { ProxiesData } from './proxies.ts';
import { Rule } from './rule.ts';
import { ProxiesSortType } from './settings.ts';

/** A JSON object as it was read. */
const jsonObject = opaque<Readonly<Record<string, unknown>>>();

/** All that the final configuration is made of. */
export const MakeRealProfileState = record('MakeRealProfileState', {
  profilesPath: text,
  profileId: int64,
  /** The profile's configuration as the core read it, after its script. */
  rawConfig: jsonObject,
  realPatchConfig: PatchBraskConfig,
  overrideDns: bool,
  appendSystemDns: bool,
  /** Take the place of the profile's own, if there are any. */
  proxyGroups: list(ProxyGroup),
  rules: list(Rule),
  /** Stand before the profile's own rules. */
  addedRules: list(Rule),
  defaultUA: text,
});
export type MakeRealProfileState = Of<typeof MakeRealProfileState>;

/** What the groups of the proxies page are made of. */
export const ComputeGroupsState = record('ComputeGroupsState', {
  proxiesData: ProxiesData,
  sortType: ProxiesSortType,
  /** By test address and proxy. */
  delayMap: map(map(int.or(null))),
  /** The picked proxy of each group. */
  selectedMap: map(text),
  defaultTestUrl: text,
});
export type ComputeGroupsState = Of<typeof ComputeGroupsState>;

/** The content of an older app's data or of a backup. */
export const MigrationData = record('MigrationData', {
  /** The settings document as it was found. */
  configMap: jsonObject.or(null),
  rules: list(Rule).or([]),
  scripts: list(Script).or([]),
  profiles: list(Profile).or([]),
  links: list(ProfileRuleLink).or([]),
  proxyGroups: list(ProxyGroup).or([]),
});
export type MigrationData = Of<typeof MigrationData>;
