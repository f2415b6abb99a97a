/*
 * Runs `packTiles` on small tile lists and checks each tile's column and top offset as well as the
 * total height. The cases share one table, and their places are listed in input order.
 */
import { expect, test } from 'vitest';
import { packTiles } from './pack-tiles.ts';

const tile = (span: number, height: number) => ({ span, height });

// In the second case the span of 5 is cut to 2 columns. The tile starts at 100 + 8 = 108, and the
// next one at 108 + 10 + 8 = 126.
test.each([
  {
    name: 'each tile goes in the shortest column',
    tiles: [tile(1, 100), tile(1, 50), tile(1, 70)],
    columns: 2,
    gap: 0,
    places: [[0, 0], [1, 0], [1, 50]], // prettier-ignore
    height: 120,
  },
  {
    name: 'a wide tile goes below the tiles in its way, and one that is too wide spans all columns',
    tiles: [tile(1, 100), tile(5, 10), tile(1, 10)],
    columns: 2,
    gap: 8,
    places: [[0, 0], [0, 108], [0, 126]], // prettier-ignore
    height: 136,
  },
  {
    name: 'columns that differ by less than a pixel count as equally tall',
    tiles: [tile(1, 50.6), tile(1, 50), tile(2, 10), tile(1, 5)],
    columns: 2,
    gap: 0,
    places: [[0, 0], [1, 0], [0, 50.6], [0, 60.6]], // prettier-ignore
    height: 65.6,
  },
  { name: 'an empty grid has no height', tiles: [], columns: 3, gap: 16, places: [], height: 0 },
])('$name', ({ tiles, columns, gap, places, height }) => {
  const packed = packTiles(tiles, columns, gap);
  expect(packed.places.map(({ column, top }) => [column, top])).toEqual(places);
  // Compared loosely because sums such as 50.6 + 10 + 5 are subject to floating-point rounding.
  expect(packed.height).toBeCloseTo(height);
});
