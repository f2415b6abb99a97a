/** Outline of a star with rounded points and valleys, as the `d` of an SVG path that fills a box of 100 by 100. */

export interface StarShape {
  /** May be fractional, in which case the last point is only partly grown. */
  points: number;
  /** Radius of the valleys, as a fraction of the radius of the points. */
  innerRadius: number;
  /** Fraction of each edge taken by the rounded corner. The two roundings add up to at most 1. */
  pointRounding: number;
  valleyRounding: number;
  /** In degrees. */
  rotation?: number;
}

interface Place {
  x: number;
  y: number;
}

type Corner = Place & { rounding: number };

export function starPath(shape: StarShape): string {
  const corners = cornersOf(shape);
  const arcs = corners.map((corner, index) =>
    roundCorner(corners.at(index - 1)!, corner, corners[(index + 1) % corners.length]!),
  );
  // Rounding cuts off the tips, so scale the star up to fill its box again.
  const size = 50 / Math.max(...arcs.map(({ reach }) => reach));
  const text = ({ x, y }: Place) => `${(50 + x * size).toFixed(2)} ${(50 + y * size).toFixed(2)}`;
  const lines = arcs.map(({ from, to, radius, isConvex }) => {
    const length = (radius * size).toFixed(2);
    return `L${text(from)}A${length} ${length} 0 0 ${isConvex ? 1 : 0} ${text(to)}`;
  });
  return `M${text(arcs.at(-1)!.to)}${lines.join('')}Z`;
}

/** Returns the corners clockwise around the origin, with the points at radius 1. */
function cornersOf({ points, innerRadius, pointRounding, valleyRounding, rotation = 0 }: StarShape) {
  const corners: Corner[] = [];
  for (let index = 0; index < points; index++) {
    // A partly grown point is scaled by its fraction in both width and height.
    const size = Math.min(1, points - index);
    const radius = innerRadius + (1 - innerRadius) * size;
    corners.push(cornerAt(index + size / 2, radius, pointRounding));
    corners.push(cornerAt(index + size, innerRadius, valleyRounding));
  }
  return corners;

  function cornerAt(step: number, radius: number, rounding: number): Corner {
    const angle = ((step - 0.5) / points) * 2 * Math.PI + (rotation * Math.PI) / 180 - Math.PI / 2;
    return { x: radius * Math.cos(angle), y: radius * Math.sin(angle), rounding };
  }
}

/** Returns the arc tangent to both edges of a corner, and its distance from the centre (`reach`). */
function roundCorner(before: Place, corner: Corner, after: Place) {
  const [a, b] = [before, after].map((next) => ({ x: next.x - corner.x, y: next.y - corner.y })) as [
    Place,
    Place,
  ];
  const [lengthA, lengthB] = [Math.hypot(a.x, a.y), Math.hypot(b.x, b.y)];
  const distance = corner.rounding * Math.min(lengthA, lengthB);
  const cross = a.x * b.y - a.y * b.x;
  const halfAngle = Math.abs(Math.atan2(cross, a.x * b.x + a.y * b.y)) / 2;
  const radius = distance * Math.tan(halfAngle);
  const isConvex = cross < 0;
  const along = (edge: Place, length: number) => ({
    x: corner.x + (edge.x / length) * distance,
    y: corner.y + (edge.y / length) * distance,
  });
  const cut = isConvex ? radius / Math.sin(halfAngle) - radius : 0;
  return {
    from: along(a, lengthA),
    to: along(b, lengthB),
    radius,
    isConvex,
    reach: Math.hypot(corner.x, corner.y) - cut,
  };
}
