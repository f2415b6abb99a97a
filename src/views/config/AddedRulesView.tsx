/** The rules added to every profile. */
import { useAtomValue, useSetAtom } from 'jotai';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import type { Rule } from '../../models/rule.ts';
import { GlobalRules, globalRulesProvider } from '../../providers/database/rules.ts';
import { useDialogs } from '../../widgets/dialog/dialogs.tsx';
import { ListView } from '../../widgets/list/Section.tsx';
import { useSelection } from '../../widgets/list/selection.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { NullStatus } from '../../widgets/status/NullStatus.tsx';
import { AddOrEditRuleDialog } from '../overwrite/rules/AddOrEditRuleDialog.tsx';
import { RuleList, RuleListActions } from '../overwrite/rules/RuleList.tsx';
import { useApplyWhenClosed } from '../use-apply-when-closed.ts';
import css from './AddedRulesView.module.css';

/**
 * Changes go through the setters of `GlobalRules`, and the list shown is what
 * `globalRulesProvider` then returns. The component keeps no copy of the rules.
 */
export function AddedRulesView() {
  const texts = useAppLocalizations();
  const { show } = useDialogs();
  // May have no value yet. The page then shows an empty `RuleList`, because the empty state
  // requires an actual list of length 0. This avoids claiming that there are no rules before they
  // are known.
  const rules = useAtomValue(globalRulesProvider);
  const putRule = useSetAtom(GlobalRules.putRule);
  const deleteRules = useSetAtom(GlobalRules.deleteRules);
  const reorder = useSetAtom(GlobalRules.reorder);
  // Gets the ids in list order, or an empty list while there are no rules to read. The same
  // selection object goes to the action buttons and to the list, which keeps the two in step.
  const selection = useSelection(rules?.map(({ id }) => id) ?? []);
  useApplyWhenClosed();
  // Serves both adding and editing: without a rule the dialog starts a new one. The result goes to
  // `putRule` in either case, and a dialog closed without a result changes nothing.
  const edit = async (rule?: Rule) => {
    const edited = await show<Rule>(<AddOrEditRuleDialog rule={rule} />);
    if (edited) void putRule(edited);
  };
  return (
    <CommonScaffold
      title={texts.addedRules}
      actions={
        <RuleListActions
          selection={selection}
          onAdd={() => void edit()}
          onDelete={(ids) => void deleteRules(ids)}
        />
      }
    >
      {rules?.length === 0 ? (
        <NullStatus label={texts.nullTip(texts.rule)} picture="rule" />
      ) : (
        <ListView>
          <div className={css.rules}>
            <RuleList
              allowMatchTarget
              rules={rules ?? []}
              selection={selection}
              onEdit={(rule) => void edit(rule)}
              onReorder={(from, to) => void reorder(from, to)}
            />
          </div>
        </ListView>
      )}
    </CommonScaffold>
  );
}
