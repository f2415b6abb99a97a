/** Rows that together form one rounded block. */
import { createContext, useContext, type ReactNode } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { CommonCard } from '../card/CommonCard.tsx';
import { CommonCheckBox } from '../control/Switch.tsx';
import { RowParts, rowClass, rowStyle, type RowProps } from './ListItem.tsx';
import css from './DecorationListItem.module.css';

/** A row's position in its block. */
export type ItemPosition = 'start' | 'middle' | 'end' | 'startAndEnd';

const Position = createContext<ItemPosition>('middle');

/** True in a row that is being dragged. */
export const IsHeld = createContext(false);

export function ItemPositionProvider({
  position,
  children,
}: {
  position: ItemPosition;
  children: ReactNode;
}) {
  return <Position value={position}>{children}</Position>;
}

/** Rows in `excluded` are being removed. They count as middle rows, and the others are rounded as if they were gone. */
export function itemPosition<T>(index: number, items: readonly T[], excluded?: ReadonlySet<T>): ItemPosition {
  const counts = (item: T) => !excluded?.has(item);
  if (!counts(items[index]!)) return 'middle';
  const isFirst = items.findIndex(counts) === index;
  const isLast = items.findLastIndex(counts) === index;
  if (isFirst) return isLast ? 'startAndEnd' : 'start';
  return isLast ? 'end' : 'middle';
}

interface DecorationListItemProps extends RowProps {
  trailing?: ReactNode;
  isSelected?: boolean;
  /** Shows the row in error colours. */
  isInvalid?: boolean;
  onPressed?: (() => void) | undefined;
  /** Reduces the right padding, for a trailing checkbox or button. */
  hasControl?: boolean;
}

export function DecorationListItem(props: DecorationListItemProps) {
  const { isSelected = false, isInvalid = false, onPressed, hasControl, ...row } = props;
  const position = useContext(Position);
  const isHeld = useContext(IsHeld);
  const isFirst = position === 'start' || position === 'startAndEnd';
  const isLast = position === 'end' || position === 'startAndEnd';
  const top = isFirst && !isHeld ? '24px' : '0';
  const bottom = isLast && !isHeld ? '24px' : '0';
  return (
    <CommonCard
      type="filled"
      isSelected={isSelected}
      isError={isInvalid}
      onPressed={onPressed}
      radius={`${top} ${top} ${bottom} ${bottom}`}
    >
      <div
        className={`${rowClass} ${css.row}`}
        data-control={hasControl || undefined}
        data-divided={!(isInvalid || isHeld || isLast) || undefined}
        style={rowStyle({ minPadding: 6, minHeight: 54, ...row })}
      >
        <RowParts {...row} />
      </div>
    </CommonCard>
  );
}

interface SelectedDecorationListItemProps extends RowProps {
  isSelected: boolean;
  /** In selection mode, pressing the row toggles its selection. */
  isEditing: boolean;
  isInvalid?: boolean;
  onSelected: () => void;
  onPressed: () => void;
}

export function SelectedDecorationListItem(props: SelectedDecorationListItemProps) {
  const { isEditing, onSelected, onPressed, ...row } = props;
  return (
    <DecorationListItem
      {...row}
      hasControl
      trailing={<SelectBox isSelected={row.isSelected} onSelected={onSelected} />}
      onPressed={isEditing ? onSelected : onPressed}
    />
  );
}

export function SelectBox({ isSelected, onSelected }: { isSelected: boolean; onSelected: () => void }) {
  const { selected } = useAppLocalizations();
  return <CommonCheckBox isCircle label={selected} value={isSelected} onChanged={onSelected} />;
}
