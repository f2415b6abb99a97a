/** Where each tile of a grid goes: the lowest place that has room, and of several the leftmost. */

export interface TileSize {
  /** Columns that it covers. */
  span: number;
  height: number;
}

export interface TilePlace {
  column: number;
  top: number;
}

/** Tops that differ by no more count as equally high. */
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
