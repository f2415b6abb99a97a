/** Rule list of the final configuration. */
import { fromRuleText, ruleLine } from '../../models/rule-line.ts';
import type { Rule } from '../../models/rule.ts';
import { textsIn, type YamlMap } from './parts.ts';

interface OwnRules {
  /** Take the place of the profile's rules, if there are any. */
  rules: readonly Rule[];
  /** Stand before them. */
  addedRules: readonly Rule[];
}

export function mergeRules(profile: YamlMap, { rules, addedRules }: OwnRules): string[] {
  if (rules.length > 0) return rules.map(ruleLine);
  const lines = textsIn(profile, 'rules');
  const aimsAtMatch = ({ ruleTarget }: Rule) => ruleTarget?.toUpperCase() === 'MATCH';
  const matchTarget = addedRules.some(aimsAtMatch) ? targetOfLastMatch(lines) : null;
  const added = addedRules.map((rule) =>
    ruleLine(matchTarget && aimsAtMatch(rule) ? { ...rule, ruleTarget: matchTarget } : rule),
  );
  return [...added, ...lines];
}

/** Where the profile sends whatever no other rule names. */
function targetOfLastMatch(lines: readonly string[]): string | null {
  const line = lines.findLast((each) => /^\s*MATCH\s*,.*[^\s,]/.test(each));
  // The rule is thrown away, so it needs no identifier of its own.
  return line === undefined ? null : fromRuleText(line, 0n).ruleTarget;
}
