/** Small label that can be tapped or removed. */
import closeIcon from '@material-design-icons/svg/filled/close.svg?raw';
import type { ReactNode } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { Icon } from '../Icon.tsx';
import css from './CommonChip.module.css';

interface CommonChipProps {
  label: string;
  type?: 'action' | 'delete';
  avatar?: ReactNode;
  /**
   * Serves both types: a tap anywhere on an action chip, but only a press of the cross on a delete
   * chip.
   */
  onPressed: () => void;
}

export function CommonChip({ label, type = 'action', avatar, onPressed }: CommonChipProps) {
  const texts = useAppLocalizations();
  if (type === 'action')
    return (
      <button type="button" className={css.chip} onClick={onPressed}>
        {avatar}
        <span className={css.label}>{label}</span>
      </button>
    );
  // The chip itself is no button here, as buttons must not be nested. The label is part of the
  // cross's accessible name, so that the crosses of several chips can be told apart by screen
  // reader users.
  return (
    <span className={css.chip}>
      {avatar}
      <span className={css.label}>{label}</span>
      <button
        type="button"
        className={css.remove}
        aria-label={`${texts.delete}: ${label}`}
        onClick={onPressed}
      >
        <Icon svg={closeIcon} size={18} />
      </button>
    </span>
  );
}
