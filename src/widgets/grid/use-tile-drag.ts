/** Drag-to-reorder for grid tiles. */
import { useEffect, useRef, useState } from 'react';
import type { Dispatch, RefObject, SetStateAction } from 'react';
import { flushSync } from 'react-dom';
import { moveItem } from '../../common/collections.ts';
import { animate, springTiming } from '../../theme/motion.ts';
import { useLongPressDrag, type DragPoint } from '../long-press.ts';

interface TileDragOptions {
  grid: RefObject<HTMLElement | null>;
  keys: readonly string[];
  /** The preview order while a tile is being dragged. */
  order: readonly string[] | null;
  setOrder: Dispatch<SetStateAction<readonly string[] | null>>;
  /** The tile's resting position, in pixels from the grid's top left corner. */
  placeOf: (key: string) => DragPoint;
  /**
   * Called at most once per drop, and not at all if the order is unchanged.
   */
  onChanged: (keys: string[]) => void;
}

interface TileDrag {
  key: string;
  width: number;
  height: number;
}

/** How long the pointer must rest over a tile before the others make room, in milliseconds. */
const restTime = 300;
const flight = springTiming({ stiffness: 100, damping: 10 });

const translateTo = ({ x, y }: DragPoint) => `${x}px ${y}px`;

/** Attach `heldRef` to a copy of the dragged tile; that copy follows the pointer. */
export function useTileDrag({ grid, keys, order, setOrder, placeOf, onChanged }: TileDragOptions) {
  // Stays set until the copy has landed, which is longer than `order` does.
  const [drag, setDrag] = useState<TileDrag | null>(null);
  const heldRef = useRef<HTMLDivElement>(null);
  // Offset of the pointer within the tile, so that the copy does not jump to the pointer.
  const grip = useRef<DragPoint>({ x: 0, y: 0 });
  // The tile last seen under the pointer, and the timer that will make room there.
  const rest = useRef<{ over?: string | undefined; timer?: ReturnType<typeof setTimeout> }>({});
  useEffect(() => () => clearTimeout(rest.current.timer), []);

  useLongPressDrag(grid, {
    onStart(point, target) {
      const tile = target.closest<HTMLElement>('[data-tile]');
      const key = tile?.dataset.tile;
      // Refuses a new drag while the last copy is still landing, and ignores tiles that are
      // leaving, whose keys are no longer in `keys`.
      if (drag || !tile || !key || !keys.includes(key)) return false;
      const { left, top } = tile.parentElement!.getBoundingClientRect();
      grip.current = { x: point.x - left, y: point.y - top };
      rest.current.over = key;
      const { offsetWidth: width, offsetHeight: height } = tile;
      // The copy must be in the DOM before the first `onMove`, which writes to `heldRef.current`
      // directly.
      flushSync(() => {
        setDrag({ key, width, height });
        setOrder(keys);
      });
      return true;
    },
    onMove(point) {
      // Measured on each move because scrolling shifts the grid. With the pointer at 250, the grid
      // at 20 and a grip of 30, the copy is placed at x = 200.
      const { left, top } = grid.current!.getBoundingClientRect();
      const position = { x: point.x - left - grip.current.x, y: point.y - top - grip.current.y };
      heldRef.current!.style.translate = translateTo(position);
      const over = tileAt(point);
      // Returning here lets the timer run on while the pointer stays over the same tile.
      if (over === rest.current.over) return;
      clearTimeout(rest.current.timer);
      rest.current = { over, timer: setTimeout(() => over && makeRoomAt(over), restTime) };
    },
    onEnd: () => void drop(),
  });

  function makeRoomAt(over: string) {
    // Reads the latest order, since the timer fires later. Dragging a over c turns a, b, c into b,
    // c, a. A target outside the order changes nothing.
    setOrder((now) => {
      const to = now?.indexOf(over) ?? -1;
      return now && to >= 0 ? moveItem(now, now.indexOf(drag!.key), to) : now;
    });
  }

  async function drop() {
    clearTimeout(rest.current.timer);
    const { key } = drag!;
    const held = heldRef.current!;
    const start = held.style.translate;
    // The target comes from the preview layout. Setting it before the animation keeps the copy
    // there once the flight ends.
    held.style.translate = translateTo(placeOf(key));
    setOrder(null);
    // Tiles may have been added or removed during the drag.
    const next = [...new Set([...order!.filter((other) => keys.includes(other)), ...keys])];
    // Runs before the first `await`, so React can batch it with `setOrder(null)` and the old order
    // does not flash up. For example, a preview of b, c, a with current keys a, b, d gives b, a,
    // d.
    if (next.some((other, index) => other !== keys[index])) onChanged(next);
    await animate(held, { translate: [start, held.style.translate] }, flight);
    setDrag(null);
  }

  return { drag, heldRef };
}

/**
 * Undefined over a gap or outside the tiles, in which case no room is made.
 */
function tileAt({ x, y }: DragPoint) {
  const tile = document.elementFromPoint(x, y)?.closest<HTMLElement>('[data-tile]');
  return tile?.dataset.tile;
}
