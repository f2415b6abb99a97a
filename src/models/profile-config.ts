/** The parts of a profile's configuration that the app reads, and the proxy groups that users add to it. */
import { bool, int, int64, json, kebab, list, map, record, set, text, type Of } from '../../values/record.ts';
import { snowflake } from '../common/ids.ts';
import { GroupType, Proxy } from './proxies.ts';
import { fromRuleText } from './rule-line.ts';
import { Rule } from './rule.ts';

/** Such as "200/302" or "200-299". A single code is usually unquoted, so it arrives as a number. */
const statusCodes = text.reading((source) =>
  typeof source === 'number' ? String(source) : text.read(source),
);

/** All fields except `profileId`, `id` and `order` are defined by the core. */
export const ProxyGroup = record(
  'ProxyGroup',
  {
    profileId: int64.or(null).as('profileId'),
    id: int64.orNew(() => snowflake.nextId()),
    name: text,
    type: GroupType,
    proxies: list(text).or(null),
    /** Names of proxy providers. */
    use: list(text).or(null),
    interval: int.or(null),
    lazy: bool.or(null),
    disableUDP: bool.or(null).as('disable-udp'),
    url: text.or(null),
    timeout: int.or(null),
    maxFailedTimes: int.or(null),
    filter: text.or(null),
    excludeFilter: text.or(null),
    excludeType: text.or(null),
    expectedStatus: statusCodes.or(null),
    includeAll: bool.or(null),
    includeAllProxies: bool.or(null),
    includeAllProviders: bool.or(null),
    hidden: bool.or(null),
    icon: text.or(null),
    order: text.or(null),
  },
  kebab,
);
export type ProxyGroup = Of<typeof ProxyGroup>;

const names = list(text).reading((source) => [...map(json).read(source).keys()]);
const ruleLines = list(Rule).reading((source) =>
  list(text)
    .read(source)
    .map((line) => fromRuleText(line)),
);

/** For reading the core's configuration only: its serialized form is not a valid configuration. */
export const BraskConfig = record(
  'BraskConfig',
  {
    proxyGroups: list(ProxyGroup).or([]),
    rules: ruleLines.or([]),
    proxies: list(Proxy).or([]),
    proxyProviders: names.or([]),
    ruleProviders: names.or([]),
    subRules: names.or([]),
    /** The type of each proxy and group. */
    proxyTypeMap: map(text).or(new Map()).as('proxyTypeMap'),
  },
  kebab,
);
export type BraskConfig = Of<typeof BraskConfig>;

/** The options offered by the editors of a profile's custom groups and rules. */
export const CustomOverwriteDate = record('CustomOverwriteDate', {
  proxies: list(Proxy),
  proxyGroups: list(ProxyGroup),
  proxyProviders: set(text),
  ruleTargets: set(text),
  subRules: set(text),
});
export type CustomOverwriteDate = Of<typeof CustomOverwriteDate>;
