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

/** Returns the current drag (key, source index and target index), or null. The dragged row follows the pointer. */
export function useRowDrag({ list, rows, startMargin, keys, onMoved }: RowDragOptions) {
  const held = useRef<HeldRow>(null);
  const [drag, setDrag] = useState<{ key: string; to: number; height: number } | null>(null);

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
    const { element, key, top, height, to } = held.current!;
    const from = keys.indexOf(key);
    const { current: sizes } = rows;
    const offset = sizes!.getItemOffset(to);
    const target = to > from ? offset + sizes!.getItemSize(to) - height : offset;
    const start = element.style.translate;
    element.style.translate = `0 ${target - top}px`;
    await animate(
      element,
      { translate: [start, element.style.translate] },
      { duration: 200, easing: curves.standard },
    );
    // Commit both changes in one render, so that no row flashes in its old position.
    flushSync(() => {
      setDrag(null);
      if (from >= 0 && to !== from) onMoved?.(from, to);
    });
    element.style.translate = '';
    held.current = null;
  }

  const from = drag ? keys.indexOf(drag.key) : -1;
  return drag && from >= 0 ? { ...drag, from } : null;
}
