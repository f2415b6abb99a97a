/** How a profile's configuration is overwritten before the core gets it. */
import { choice, dateTime, int64, record, text, type Of } from '../../values/record.ts';
import { now } from '../../values/time.ts';
import { snowflake } from '../common/ids.ts';

/** `standard` adds rules, `script` runs a script, `custom` replaces the profile's rules and groups. */
export const OverwriteType = choice('OverwriteType', ['standard', 'script', 'custom']);
export type OverwriteType = Of<typeof OverwriteType>;

/** An override script. Its source is stored in a file. */
export const Script = record('Script', { id: int64, label: text, lastUpdateTime: dateTime });
export type Script = Of<typeof Script>;

export const newScript = (label: string): Script =>
  Script({ id: snowflake.nextId(), label, lastUpdateTime: now() });

/** A rule's role in a profile: an added rule, a disabled global rule, or a custom rule. */
export const RuleScene = choice('RuleScene', ['added', 'disabled', 'custom']);
export type RuleScene = Of<typeof RuleScene>;

/** Links a rule to a profile, or to the global list if `profileId` is null. */
export const ProfileRuleLink = record('ProfileRuleLink', {
  profileId: int64.or(null),
  ruleId: int64,
  scene: RuleScene.or(null),
  order: text.or(null),
});
export type ProfileRuleLink = Of<typeof ProfileRuleLink>;
