/** Makes a whole card or row one button, even if it contains other controls. */
import { useId, type ReactNode } from 'react';
import css from './Pressable.module.css';

interface PressableProps {
  onPressed?: (() => void) | undefined;
  /** Accessible name. Defaults to all the text inside. */
  label?: string | undefined;
  isSelected?: boolean | undefined;
  children: ReactNode;
}

/**
 * The button covers its parent, which must be positioned. Controls in the content stack above the button, unless an
 * element in between creates a stacking context (`isolation`, `opacity`, `translate` …).
 */
export function Pressable({ onPressed, label, isSelected, children }: PressableProps) {
  const id = useId();
  if (!onPressed) return children;
  return (
    <>
      <button
        type="button"
        className={css.button}
        aria-pressed={isSelected}
        {...(label ? { 'aria-label': label } : { 'aria-labelledby': id })}
        onClick={onPressed}
      />
      <div id={id} data-press className={css.content}>
        {children}
      </div>
    </>
  );
}
