import { useRef, useState } from 'react';
import type { GridItem } from './Grid.tsx';

interface LeavingTile {
  item: GridItem;
  /** Among all that are drawn. */
  index: number;
}

/** Milliseconds; as in the style sheet. */
const shrinkTime = 300;

/** Removed tiles are gone at once for everybody else. Here they are drawn until they have shrunk. */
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
    /** Answers the keys that are left, also when the owner has not yet taken out the tiles removed before. */
    leave(item: GridItem): string[] {
      removed.current.add(item.key);
      const tile = { item, index: all.indexOf(item) };
      setLeaving((tiles) => [...tiles, tile].toSorted((a, b) => a.index - b.index));
      // The end of the animation may never be reported: in a hidden page, or when the tile has come back.
      setTimeout(() => forget(item.key), shrinkTime);
      return items.map(({ key }) => key).filter((key) => !removed.current.has(key));
    },
  };
}
