/** Masonry layout: each tile takes the topmost position where it fits, and the leftmost one on a tie. */

export interface TileSize {
  /** Number of columns covered. */
  span: number;
  height: number;
}

export interface TilePlace {
  column: number;
  top: number;
}

/** Offsets that differ by at most one pixel count as equal. */
const tolerance = 1.0000000001;

export function packTiles(tiles: readonly TileSize[], columns: number, gap: number) {
  const tops = Array.from({ length: columns }, () => 0);
  const places = tiles.map(({ span, height }) => {
    const width = Math.min(span, columns);
    const place = lowestPlace(tops, width);
    tops.fill(place.top + height + gap, place.column, place.column + width);
    return place;
  });
  return { places, height: Math.max(0, Math.max(...tops) - gap) };
}

function lowestPlace(tops: readonly number[], span: number): TilePlace {
  let best = { column: 0, top: Infinity };
  for (const top of tops) {
    if (best.top - top < tolerance) continue;
    const column = tops.findIndex(
      (_, start) =>
        start + span <= tops.length &&
        tops.slice(start, start + span).every((other) => other - top < tolerance),
    );
    if (column >= 0) best = { column, top };
  }
  return best;
}
