/** Geometry of the line chart. The line uses the top 70 units of a 100 by 100 box. */

export interface Point {
  x: number;
  y: number;
}

/** Scales both axes to the range 0 to 1. */
export function normalized(points: readonly Point[]): Point[] {
  const scaleX = scaleOf(points.map(({ x }) => x));
  const scaleY = scaleOf(points.map(({ y }) => y));
  return points.map(({ x, y }) => ({ x: scaleX(x), y: scaleY(y) }));
}

function scaleOf(values: readonly number[]) {
  const least = Math.min(...values);
  const range = Math.max(...values) - least;
  return (value: number) => (range > 0 ? (value - least) / range : 0);
}

/** Interpolates the points. One that is missing from `from` starts at its final position. */
export function pointsBetween(from: readonly Point[], to: readonly Point[], progress: number): Point[] {
  return to.map((point, index) => {
    const start = from[index] ?? point;
    return {
      x: start.x + (point.x - start.x) * progress,
      y: start.y + (point.y - start.y) * progress,
    };
  });
}

/** Returns an SVG path of quadratic curves between the midpoints, with the samples as control points. */
export function linePath(points: readonly Point[]): string {
  const [first, ...rest] = points.map(({ x, y }) => ({ x: x * 100, y: (1 - y) * 70 }));
  if (!first) return '';
  const last = rest.pop() ?? first;
  const curves = rest.map((point, index) => {
    const next = rest[index + 1] ?? last;
    return `Q${text(point)} ${text({ x: (point.x + next.x) / 2, y: (point.y + next.y) / 2 })}`;
  });
  return `M${text(first)}${curves.join('')}L${text(last)}`;
}

const text = ({ x, y }: Point) => `${+x.toFixed(2)} ${+y.toFixed(2)}`;
