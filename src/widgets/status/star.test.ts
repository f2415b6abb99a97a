/*
 * Checks the generated path through the numbers in its text: exact corners for a sharp star, and
 * small differences between two nearly equal point counts.
 */
import { expect, test } from 'vitest';
import { starPath } from './star.ts';

const star = { points: 4, innerRadius: 0.5, pointRounding: 0, valleyRounding: 0 };

test('a star without rounding has its corners at the expected coordinates', () => {
  // Without rounding an arc starts and ends on its corner, so the coordinates after each `L` are
  // the corners themselves.
  const corners = starPath({ ...star, innerRadius: Math.SQRT1_2 }).match(/(?<=L)[\d.]+ [\d.]+/g);
  // With this inner radius the star is a square rotated by 45 degrees.
  expect(corners).toEqual([
    '50.00 0.00', '75.00 25.00', '100.00 50.00', '75.00 75.00',
    '50.00 100.00', '25.00 75.00', '0.00 50.00', '25.00 25.00',
  ]); // prettier-ignore
});

test('the outline changes continuously with the number of points', () => {
  const numbers = (path: string) => path.match(/[\d.]+/g)!.map(Number);
  const round = { ...star, innerRadius: 0.8, pointRounding: 0.5 };
  const before = numbers(starPath({ ...round, points: 5 }));
  const after = numbers(starPath({ ...round, points: 5.001 }));
  // The path for 5.001 points is longer, as it has a barely grown sixth point at its end. Only the
  // numbers that both have are compared.
  before.forEach((value, index) => expect(Math.abs(value - after[index]!)).toBeLessThan(0.5));
});
