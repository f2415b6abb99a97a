/** Grid of tiles that span several columns and rows. */
import { useLayoutEffect, useRef, useState, type CSSProperties, type ReactNode } from 'react';
import { packTiles, type TilePlace } from './pack-tiles.ts';
import css from './Grid.module.css';

export interface GridItem {
  key: string;
  /** Column span; defaults to 1. */
  columns?: number;
  /** Height in column widths. If omitted, the content determines the height. */
  rows?: number;
  /** Accessible name while the grid is being edited. */
  label?: string;
  child: ReactNode;
}

export interface GridProps {
  items: readonly GridItem[];
  columns: number;
  /** In pixels. */
  gap?: number;
}

export function Grid({ items, columns, gap = 0 }: GridProps) {
  const { ref, places, height } = useTilePlaces(items, items, columns, gap);
  return (
    <div ref={ref} className={css.grid} style={gridStyle(columns, gap, height)}>
      {items.map((item) => (
        <div key={item.key} className={css.tile} style={tileStyle(item, places.get(item.key))}>
          {item.child}
        </div>
      ))}
    </div>
  );
}

/** Measures the tiles, whose DOM order is that of `drawn`, and lays them out in the order of `items`. */
export function useTilePlaces(
  drawn: readonly GridItem[],
  items: readonly GridItem[],
  columns: number,
  gap: number,
) {
  const ref = useRef<HTMLDivElement>(null);
  const [heights, setHeights] = useState<readonly number[]>([]);
  useLayoutEffect(() => {
    const tiles = Array.from(ref.current!.children).slice(0, drawn.length) as HTMLElement[];
    const measure = () => {
      const next = tiles.map((tile) => tile.offsetHeight);
      setHeights((now) => (next.join() === now.join() ? now : next));
    };
    measure();
    const observer = new ResizeObserver(measure);
    for (const tile of tiles) observer.observe(tile);
    return () => observer.disconnect();
  }, [drawn]);

  const heightOf = new Map(drawn.map(({ key }, index) => [key, heights[index] ?? 0]));
  const sizes = items.map(({ key, columns: span = 1 }) => ({ span, height: heightOf.get(key) ?? 0 }));
  const packed = packTiles(sizes, columns, gap);
  const places = new Map(items.map(({ key }, index) => [key, packed.places[index]!]));
  return { ref, places, height: packed.height };
}

export const gridStyle = (columns: number, gap: number, height: number) =>
  ({ height, '--columns': columns, '--gap': `${gap}px` }) as CSSProperties;

export const tileStyle = ({ columns = 1, rows }: GridItem, place: TilePlace = { column: 0, top: 0 }) =>
  ({
    '--span': columns,
    '--rows': rows ?? 'initial',
    '--column': place.column,
    '--top': `${place.top}px`,
  }) as CSSProperties;

export const tileClass = css.tile!;
export const gridClass = css.grid!;
