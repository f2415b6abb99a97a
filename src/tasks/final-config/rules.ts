/** Rule list of the final configuration. */
import { anyList, ruleLines } from '../../../values/profile-fields.ts';
import { json } from '../../../values/record.ts';
import { readRule } from '../../../values/rule-line.ts';
import { ruleLine } from '../../models/rule-line.ts';
import type { Rule } from '../../models/rule.ts';
import { partOf, type YamlMap } from './parts.ts';

interface OwnRules {
  /** Replace the profile's rules, unless empty. */
  rules: readonly Rule[];
  /** Inserted before the profile's rules. */
  addedRules: readonly Rule[];
}

const items = anyList(json);

/** The core reads the profile's own lines, so they are left as they are. */
export function mergeRules(profile: YamlMap, { rules, addedRules }: OwnRules): unknown[] {
  if (rules.length > 0) return rules.map(ruleLine);
  const lines = partOf(profile, 'rules', items) ?? [];
  const aimsAtMatch = ({ ruleTarget }: Rule) => ruleTarget?.toUpperCase() === 'MATCH';
  const matchTarget = addedRules.some(aimsAtMatch) ? targetOfLastMatch(lines) : null;
  const added = addedRules.map((rule) =>
    ruleLine(matchTarget && aimsAtMatch(rule) ? { ...rule, ruleTarget: matchTarget } : rule),
  );
  return [...added, ...lines];
}

/** The profile's catch-all target. */
const targetOfLastMatch = (lines: readonly unknown[]) =>
  ruleLines
    .read(lines)
    .map(readRule)
    .findLast(({ type, target }) => type === 'MATCH' && target !== '')?.target;
