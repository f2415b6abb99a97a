/*
 * Checks the geometry of both charts as plain numbers and path strings, without rendering
 * anything.
 */
import { expect, test } from 'vitest';
import { donutArcs, donutValues } from './donut.ts';
import { linePath, normalized, pointsBetween } from './line.ts';

const slices = (...values: number[]) => values.map((value) => ({ value }));

test('slices are interpolated geometrically, and a zero slice stays visible', () => {
  // Each value gets 1 added first, so 9 to 999 runs from 10 to 1000, and halfway is 10 * 100 **
  // 0.5 = 100.
  const [grown, empty] = donutValues(slices(9, 0), slices(999, 0), 0.5);
  expect(grown).toBeCloseTo(100);
  expect(empty).toBe(1);
  // Lists of different length are not interpolated: even progress 0 gives the final 4 + 1 and 5 +
  // 1.
  expect(donutValues(slices(1), slices(4, 5), 0)).toEqual([5, 6]);
});

test('arcs and gaps fill the ring', () => {
  const arcs = donutArcs([1, 3], 50, 10);
  expect(arcs[1]!.length / arcs[0]!.length).toBeCloseTo(3);
  const gap = arcs[1]!.start - arcs[0]!.start - arcs[0]!.length;
  expect(arcs[0]!.length + arcs[1]!.length + 2 * gap).toBeCloseTo(2 * Math.PI);
  // The 0.1 is width / (2 * radius), here 10 / 100.
  expect(gap).toBeCloseTo(2 * Math.asin(0.1) * 1.2);
});

test('a line spans its box from the smallest to the largest sample', () => {
  const points = normalized([{ x: 5, y: 10 }, { x: 6, y: 30 }, { x: 7, y: 20 }]); // prettier-ignore
  expect(linePath(points)).toBe('M0 70Q50 0 75 17.5L100 35');
  expect(linePath(normalized([{ x: 1, y: 4 }, { x: 2, y: 4 }]))).toBe('M0 70L100 70'); // prettier-ignore
  expect(linePath([])).toBe('');
  expect(pointsBetween([{ x: 0, y: 0 }], points, 0.5)).toEqual([{ x: 0, y: 0 }, ...points.slice(1)]);
});
