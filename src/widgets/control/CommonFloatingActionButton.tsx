/** Floating action button. Its label collapses while the user scrolls down. */
import { createContext, useContext } from 'react';
import { Icon } from '../Icon.tsx';
import css from './CommonFloatingActionButton.module.css';

/** Provided by the enclosing page: whether to show the label. */
export const FloatingButtonExtended = createContext(true);

interface CommonFloatingActionButtonProps {
  icon: string;
  label: string;
  onPressed: () => void;
}

export function CommonFloatingActionButton({ icon, label, onPressed }: CommonFloatingActionButtonProps) {
  const isExtended = useContext(FloatingButtonExtended);
  return (
    <button
      type="button"
      className={css.button}
      data-extended={isExtended || undefined}
      aria-label={label}
      onClick={onPressed}
    >
      <Icon svg={icon} />
      <span className={css.label}>
        <span>{label}</span>
      </span>
    </button>
  );
}
