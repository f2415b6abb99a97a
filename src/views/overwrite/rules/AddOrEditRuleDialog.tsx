/** Dialog that creates or edits a simple rule and closes with it. */
import { useState } from 'react';
import { snowflake } from '../../../common/ids.ts';
import { useAppLocalizations } from '../../../l10n/localizations.ts';
import { supportsRuleModifiers } from '../../../models/rule-line.ts';
import { Rule, RuleAction, ruleKeyword, RuleTarget } from '../../../models/rule.ts';
import { CommonCard } from '../../../widgets/card/CommonCard.tsx';
import { Button } from '../../../widgets/control/Button.tsx';
import { TextField } from '../../../widgets/control/TextField.tsx';
import { CommonDialog } from '../../../widgets/dialog/CommonDialog.tsx';
import { useDialogs } from '../../../widgets/dialog/dialogs.tsx';
import { useClose } from '../../../widgets/dialog/InputDialog.tsx';
import css from './AddOrEditRuleDialog.module.css';

/** The rule types that need only a content and a target. */
const actions = RuleAction.names.filter((action) => !['MATCH', 'RULE_SET', 'SUB_RULE'].includes(action));
/**
 * MATCH is offered as a target here, although `actions` leaves it out as a rule type.
 */
const targets: readonly string[] = [...RuleTarget.names, 'MATCH'];

/**
 * A function rather than a constant, so that each new rule gets its own id.
 */
const newRule = () => Rule({ id: snowflake.nextId(), ruleAction: 'DOMAIN', ruleTarget: 'DIRECT' });

/**
 * Edits a copy in local state. The given rule is not modified, because each change builds a new
 * object, and the caller receives the result only through `close`. An edited rule keeps its id, so
 * it can be matched with the one it replaces.
 */
export function AddOrEditRuleDialog({ rule: given }: { rule?: Rule | undefined }) {
  const texts = useAppLocalizations();
  const { choose } = useDialogs();
  const close = useClose();
  // The initializer runs only on the first render, so a new rule keeps one id while the dialog is
  // open. A different `rule` prop passed later would have no effect.
  const [rule, setRule] = useState(() => given ?? newRule());
  // Set by the first failed submit and not reset. Until then no error is shown; afterwards the
  // errors follow the fields as they are filled or cleared.
  const [isChecked, setChecked] = useState(false);
  const { ruleAction, content, ruleTarget } = rule;
  // Merges into the latest state through an updater, so two changes made before the next render
  // are both kept.
  const change = (fields: Partial<Rule>) => setRule((now) => ({ ...now, ...fields }));

  const chooseAction = async () => {
    const options = { title: texts.ruleName, options: actions, value: ruleAction, textOf: ruleKeyword };
    const choice = await choose(options);
    // Replaces only the type. Content, target and flags keep their values, even if the flag cards
    // are hidden for the new type.
    if (choice) change({ ruleAction: choice.value });
  };
  // Needs both a content and a target. With the target DIRECT and no content, the dialog stays
  // open and only the content field shows an error.
  const submit = () => (content && ruleTarget ? close(rule) : setChecked(true));

  return (
    <CommonDialog
      title={given ? texts.editRule : texts.addRule}
      actions={<Button onPressed={submit}>{texts.confirm}</Button>}
    >
      <div className={css.fields}>
        <Button type="tonal" onPressed={() => void chooseAction()}>
          {ruleKeyword(ruleAction)}
        </Button>
        <TextField
          label={texts.content}
          value={content ?? ''}
          error={isChecked && !content ? texts.emptyTip(texts.content) : undefined}
          isAutofocused
          onChanged={(text) => change({ content: text })}
          onSubmitted={submit}
        />
        <TargetField
          value={ruleTarget ?? ''}
          error={isChecked && !ruleTarget ? texts.emptyTip(texts.ruleTarget) : undefined}
          onChanged={(target) => change({ ruleTarget: target })}
        />
        {supportsRuleModifiers(ruleAction) && (
          <div className={css.flags}>
            <Flag label={texts.sourceIp} value={rule.src} onChanged={(src) => change({ src })} />
            <Flag
              label={texts.noResolve}
              value={rule.noResolve}
              onChanged={(noResolve) => change({ noResolve })}
            />
          </div>
        )}
      </div>
    </CommonDialog>
  );
}

interface TargetFieldProps {
  value: string;
  error: string | undefined;
  onChanged: (target: string) => void;
}

/** An edited rule may have a target that is not offered, so the current value is always an option. */
function TargetField({ value, error, onChanged }: TargetFieldProps) {
  const { ruleTarget } = useAppLocalizations();
  // The set drops the current value if it is already offered, which also keeps the keys unique:
  // DIRECT adds nothing, while a target such as "South" becomes one more option at the end. An
  // option without a `value` attribute reports its text, so the text is what `onChanged` receives.
  return (
    <label className={css.target}>
      <span className={css.label}>{ruleTarget}</span>
      <select value={value} onChange={(event) => onChanged(event.currentTarget.value)}>
        {[...new Set([...targets, value])].map((target) => (
          <option key={target}>{target}</option>
        ))}
      </select>
      {error && <span role="alert">{error}</span>}
    </label>
  );
}

interface FlagProps {
  label: string;
  value: boolean;
  onChanged: (value: boolean) => void;
}

/**
 * Holds no state: a press reports the opposite of `value`, and the card changes only when the
 * parent passes the new value back.
 */
function Flag({ label, value, onChanged }: FlagProps) {
  return (
    <CommonCard radius={8} padding={8} isSelected={value} onPressed={() => onChanged(!value)}>
      {label}
    </CommonCard>
  );
}
