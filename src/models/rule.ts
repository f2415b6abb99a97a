/** A routing rule and its types. */
import { bool, choice, int64, record, text, type Of } from '../../values/record.ts';

export const RuleAction = choice('RuleAction', [
  'DOMAIN',
  'DOMAIN_SUFFIX',
  'DOMAIN_KEYWORD',
  'DOMAIN_REGEX',
  'GEOSITE',
  'IP_CIDR',
  'IP_CIDR6',
  'IP_SUFFIX',
  'IP_ASN',
  'GEOIP',
  'SRC_GEOIP',
  'SRC_IP_ASN',
  'SRC_IP_CIDR',
  'SRC_IP_SUFFIX',
  'DST_PORT',
  'SRC_PORT',
  'IN_PORT',
  'IN_TYPE',
  'IN_USER',
  'IN_NAME',
  'PROCESS_PATH',
  'PROCESS_PATH_REGEX',
  'PROCESS_NAME',
  'PROCESS_NAME_REGEX',
  'UID',
  'NETWORK',
  'DSCP',
  'RULE_SET',
  'AND',
  'OR',
  'NOT',
  'SUB_RULE',
  'MATCH',
]);
export type RuleAction = Of<typeof RuleAction>;

/** The type as the core writes it: DOMAIN-SUFFIX. */
export const ruleKeyword = (action: RuleAction): string => action.replaceAll('_', '-');

/** The built-in targets. */
export const RuleTarget = choice('RuleTarget', ['DIRECT', 'REJECT']);
export type RuleTarget = Of<typeof RuleTarget>;

export const Rule = record('Rule', {
  id: int64,
  ruleAction: RuleAction,
  content: text.or(null),
  ruleTarget: text.or(null),
  /** Used instead of `content`, for RULE_SET only. */
  ruleProvider: text.or(null),
  /** Used instead of `ruleTarget`, for SUB_RULE only. */
  subRule: text.or(null),
  noResolve: bool.or(false),
  src: bool.or(false),
  order: text.or(null),
});
export type Rule = Of<typeof Rule>;
