/** Drag-to-reorder for the rows of a virtual list. */
import { useRef, useState, type RefObject } from 'react';
import { flushSync } from 'react-dom';
import type { VirtualizerHandle } from 'virtua';
import { animate, curves } from '../../theme/motion.ts';
import { useLongPressDrag, type DragPoint } from '../long-press.ts';

interface RowDragOptions {
  list: RefObject<HTMLElement | null>;
  rows: RefObject<VirtualizerHandle | null>;
  startMargin: number;
  keys: readonly string[];
  onMoved: ((from: number, to: number) => void) | undefined;
}

/** The dragged row's original position in the list, and the pointer's offset within it (`grip`). */
interface HeldRow {
  element: HTMLElement;
  key: string;
  top: number;
  height: number;
  grip: number;
  to: number;
}

interface RowDrag {
  key: string;
  to: number;
  height: number;
  /** The list has its new order, and the row is still on its way to its place. */
  isDropped?: boolean;
}

/** Returns the current drag, with the row's index in the list, or null. The dragged row follows the pointer. */
export function useRowDrag({ list, rows, startMargin, keys, onMoved }: RowDragOptions) {
  const held = useRef<HeldRow>(null);
  const [drag, setDrag] = useState<RowDrag | null>(null);

  useLongPressDrag(list, {
    onStart(point, target) {
      const element = target.closest<HTMLElement>('[data-key]');
      const key = element?.dataset.key;
      if (!onMoved || held.current || !element || key === undefined) return false;
      const index = keys.indexOf(key);
      const top = rows.current!.getItemOffset(index);
      const height = rows.current!.getItemSize(index);
      const grip = point.y - element.getBoundingClientRect().top;
      held.current = { element, key, top, height, grip, to: index };
      setDrag({ key, to: index, height });
      return true;
    },
    onMove(point: DragPoint) {
      const { element, key, top, height, grip } = held.current!;
      const y = point.y - list.current!.getBoundingClientRect().top - grip;
      element.style.translate = `0 ${y - top}px`;
      const to = rows.current!.findItemIndex(startMargin + Math.max(0, y + height / 2));
      if (to === held.current!.to) return;
      held.current!.to = to;
      setDrag({ key, to, height });
    },
    onEnd: () => void drop(),
  });

  async function drop() {
    const { element, key, height, to } = held.current!;
    const from = keys.indexOf(key);
    const start = element.getBoundingClientRect().top;
    // Not after the animation: the page may be closed by then. In one render, so that no row flashes in its old position.
    flushSync(() => {
      setDrag({ key, to, height, isDropped: true });
      if (from >= 0 && to !== from) onMoved?.(from, to);
    });
    element.style.translate = '';
    const distance = start - element.getBoundingClientRect().top;
    const frames = { translate: [`0 ${distance}px`, '0 0'] };
    await animate(element, frames, { duration: 200, easing: curves.standard });
    setDrag(null);
    held.current = null;
  }

  if (!drag) return null;
  const from = drag.isDropped ? drag.to : keys.indexOf(drag.key);
  return from >= 0 ? { ...drag, from } : null;
}
