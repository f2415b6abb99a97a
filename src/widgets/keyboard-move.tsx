/** Moves a list or grid item with Alt and an arrow key, and announces the new position to screen readers. */
import { useState, type KeyboardEvent } from 'react';
import css from './keyboard-move.module.css';

const steps: Record<string, number> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 };

/** Value for `aria-keyshortcuts`. */
export const moveKeys = 'Alt+ArrowUp Alt+ArrowDown';

export function useKeyboardMove(count: number, move: (from: number, to: number) => void) {
  const [text, setText] = useState('');
  return {
    onKey(event: KeyboardEvent, index: number, name: string) {
      const to = index + (steps[event.key] ?? 0);
      if (!event.altKey || to === index) return;
      event.preventDefault();
      if (to < 0 || to >= count) return;
      move(index, to);
      setText(`${name}, ${to + 1} / ${count}`);
    },
    announcement: (
      <div role="status" className={css.announcement}>
        {text}
      </div>
    ),
  };
}
