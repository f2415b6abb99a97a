/*
 * Checks the height and offset arithmetic of the proxies list against fixed pixel values, without
 * rendering a component. Groups get a chosen number of cards named by their index, and the offset
 * tests share one grid of 3 columns and 100 px cards, so each row takes 108 px with its gap.
 */
import { expect, test } from 'vitest';
import { Group, Proxy } from '../../models/proxies.ts';
import {
  getHeaderHeight,
  getItemHeight,
  getScrollToSelectedOffset,
  listLayout,
  offsetToShowHeader,
} from './layout.ts';

const group = (name: string, count: number) =>
  Group({
    type: 'Selector',
    name,
    all: Array.from({ length: count }, (_, i) => Proxy({ name: `${i}`, type: 'Direct' })),
  });
const cards = { columns: 3, height: 100 };

test('heights follow the text scale', () => {
  const heights = (scale: number) => [
    ...(['expand', 'shrink', 'min'] as const).map((type) => getItemHeight(type, scale)),
    getHeaderHeight(scale),
  ];
  expect(heights(1)).toEqual([106, 84, 64, 70]);
  expect(heights(1.4).map(Math.round)).toEqual([135, 106, 78, 88]);
});

test.each([
  ['7', 216],
  ['2', 0],
  ['unknown', 0],
  [null, 0],
])('scroll offset for the selected card %s', (selected, offset) => {
  expect(getScrollToSelectedOffset(group('a', 9), selected, cards)).toBe(offset);
});

test('group offsets account for collapsed and expanded groups', () => {
  const groups = [group('a', 5), group('b', 4), group('c', 0)];
  expect(listLayout(groups, new Set(), cards, 70)).toEqual([0, 78, 156, 234]);
  // Group b has 4 cards and so 2 rows, which moves c from 156 to 156 + 216 = 372. The empty c adds
  // only its header and gap, 78.
  expect(listLayout(groups, new Set(['b', 'c']), cards, 70)).toEqual([0, 78, 372, 450]);
});

test.each([
  { where: 'in view', top: 500, offset: 300 },
  { where: 'cut off above', top: 290, offset: 290 },
  { where: 'far above', top: 0, offset: 0 },
  { where: 'cut off below', top: 850, offset: 344 },
])('scroll offset for a header $where', ({ top, offset }) => {
  // The view spans 300 to 900. A header at 850 ends at 920, so 20 px are hidden, and 24 px of
  // spare room give 300 + 20 + 24 = 344.
  expect(offsetToShowHeader(top, 70, { top: 300, height: 600 })).toBe(offset);
});
