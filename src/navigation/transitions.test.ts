/*
 * Checks where a 200 by 150 popup lands in a 400 by 800 area.
 */
import { expect, test } from 'vitest';
import { placePopup } from './transitions.ts';

// In the second case, left is min(400 - 200, 200 - 16) = 184 and top is min(790 - 8, 650 - 16) =
// 634.
test.each([
  { name: 'with its corner at the control', control: { right: 300, top: 100 }, left: 100, top: 92 },
  { name: 'away from the right and lower edges', control: { right: 400, top: 790 }, left: 184, top: 634 },
  { name: 'inside the left and upper edges', control: { right: 40, top: 0 }, left: 0, top: 0 },
])('a popup is placed $name', ({ control, left, top }) => {
  const place = placePopup(control as DOMRect, { width: 200, height: 150 }, { width: 400, height: 800 });
  expect(place).toEqual({ left, top });
});
