/** Rules to sort, select and edit, and the buttons for that in a header. */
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
  /** Of the rules' ids. */
  selection: Selection<bigint>;
  onEdit: (rule: Rule) => void;
  /** The rule goes before the one that stands at `to`. Without it, the rules stay where they are. */
  onReorder: ((from: number, to: number) => void) | undefined;
}

const idOf = ({ id }: Rule) => id;

export function RuleList({ rules, selection, onEdit, onReorder, ...check }: RuleListProps) {
  // Here and not in each row, as they take a while to compute.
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
  /** Called when the user has agreed. */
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
