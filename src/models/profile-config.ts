/** The parts of a profile's configuration that the app reads. */
import { anyList, anyMap, ruleLines } from '../../values/profile-fields.ts';
import { json, kebab, list, map, record, set, text, type Of } from '../../values/record.ts';
import { Proxy } from './proxies.ts';
import { ProxyGroup } from './proxy-group.ts';
import { fromRuleText } from './rule-line.ts';
import { Rule } from './rule.ts';

/** An entry may have the keys of a stored group, for example in a profile that was copied from the preview. */
const group = ProxyGroup.reading((entry) =>
  ProxyGroup.read({ ...(entry as object), profileId: null, id: null, order: null }),
);
const keys = list(text).reading((source) => [...anyMap(json).read(source).keys()]);
const rules = list(Rule).reading((source) => ruleLines.read(source).map((line) => fromRuleText(line)));

/** For reading the core's configuration only: its serialized form is not a valid configuration. */
export const BraskConfig = record(
  'BraskConfig',
  {
    proxyGroups: anyList(group).or([]),
    rules: rules.or([]),
    proxies: anyList(Proxy).or([]),
    proxyProviders: keys.or([]),
    ruleProviders: keys.or([]),
    subRules: keys.or([]),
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
