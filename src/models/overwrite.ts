/** How a profile's configuration is overwritten before the core gets it. */
import { choice, dateTime, int64, record, text, type Of } from '../../values/record.ts';
import { now } from '../../values/time.ts';
import { snowflake } from '../common/ids.ts';

/** By rules added to it, by a script, or by rules and groups in place of its own. */
export const OverwriteType = choice('OverwriteType', ['standard', 'script', 'custom']);
export type OverwriteType = Of<typeof OverwriteType>;

/** An override script. Its text lies in a file. */
export const Script = record('Script', { id: int64, label: text, lastUpdateTime: dateTime });
export type Script = Of<typeof Script>;

export const newScript = (label: string): Script =>
  Script({ id: snowflake.nextId(), label, lastUpdateTime: now() });

/** What a rule does in a profile: it is added, it is one of the custom rules, or a global rule is switched off. */
export const RuleScene = choice('RuleScene', ['added', 'disabled', 'custom']);
export type RuleScene = Of<typeof RuleScene>;

/** Puts a rule into a profile, or without a profile among the global rules. */
export const ProfileRuleLink = record('ProfileRuleLink', {
  profileId: int64.or(null),
  ruleId: int64,
  scene: RuleScene.or(null),
  order: text.or(null),
});
export type ProfileRuleLink = Of<typeof ProfileRuleLink>;
