/** The custom rules of one profile. */
import { useAtomValue, useSetAtom } from 'jotai';
import { useMemo, useState } from 'react';
import { overwriteActionProvider } from '../../../actions/profiles/overwrite-action.ts';
import { useAppLocalizations } from '../../../l10n/localizations.ts';
import { Rule } from '../../../models/rule.ts';
import { ProfileCustomRules, profileCustomRulesProvider } from '../../../providers/database/rules.ts';
import { customOverwriteDateProvider } from '../../../providers/overwrite.ts';
import { ListView } from '../../../widgets/list/Section.tsx';
import { useSelection } from '../../../widgets/list/selection.tsx';
import { CommonScaffold } from '../../../widgets/page/CommonScaffold.tsx';
import { NullStatus } from '../../../widgets/status/NullStatus.tsx';
import { useShowEditSheet } from '../EditSheet.tsx';
import { RuleEditor } from './RuleEditor.tsx';
import { RuleList, RuleListActions } from './RuleList.tsx';
import css from './CustomRulesView.module.css';

/**
 * The starting draft for each added rule. `RuleEditor` recognises a new rule by the id -1n.
 */
const newRule = Rule({ id: -1n, ruleAction: 'DOMAIN', ruleTarget: 'DIRECT' });

/**
 * Adding and editing share one sheet and one store call; they differ only in the rule the sheet
 * starts with. The view keeps just the search text and the selection, and takes the rules from the
 * store's atoms.
 */
export function CustomRulesView({ profileId }: { profileId: bigint }) {
  const texts = useAppLocalizations();
  const all = useAtomValue(profileCustomRulesProvider(profileId));
  const { ruleTargets, subRules } = useAtomValue(customOverwriteDateProvider(profileId));
  const deleteRules = useSetAtom(ProfileCustomRules.deleteRules);
  const reorder = useSetAtom(ProfileCustomRules.reorder);
  const action = useAtomValue(overwriteActionProvider);
  const showEditSheet = useShowEditSheet(profileId);
  const [text, setText] = useState('');
  const rules = useMemo(() => withText(all ?? [], text), [all, text]);
  const ids = useMemo(() => rules.map(({ id }) => id), [rules]);
  // Only the displayed rules count for the selection, so a search narrows the ids passed here.
  // Back leaves the page at once instead of clearing the selection first.
  const selection = useSelection(ids, { isClearedByBack: false });

  const edit = (rule: Rule) =>
    showEditSheet({
      item: rule,
      editor: <RuleEditor />,
      height: 60,
      store: (edited) => action.saveCustomRule(profileId, edited),
    });
  // A SUB_RULE is checked by its sub-rule, any other type by its target. For SUB_RULE with "gone",
  // only `subRules` is asked, whatever `ruleTarget` holds. A missing name is looked up as an empty
  // one.
  const isInvalid = ({ ruleAction, subRule, ruleTarget }: Rule) =>
    ruleAction === 'SUB_RULE' ? !subRules.has(subRule ?? '') : !ruleTargets.has(ruleTarget ?? '');
  // While `all` is not loaded, the list is rendered without rows, so that "no rules" does not
  // appear too early. Once loaded, an empty profile and a search without matches get different
  // messages, and the search is offered only if there are rules.
  return (
    <CommonScaffold
      title={texts.rule}
      searchState={all?.length ? { onSearch: setText } : undefined}
      actions={
        <RuleListActions
          selection={selection}
          onAdd={() => edit(newRule)}
          onDelete={(selected) => void deleteRules(profileId, selected)}
        />
      }
    >
      {all && rules.length === 0 ? (
        <NullStatus label={all.length === 0 ? texts.ruleEmpty : texts.noData} />
      ) : (
        <ListView>
          <div className={css.list}>
            <RuleList
              rules={rules}
              selection={selection}
              isInvalid={isInvalid}
              onEdit={edit}
              // No reordering while searching: the indexes would not count the hidden rules.
              onReorder={text ? undefined : (from, to) => void reorder(profileId, from, to)}
            />
          </div>
        </ListView>
      )}
    </CommonScaffold>
  );
}

/** Returns the rules whose displayed fields contain `text`. */
function withText(rules: readonly Rule[], text: string): readonly Rule[] {
  // Case and outer spaces are ignored. Blank text returns the given array itself, not a copy.
  const wanted = text.trim().toLowerCase();
  if (!wanted) return rules;
  const contains = (part: string | null) => part !== null && part.toLowerCase().includes(wanted);
  // Each field is searched separately, so "direct" finds a rule with the target DIRECT, but
  // "a.example,direct" finds nothing unless a single field contains all of it. Null fields do not
  // match.
  return rules.filter(({ ruleAction, content, ruleProvider, ruleTarget, subRule }) =>
    [ruleAction, content, ruleProvider, ruleTarget, subRule].some(contains),
  );
}
