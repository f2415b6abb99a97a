/** A routing rule and its types. */
import { bool, choice, int64, kind, record, text, type Of } from '../../values/record.ts';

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

/** The keywords of the core, such as DOMAIN-SUFFIX. */
const keywords = new Map<string, string>(
  RuleAction.names.map((action) => [action, action.replaceAll('_', '-')]),
);

export const isKnownAction = (action: string): boolean => keywords.has(action);

/** The type as the core writes it. */
export const ruleKeyword = (action: string): string => keywords.get(action) ?? action;

/**
 * A `RuleAction`, or the keyword of a type that the app does not know. A later version that knows it reads the keyword as
 * the `RuleAction`.
 */
export const AnyRuleAction = kind<RuleAction | (string & {})>({
  ...text,
  read(json) {
    const action = text.read(json);
    return RuleAction.names.find((known) => ruleKeyword(known) === action.toUpperCase()) ?? action;
  },
  text: (action) => `RuleAction.${action}`,
});

/** The built-in targets. */
export const RuleTarget = choice('RuleTarget', ['DIRECT', 'REJECT']);
export type RuleTarget = Of<typeof RuleTarget>;

export const Rule = record('Rule', {
  id: int64,
  ruleAction: AnyRuleAction,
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
