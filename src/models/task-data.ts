/** Inputs and outputs of background tasks. */
import { bool, int, int64, list, map, opaque, record, text, type Of } from '../../values/record.ts';
import { PatchBraskConfig } from './core-settings.ts';
import { ProfileRuleLink, Script } from './overwrite.ts';
import { ProxyGroup } from './proxy-group.ts';
import { Profile } from './profile.ts';
import { ProxiesData } from './proxies.ts';
import { Rule } from './rule.ts';
import { ProxiesSortType } from './settings.ts';

/** A raw JSON object. */
const jsonObject = opaque<Readonly<Record<string, unknown>>>();

/** The inputs for building the final configuration. */
export const MakeRealProfileState = record('MakeRealProfileState', {
  profilesPath: text,
  profileId: int64,
  /** The profile's configuration as parsed by the core, after its script has run. */
  rawConfig: jsonObject,
  realPatchConfig: PatchBraskConfig,
  overrideDns: bool,
  appendSystemDns: bool,
  /** These groups and rules replace the profile's own, unless empty. */
  proxyGroups: list(ProxyGroup),
  rules: list(Rule),
  /** Inserted before the profile's own rules. */
  addedRules: list(Rule),
  defaultUA: text,
});
export type MakeRealProfileState = Of<typeof MakeRealProfileState>;

/** The inputs for computing the groups on the proxies page. */
export const ComputeGroupsState = record('ComputeGroupsState', {
  proxiesData: ProxiesData,
  sortType: ProxiesSortType,
  /** Keyed by test URL, then proxy name. */
  delayMap: map(map(int.or(null))),
  /** The selected proxy of each group. */
  selectedMap: map(text),
  defaultTestUrl: text,
});
export type ComputeGroupsState = Of<typeof ComputeGroupsState>;

/** The data of a backup or of an older app version. */
export const MigrationData = record('MigrationData', {
  /** The raw settings document. */
  configMap: jsonObject.or(null),
  rules: list(Rule).or([]),
  scripts: list(Script).or([]),
  profiles: list(Profile).or([]),
  links: list(ProfileRuleLink).or([]),
  proxyGroups: list(ProxyGroup).or([]),
});
export type MigrationData = Of<typeof MigrationData>;
