/** The fields of one custom rule. */
import { useAtomValue, useSetAtom } from 'jotai';
import type { ReactNode } from 'react';
import { useAppLocalizations } from '../../../l10n/localizations.ts';
import { supportsRuleModifiers } from '../../../models/rule-line.ts';
import type { Rule } from '../../../models/rule.ts';
import { showMessage } from '../../../navigation/messages.ts';
import { ProfileCustomRules } from '../../../providers/database/rules.ts';
import { customOverwriteTargetIsValidProvider } from '../../../providers/overwrite.ts';
import { InfoSection } from '../../../widgets/list/Section.tsx';
import { useSheet } from '../../../widgets/page/sheets.tsx';
import { ChoiceRow, SwitchRow, TextRow } from '../EditorRows.tsx';
import { EditScaffold, useEditSheet, useShowPage, useSubmit } from '../EditSheet.tsx';
import { useProfileId } from '../ProfileIdProvider.tsx';
import { RuleSetPicker, RuleTargetPicker, RuleTypePicker, SubRulePicker } from './rule-pickers.tsx';

/**
 * The rule type decides which rows appear: MATCH has no content row, SUB_RULE has a sub-rule row
 * instead of a target, and the switches depend on `supportsRuleModifiers`. Picking another type
 * replaces only `ruleAction`, so the draft keeps values whose rows are now hidden, and they show
 * again if the type is changed back.
 */
export function RuleEditor() {
  const texts = useAppLocalizations();
  const profileId = useProfileId();
  const { close } = useSheet();
  const { item: rule, change } = useEditSheet<Rule>();
  const deleteRules = useSetAtom(ProfileCustomRules.deleteRules);
  // The id -1n belongs to the draft of a rule not stored yet, which has nothing to delete.
  const isNew = rule.id === -1n;
  const remove = async () => {
    if (!(await showMessage(texts.deleteTip(texts.rule)))) return;
    // Deletes by id, which the fields here do not edit, so the draft can be used. The sheet stays
    // open unless the result is 'written'.
    if ((await deleteRules(profileId, [rule.id])) === 'written') close();
  };
  return (
    <EditScaffold
      title={isNew ? texts.addRule : texts.editRule}
      onDelete={isNew ? undefined : () => void remove()}
    >
      <InfoSection title={texts.basicInfo}>
        <PickedRow
          label={texts.proxyType}
          value={rule.ruleAction}
          picker={<RuleTypePicker />}
          onPicked={(ruleAction) => change(() => ({ ruleAction: ruleAction as Rule['ruleAction'] }))}
        />
        {rule.ruleAction !== 'MATCH' && <ContentRow />}
        {rule.ruleAction === 'SUB_RULE' ? <SubRuleRow /> : <TargetRow />}
      </InfoSection>
      {supportsRuleModifiers(rule.ruleAction) && (
        <InfoSection title={texts.additionalParameters}>
          <SwitchRow
            label={texts.noResolveHostname}
            value={rule.noResolve}
            onChanged={(noResolve) => change(() => ({ noResolve }))}
          />
          <SwitchRow
            label={texts.matchSourceIp}
            value={rule.src}
            onChanged={(src) => change(() => ({ src }))}
          />
        </InfoSection>
      )}
    </EditScaffold>
  );
}

/**
 * The row for what the rule matches: a picker of rule sets for RULE_SET, which fills
 * `ruleProvider`, and a text input for the other types, which fills `content`. The two fields are
 * separate, so neither overwrites the other when the type changes.
 */
function ContentRow() {
  const texts = useAppLocalizations();
  // Called before the early return although a rule set does not need it: the component stays
  // mounted when the type changes, and its hooks must run in the same order on each render.
  const submit = useSubmit();
  const { item: rule, change } = useEditSheet<Rule>();
  if (rule.ruleAction === 'RULE_SET')
    return (
      <PickedRow
        label={texts.ruleSet}
        value={rule.ruleProvider ?? texts.selectRuleSet}
        picker={<RuleSetPicker />}
        onPicked={(ruleProvider) => change(() => ({ ruleProvider }))}
      />
    );
  return (
    <TextRow
      label={texts.content}
      hint={texts.inputRuleContent}
      value={rule.content ?? ''}
      onChanged={(content) => change(() => ({ content }))}
      onSubmitted={submit}
    />
  );
}

/**
 * Takes the place of `TargetRow` for SUB_RULE and writes `subRule`, leaving `ruleTarget` as it
 * was.
 */
function SubRuleRow() {
  const texts = useAppLocalizations();
  const { item: rule, change } = useEditSheet<Rule>();
  return (
    <PickedRow
      label={texts.subRule}
      value={rule.subRule ?? texts.selectSubRule}
      picker={<SubRulePicker />}
      onPicked={(subRule) => change(() => ({ subRule }))}
    />
  );
}

function TargetRow() {
  const texts = useAppLocalizations();
  const { item: rule, change } = useEditSheet<Rule>();
  const { ruleTarget } = rule;
  // Checked against the profile, so an existing target that has since been removed shows a problem
  // here. It is marked but not replaced, and the user can keep it or pick another.
  const isValid = useAtomValue(customOverwriteTargetIsValidProvider([useProfileId(), ruleTarget]));
  return (
    <PickedRow
      label={texts.splitStrategy}
      value={ruleTarget ?? texts.selectSplitStrategy}
      problem={isValid ? undefined : texts.invalidPolicy(ruleTarget ?? '')}
      picker={<RuleTargetPicker />}
      onPicked={(target) => change(() => ({ ruleTarget: target }))}
    />
  );
}

/**
 * `label`, `value` and `problem` go to the `ChoiceRow` unchanged; the other two drive the page
 * that opens on a press.
 */
interface PickedRowProps {
  label: string;
  value: string;
  problem?: string | undefined;
  picker: ReactNode;
  onPicked: (name: string) => void;
}

/**
 * Shows the picker as a nested page and hands its result to `onPicked`. The picker must close with
 * a string that fits the field: the type row casts it to a rule type without checking.
 */
function PickedRow({ picker, onPicked, ...row }: PickedRowProps) {
  const showPage = useShowPage();
  const pick = async () => {
    const name = await showPage<string>(picker, 70);
    // Undefined means that the picker was left without a choice, so the draft stays unchanged.
    if (name !== undefined) onPicked(name);
  };
  return <ChoiceRow {...row} onPressed={() => void pick()} />;
}
