/** A rule as a line of the core's configuration: TYPE,content,target and flags. */
import { ReadError } from '../../values/record.ts';
import { readRule } from '../../values/rule-line.ts';
import { snowflake } from '../common/ids.ts';
import { isKnownAction, Rule, RuleAction, ruleKeyword } from './rule.ts';

/**
 * The inverse of `ruleKeyword`: `IP-CIDR` leads to `IP_CIDR`.
 */
const actions = new Map<string, RuleAction>(RuleAction.names.map((action) => [ruleKeyword(action), action]));

/** Throws a `ReadError` for a line without a target. */
export function fromRuleText(line: string, id: bigint = snowflake.nextId()): Rule {
  if (line === '') return Rule({ id, ruleAction: 'DOMAIN', ruleTarget: 'DIRECT' });
  const { type, payload, target, noResolve, isSource } = readRule(line);
  // The message quotes at most 80 characters, since a line can be very long.
  if (!target) throw new ReadError(`The rule "${line.slice(0, 80)}" has no target`);
  // An unknown type is cut from the raw line, which keeps its spelling: `Odd_Type,a,b,Auto` gives
  // `Odd_Type`.
  const ruleAction = actions.get(type) ?? line.slice(0, line.indexOf(',')).trim();
  // For MATCH the target doubles as content, so `MATCH,old,DIRECT` loses `old`. An empty payload
  // becomes null, which lets `ruleLine` omit the part instead of writing two commas in a row.
  const content = ruleAction === 'MATCH' ? target : payload || null;
  return Rule({
    id,
    ruleAction,
    ...(ruleAction === 'RULE_SET' ? { ruleProvider: content } : { content }),
    ...(ruleAction === 'SUB_RULE' ? { subRule: target } : { ruleTarget: target }),
    src: isSource,
    noResolve,
  });
}

/**
 * Must pick the same fields as `fromRuleText` fills: `ruleProvider` for RULE_SET and `subRule` for
 * SUB_RULE.
 */
export function ruleLine(rule: Rule): string {
  const { ruleAction } = rule;
  const content = ruleAction === 'RULE_SET' ? rule.ruleProvider : rule.content;
  const target = ruleAction === 'SUB_RULE' ? rule.subRule : rule.ruleTarget;
  const parts = [ruleKeyword(ruleAction)];
  // The content of MATCH repeats its target and would otherwise be written twice.
  if (ruleAction !== 'MATCH' && content !== null) parts.push(content);
  parts.push(target ?? '');
  // Flags set on a known type without modifiers are left out silently.
  if (supportsRuleModifiers(ruleAction)) {
    if (rule.src) parts.push('src');
    if (rule.noResolve) parts.push('no-resolve');
  }
  return parts.join(',');
}

const withModifiers = new Set<string>([
  'GEOIP',
  'IP_ASN',
  'SRC_IP_ASN',
  'IP_CIDR',
  'IP_CIDR6',
  'IP_SUFFIX',
  'RULE_SET',
] satisfies RuleAction[]);

/** Whether rules of this type may end in "src" and "no-resolve". */
export const supportsRuleModifiers = (action: string): boolean =>
  withModifiers.has(action) || !isKnownAction(action);
