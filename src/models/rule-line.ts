/** A rule as a line of the core's configuration: TYPE,content,target and flags. */
import { ReadError } from '../../values/record.ts';
import { snowflake } from '../common/ids.ts';
import { Rule, RuleAction, ruleKeyword } from './rule.ts';

const actions = new Map(RuleAction.names.map((action) => [ruleKeyword(action), action]));

/** Throws a `ReadError` for a line without a target. An unknown type is parsed as DOMAIN. */
export function fromRuleText(line: string, id: bigint = snowflake.nextId()): Rule {
  if (line === '') return Rule({ id, ruleAction: 'DOMAIN', ruleTarget: 'DIRECT' });
  const { parts, flags } = splitLine(line);
  const ruleAction = actions.get(parts.shift()?.trim() ?? '') ?? 'DOMAIN';
  const target = parts.pop()?.trim();
  if (target === undefined) throw new ReadError(`The rule "${line.slice(0, 80)}" has no target`);
  // Logical rules and regular expressions have commas of their own.
  const content = ruleAction === 'MATCH' ? target : parts.join(',').trim() || target;
  return Rule({
    id,
    ruleAction,
    ...(ruleAction === 'RULE_SET' ? { ruleProvider: content } : { content }),
    ...(ruleAction === 'SUB_RULE' ? { subRule: target } : { ruleTarget: target }),
    src: flags.has('src'),
    noResolve: flags.has('no-resolve'),
  });
}

/** Only parts after the target are flags: the content can also be "src" or "no-resolve". */
function splitLine(line: string): { parts: string[]; flags: Set<string> } {
  const parts = line.replace(/^,+/, '').split(',');
  while (parts.at(-1)?.trim() === '') parts.pop();
  const flags = new Set<string>();
  while (parts.length > 2 && /^\s*(src|no-resolve)\s*$/.test(parts.at(-1) ?? ''))
    flags.add(parts.pop()?.trim() ?? '');
  return { parts, flags };
}

export function ruleLine(rule: Rule): string {
  const { ruleAction } = rule;
  const target = ruleAction === 'SUB_RULE' ? rule.subRule : rule.ruleTarget;
  const parts = [ruleKeyword(ruleAction)];
  if (ruleAction !== 'MATCH')
    parts.push((ruleAction === 'RULE_SET' ? rule.ruleProvider : rule.content) ?? '');
  parts.push(target ?? '');
  if (supportsRuleModifiers(ruleAction)) {
    if (rule.src) parts.push('src');
    if (rule.noResolve) parts.push('no-resolve');
  }
  return parts.join(',');
}

const withModifiers = new Set<RuleAction>([
  'GEOIP',
  'IP_ASN',
  'SRC_IP_ASN',
  'IP_CIDR',
  'IP_CIDR6',
  'IP_SUFFIX',
  'RULE_SET',
]);

/** Whether rules of this type may end in "src" and "no-resolve". */
export const supportsRuleModifiers = (action: RuleAction): boolean => withModifiers.has(action);
