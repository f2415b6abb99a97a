/** Rule list of the final configuration. */
import { fromRuleText, ruleLine } from '../../models/rule-line.ts';
import type { Rule } from '../../models/rule.ts';
import { textsIn, type YamlMap } from './parts.ts';

interface OwnRules {
  /** Replace the profile's rules, unless empty. */
  rules: readonly Rule[];
  /** Inserted before the profile's rules. */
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

/** The profile's catch-all target. */
function targetOfLastMatch(lines: readonly string[]): string | null {
  const line = lines.findLast((each) => /^\s*MATCH\s*,.*[^\s,]/.test(each));
  // The rule is discarded, so it needs no real ID.
  return line === undefined ? null : fromRuleText(line, 0n).ruleTarget;
}
