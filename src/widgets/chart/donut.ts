/** Geometry of the donut chart. */

interface Slice {
  value: number;
}

/** Adds 1 so that a zero slice stays visible. */
const visible = ({ value }: Slice) => value + 1;

/** Interpolates the values geometrically: halfway from 10 to 1000 is 100. */
export function donutValues(from: readonly Slice[], to: readonly Slice[], progress: number): number[] {
  if (from.length !== to.length) return to.map(visible);
  return to.map((slice, index) => {
    const start = visible(from[index]!);
    return start * (visible(slice) / start) ** progress;
  });
}

/** Angles in radians, clockwise from three o'clock. The round ends of the arcs need gaps between them. */
export function donutArcs(values: readonly number[], radius: number, width: number) {
  const gap = 2 * Math.asin(Math.min(1, width / (2 * radius))) * 1.2;
  const total = values.reduce((sum, value) => sum + value, 0);
  const free = Math.max(0, 2 * Math.PI - values.length * gap);
  let start = gap / 2 - Math.PI / 2;
  return values.map((value) => {
    const arc = { start, length: (free * value) / total };
    start += arc.length + gap;
    return arc;
  });
}
