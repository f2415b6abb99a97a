/** Rounded block of reorderable rows. It is virtualized because rule lists are long. */
import { createContext, useCallback, useMemo, useRef, useState, type ReactNode } from 'react';
import { Virtualizer, type VirtualizerHandle } from 'virtua';
import { moveItem } from '../../common/collections.ts';
import { moveKeys, useKeyboardMove } from '../keyboard-move.tsx';
import { IsHeld, ItemPositionProvider, itemPosition } from './DecorationListItem.tsx';
import { useRowDrag } from './use-row-drag.ts';
import { useScroller } from './use-scroller.ts';
import css from './ReorderList.module.css';

interface ReorderListProps<T> {
  items: readonly T[];
  /** Identifies an item. Duplicate items may share a key. */
  keyOf: (item: T) => unknown;
  /** Renders a row, usually a `DecorationListItem`, which gets its position in the block from context. */
  children: (item: T, index: number) => ReactNode;
  /** `to` is the item's index in the new list. Reordering is disabled if this handler is omitted. */
  onMoved?: ((from: number, to: number) => void) | undefined;
  /** Items being removed: the block is rounded as if they were already gone. */
  excluded?: ReadonlySet<T>;
}

/** Keeps the row that contains `element` mounted, even off screen, until the returned function is called. */
export const KeepRow = createContext<(element: Element) => () => void>(() => () => {});

export function ReorderList<T>({ items, keyOf, children, onMoved, excluded }: ReorderListProps<T>) {
  const list = useRef<HTMLDivElement>(null);
  const rows = useRef<VirtualizerHandle>(null);
  const { scrollRef, startMargin } = useScroller(list);
  const keys = useMemo(() => distinctKeys(items.map(keyOf)), [items, keyOf]);
  const { kept, keepRow } = useKeptRows();
  const drag = useRowDrag({ list, rows, startMargin, keys, onMoved });
  const keyboard = useKeyboardMove(onMoved ? items.length : 0, (from, to) => {
    onMoved?.(from, to);
    rows.current?.scrollToIndex(to, { align: 'nearest' });
  });

  const shown = drag ? moveItem(items, drag.from, drag.to) : items;
  const mounted = [...kept, drag?.key].flatMap((key) => (key === undefined ? [] : keys.indexOf(key)));
  return (
    <div
      ref={list}
      className={css.list}
      data-drag-area={Boolean(onMoved) || undefined}
      data-dragging={(drag && !drag.isDropped) || undefined}
    >
      <KeepRow value={keepRow}>
        <Virtualizer
          ref={rows}
          as="ul"
          item="li"
          data={items}
          scrollRef={scrollRef}
          startMargin={startMargin}
          keepMounted={mounted.filter((index) => index >= 0)}
        >
          {(item, index) => {
            const place = drag ? placeDuring(drag, index) : index;
            const isHeld = index === drag?.from;
            return (
              <div
                key={keys[index]}
                data-key={keys[index]}
                className={css.row}
                data-held={isHeld || undefined}
                style={isHeld || !drag ? undefined : { translate: `0 ${(place - index) * drag.height}px` }}
                aria-keyshortcuts={onMoved && moveKeys}
                onKeyDown={(event) => keyboard.onKey(event, index, event.currentTarget.textContent)}
              >
                <IsHeld value={isHeld}>
                  <ItemPositionProvider position={itemPosition(place, shown, excluded)}>
                    {children(item, index)}
                  </ItemPositionProvider>
                </IsHeld>
              </div>
            );
          }}
        </Virtualizer>
      </KeepRow>
      {onMoved && keyboard.announcement}
    </div>
  );
}

/** Makes duplicate keys unique by appending a counter. */
function distinctKeys(keys: readonly unknown[]): string[] {
  const counts = new Map<string, number>();
  return keys.map((key) => {
    const text = String(key);
    const count = counts.get(text) ?? 0;
    counts.set(text, count + 1);
    return count === 0 ? text : `${text}\n${count}`;
  });
}

/** Returns a row's index during a drag: the rows between `from` and `to` shift to make room. */
function placeDuring({ from, to }: { from: number; to: number }, index: number) {
  if (index === from) return to;
  if (index > from && index <= to) return index - 1;
  if (index < from && index >= to) return index + 1;
  return index;
}

function useKeptRows() {
  const [kept, setKept] = useState<readonly string[]>([]);
  const keepRow = useCallback((element: Element) => {
    const key = element.closest<HTMLElement>('[data-key]')!.dataset.key!;
    setKept((keys) => [...keys, key]);
    return () => setKept((keys) => keys.filter((other) => other !== key));
  }, []);
  return { kept, keepRow };
}
