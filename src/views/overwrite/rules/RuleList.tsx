/** A rule list with reordering, selection and editing, and its header buttons. */
import { useAppLocalizations } from '../../../l10n/localizations.ts';
import type { Rule } from '../../../models/rule.ts';
import { showMessage } from '../../../navigation/messages.ts';
import { useSignalColor } from '../../../theme/signal-color.ts';
import { ReorderList } from '../../../widgets/list/ReorderList.tsx';
import { SelectionActions, type Selection } from '../../../widgets/list/selection.tsx';
import { RuleItem, type RuleCheck } from './RuleItem.tsx';
import css from './RuleList.module.css';

interface RuleListProps extends RuleCheck {
  rules: readonly Rule[];
  /** The selected rule ids. */
  selection: Selection<bigint>;
  onEdit: (rule: Rule) => void;
  /** Moves the rule before the one currently at `to`. Reordering is disabled if undefined. */
  onReorder: ((from: number, to: number) => void) | undefined;
}

const idOf = ({ id }: Rule) => id;

export function RuleList({ rules, selection, onEdit, onReorder, ...check }: RuleListProps) {
  // Computed once here instead of in each row, because it is slow.
  const colors = { '--direct': useSignalColor('green'), '--reject': useSignalColor('orange') };
  return (
    <div className={css.list} style={colors}>
      <ReorderList
        items={rules}
        keyOf={idOf}
        onMoved={onReorder && ((from, to) => onReorder(from, to > from ? to + 1 : to))}
      >
        {(rule) => (
          <RuleItem
            {...check}
            rule={rule}
            isSelected={selection.selected.has(rule.id)}
            isSelecting={selection.isSelecting}
            onSelected={() => selection.toggle(rule.id)}
            onEdit={() => onEdit(rule)}
          />
        )}
      </ReorderList>
    </div>
  );
}

interface RuleListActionsProps {
  selection: Selection<bigint>;
  onAdd: () => void;
  /** Called after the user has confirmed. */
  onDelete: (ids: readonly bigint[]) => void;
}

export function RuleListActions({ selection, onAdd, onDelete }: RuleListActionsProps) {
  const texts = useAppLocalizations();
  const remove = async () => {
    const question = texts.deleteMultipTip(texts.rule);
    if (await showMessage(question, { title: texts.tip })) onDelete([...selection.selected]);
  };
  return <SelectionActions selection={selection} onAdd={onAdd} onDelete={() => void remove()} />;
}
