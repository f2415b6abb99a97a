import { useRef, useState } from 'react';
import type { GridItem } from './Grid.tsx';

interface LeavingTile {
  item: GridItem;
  /** Index among all rendered tiles. */
  index: number;
}

/** In milliseconds; must match the `leave` animation in SuperGrid.module.css. */
const shrinkTime = 300;

/** Keeps removed tiles rendered until their exit animation ends. The parent drops them immediately. */
export function useLeavingTiles(items: readonly GridItem[]) {
  const [leaving, setLeaving] = useState<readonly LeavingTile[]>([]);
  const removed = useRef(new Set<string>());
  const all = [...items];
  // A removed tile may have been added again meanwhile.
  for (const { item, index } of leaving)
    if (!items.some(({ key }) => key === item.key)) all.splice(index, 0, item);

  function forget(key: string) {
    removed.current.delete(key);
    setLeaving((tiles) => {
      const gone = tiles.find(({ item }) => item.key === key);
      if (!gone) return tiles;
      return tiles
        .filter((tile) => tile !== gone)
        .map(({ item, index }) => ({ item, index: index > gone.index ? index - 1 : index }));
    });
  }

  return {
    all: all as readonly GridItem[],
    /** Returns the remaining keys, even if `items` does not reflect earlier removals yet. */
    leave(item: GridItem): string[] {
      removed.current.add(item.key);
      const tile = { item, index: all.indexOf(item) };
      setLeaving((tiles) => [...tiles, tile].toSorted((a, b) => a.index - b.index));
      // Use a timer: `animationend` may never fire if the page is hidden or the tile is added again.
      setTimeout(() => forget(item.key), shrinkTime);
      return items.map(({ key }) => key).filter((key) => !removed.current.has(key));
    },
  };
}
