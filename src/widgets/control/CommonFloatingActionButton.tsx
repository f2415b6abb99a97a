/** Floating action button. Its label collapses while the user scrolls down. */
import { createContext, useContext, type ComponentProps } from 'react';
import { Icon } from '../Icon.tsx';
import css from './CommonFloatingActionButton.module.css';

/** Provided by the enclosing page: whether to show the label. */
export const FloatingButtonExtended = createContext(true);

/** The common look, for buttons with a shape and content of their own. */
export function FloatingButton({ className = '', ...props }: ComponentProps<'button'>) {
  return <button type="button" {...props} className={`${css.floating} ${className}`} />;
}

interface CommonFloatingActionButtonProps {
  icon: string;
  label: string;
  onPressed: () => void;
}

export function CommonFloatingActionButton({ icon, label, onPressed }: CommonFloatingActionButtonProps) {
  const isExtended = useContext(FloatingButtonExtended);
  return (
    <FloatingButton
      className={css.button}
      data-extended={isExtended || undefined}
      aria-label={label}
      onClick={onPressed}
    >
      <Icon svg={icon} />
      <span className={css.label}>
        <span>{label}</span>
      </span>
    </FloatingButton>
  );
}
