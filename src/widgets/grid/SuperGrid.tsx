/** The grid in edit mode: tiles wobble and can be dragged or removed. */
import closeIcon from '@material-design-icons/svg/filled/close.svg?raw';
import { useEffect, useState, type KeyboardEventHandler } from 'react';
import { moveItem } from '../../common/collections.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { CommonCard } from '../card/CommonCard.tsx';
import { Icon } from '../Icon.tsx';
import { moveKeys, useKeyboardMove } from '../keyboard-move.tsx';
import { gridClass, gridStyle, tileClass, tileStyle, useTilePlaces } from './Grid.tsx';
import type { GridItem, GridProps } from './Grid.tsx';
import { useLeavingTiles } from './use-leaving-tiles.ts';
import { useTileDrag } from './use-tile-drag.ts';
import css from './SuperGrid.module.css';

interface SuperGridProps extends GridProps {
  /** Called with the new keys after a tile was moved or removed. */
  onChanged: (keys: string[]) => void;
}

export function SuperGrid({ items, columns, gap = 0, onChanged }: SuperGridProps) {
  const leaving = useLeavingTiles(items);
  const keys = items.map(({ key }) => key);
  // Keep the DOM order fixed: a reordered element would jump instead of animating.
  const drawn = leaving.all.toSorted((a, b) => (a.key < b.key ? -1 : 1));
  // Null outside a drag, when the layout follows `items`. A drag stores its preview here, and the
  // drop sets it back to null while `drag` is still set. That combination marks the landing phase
  // as `data-dropping`.
  const [order, setOrder] = useState<readonly string[] | null>(null);
  // Positions come from the visual order, while `drawn` only fixes which element is which. Leaving
  // tiles are in both lists, so they still take up space until their time is up.
  const { ref, places, height } = useTilePlaces(drawn, inOrder(leaving.all, order), columns, gap);
  const { drag, heldRef } = useTileDrag({
    grid: ref,
    keys,
    order,
    setOrder,
    onChanged,
    // Adding one gap to the width makes all column steps equal. With a width of 408, a gap of 8
    // and 2 columns, column 1 starts at 1 * 416 / 2 = 208, which is a 200 pixel column plus the
    // gap.
    placeOf(key) {
      const { column, top } = places.get(key)!;
      return { x: (column * (ref.current!.clientWidth + gap)) / columns, y: top };
    },
  });
  // Counts only the tiles in `items`, so a leaving tile is neither a target nor part of the
  // announced total.
  const keyboard = useKeyboardMove(keys.length, (from, to) => onChanged(moveItem(keys, from, to)));
  const isSettled = useSettled();
  const held = items.find(({ key }) => key === drag?.key);

  // Focus moves to the next tile's remove button, or to the previous one for the last tile. With
  // a, b, c, removing b focuses c and removing c focuses b. This must happen before `onChanged`,
  // because a leaving tile loses its button and keyboard focus would be lost with it.
  function removeTile(item: GridItem) {
    const index = keys.indexOf(item.key);
    const next = keys[index + 1] ?? keys[index - 1] ?? '';
    const button = ref.current!.querySelector<HTMLElement>(`[data-tile="${CSS.escape(next)}"] button`);
    button?.focus({ preventScroll: true });
    // `leave` has to run in the same step as the report: it records the tile's index while the
    // tile is still listed, and returns the keys without it.
    onChanged(leaving.leave(item));
  }

  return (
    <div
      ref={ref}
      className={`${gridClass} ${css.grid}`}
      data-settled={isSettled || undefined}
      data-dropping={(drag && !order) || undefined}
      style={gridStyle(columns, gap, height)}
    >
      {drawn.map((item, number) => (
        <div
          key={item.key}
          className={`${tileClass} ${css.slot}`}
          style={tileStyle(item, places.get(item.key))}
        >
          <Tile
            item={item}
            wobble={0.7 + ((number * 0.618) % 1) * 0.3}
            isHeld={item === held}
            isLeaving={!items.includes(item)}
            onKeyDown={(event) => keyboard.onKey(event, items.indexOf(item), nameOf(item))}
            onRemoved={() => removeTile(item)}
          />
        </div>
      ))}
      {drag && held && (
        <div ref={heldRef} inert className={css.held} style={{ width: drag.width, height: drag.height }}>
          <CommonCard>{held.child}</CommonCard>
        </div>
      )}
      {keyboard.announcement}
    </div>
  );
}

const nameOf = ({ label, key }: GridItem) => label ?? key;

interface TileProps {
  item: GridItem;
  /**
   * A factor from 0.7 to just under 1 that scales the 0.69 degree wobble. Tile 0 gets 0.7, tile 1
   * about 0.885 and tile 2 about 0.771, so neighbours differ but a given number yields the same
   * value on each render.
   */
  wobble: number;
  isHeld: boolean;
  isLeaving: boolean;
  onKeyDown: KeyboardEventHandler;
  onRemoved: () => void;
}

function Tile({ item, wobble, isHeld, isLeaving, onKeyDown, onRemoved }: TileProps) {
  const texts = useAppLocalizations();
  const label = nameOf(item);
  return (
    <div
      className={css.tile}
      data-tile={item.key}
      data-held={isHeld || undefined}
      data-leaving={isLeaving || undefined}
      style={{ '--wobble': `${0.69 * wobble}deg` }}
      role="group"
      tabIndex={isLeaving ? undefined : 0}
      aria-label={label}
      aria-keyshortcuts={moveKeys}
      onKeyDown={onKeyDown}
    >
      <div inert className={css.content}>
        {item.child}
      </div>
      {!isLeaving && (
        <button
          type="button"
          className={css.remove}
          aria-label={`${texts.remove} ${label}`}
          onClick={onRemoved}
        >
          <Icon svg={closeIcon} size={20} />
        </button>
      )}
    </div>
  );
}

/** False during the first frame, so that tiles do not animate to their initial positions. */
function useSettled() {
  const [isSettled, setSettled] = useState(false);
  useEffect(() => {
    // The callback runs before the next paint, and cancelling it on unmount prevents a late state
    // update.
    const frame = requestAnimationFrame(() => setSettled(true));
    return () => cancelAnimationFrame(frame);
  }, []);
  return isSettled;
}

/** Sorts `items` by `order`. Tiles that are not in `order` keep their index. */
function inOrder(items: readonly GridItem[], order: readonly string[] | null): readonly GridItem[] {
  if (!order) return items;
  // Keys whose tile has gone meanwhile yield an empty array, which `flatMap` drops.
  const named = order.flatMap((key) => items.find((item) => item.key === key) ?? []);
  // Walks the items by ascending index, so earlier insertions are already in place. With items a,
  // b, x, c and order c, a, b, the unnamed x has index 2 and the result is c, a, x, b.
  return items.reduce<GridItem[]>(
    (all, item, index) => (named.includes(item) ? all : all.toSpliced(index, 0, item)),
    named,
  );
}
