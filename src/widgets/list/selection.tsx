/** Row selection for a list, and its app bar buttons. Going back clears the selection first. */
import deleteIcon from '@material-design-icons/svg/filled/delete.svg?raw';
import { useMemo, useState } from 'react';
import { toggle } from '../../common/collections.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { useBackGuard } from '../../navigation/NavigatorView.tsx';
import { Button, IconButton } from '../control/Button.tsx';

export interface Selection<Id> {
  selected: ReadonlySet<Id>;
  /** True while anything is selected. */
  isSelecting: boolean;
  toggle: (id: Id) => void;
  /** Selects all rows, or clears the selection if all are already selected. */
  toggleAll: () => void;
  clear: () => void;
}

/** `ids` lists all rows; a row that leaves the list is deselected. */
export function useSelection<Id>(
  ids: readonly Id[],
  { isSingle = false, isClearedByBack = true } = {},
): Selection<Id> {
  const [marked, setMarked] = useState<ReadonlySet<Id>>(new Set());
  const selected = useMemo(() => new Set(ids.filter((id) => marked.has(id))), [ids, marked]);
  const isSelecting = selected.size > 0;
  const clear = () => setMarked(new Set());
  useBackGuard(() => {
    clear();
    return false;
  }, isSelecting && isClearedByBack);
  return {
    selected,
    isSelecting,
    toggle: (id) => setMarked(isSingle && !selected.has(id) ? new Set([id]) : toggle(selected, id)),
    toggleAll: () => setMarked(selected.size === new Set(ids).size ? new Set() : new Set(ids)),
    clear,
  };
}

interface SelectionActionsProps {
  selection: Pick<Selection<never>, 'isSelecting' | 'toggleAll'>;
  onAdd: () => void;
  onDelete: () => void;
  /** For single-selection lists: shows "Edit" instead of "Select all". */
  onEdit?: () => void;
}

export function SelectionActions({ selection, onAdd, onDelete, onEdit }: SelectionActionsProps) {
  const texts = useAppLocalizations();
  if (!selection.isSelecting)
    return (
      <Button type="tonal" isCompact onPressed={onAdd}>
        {texts.add}
      </Button>
    );
  return (
    <>
      <IconButton icon={deleteIcon} label={texts.delete} type="tonal" isCompact onPressed={onDelete} />
      <Button type="filled" isCompact onPressed={onEdit ?? selection.toggleAll}>
        {onEdit ? texts.edit : texts.selectAll}
      </Button>
    </>
  );
}
