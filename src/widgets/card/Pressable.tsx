/** Makes a whole card or row one button, though it may hold controls of its own. */
import { useId, type ReactNode } from 'react';
import css from './Pressable.module.css';

interface PressableProps {
  onPressed?: (() => void) | undefined;
  /** What the button is called. Without it, its name is all the text inside. */
  label?: string | undefined;
  isSelected?: boolean | undefined;
  children: ReactNode;
}

/**
 * The button covers the element around it, which must be positioned. Controls in the content lie above the button,
 * unless something between them makes layers of its own (`isolation`, `opacity`, `translate` …).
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
