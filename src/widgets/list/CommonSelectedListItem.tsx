/** Rows that are standalone cards: a selectable one and one that opens something. */
import forward from '@material-design-icons/svg/filled/arrow_forward_ios.svg?raw';
import type { ReactNode } from 'react';
import { CommonCard } from '../card/CommonCard.tsx';
import { Icon } from '../Icon.tsx';
import { SelectBox } from './DecorationListItem.tsx';
import css from './CommonSelectedListItem.module.css';

interface CommonSelectedListItemProps {
  isSelected: boolean;
  title: ReactNode;
  /**
   * Called by the select box, whereas `onPressed` belongs to the card around it.
   */
  onSelected: () => void;
  onPressed: () => void;
}

/**
 * `card` collects `isSelected` and `onPressed`, which are spread onto the card. The box gets the
 * same `isSelected`, so the two cannot disagree. This component holds no selection state; the
 * parent has to update the prop.
 */
export function CommonSelectedListItem({ title, onSelected, ...card }: CommonSelectedListItemProps) {
  return (
    <div className={css.item}>
      <CommonCard type="filled" radius={18} {...card}>
        <div className={css.row} data-control>
          <span className={css.title}>{title}</span>
          <SelectBox isSelected={card.isSelected} onSelected={onSelected} />
        </div>
      </CommonCard>
    </div>
  );
}

interface MoreActionButtonProps {
  label: string;
  /** Replaces the arrow. */
  trailing?: ReactNode;
  onPressed: () => void;
}

/**
 * A `trailing` of null or undefined falls back to the arrow, while false shows nothing at the end
 * of the row.
 */
export function MoreActionButton({ label, trailing, onPressed }: MoreActionButtonProps) {
  return (
    <div className={css.item}>
      <CommonCard radius={18} onPressed={onPressed}>
        <div className={css.row}>
          <span className={css.label}>{label}</span>
          {trailing ?? <Icon svg={forward} size={18} />}
        </div>
      </CommonCard>
    </div>
  );
}
