import { expect, test } from 'vitest';
import { batch, firstNonBlank, toggle } from './collections.ts';
import { FixedList } from './fixed-list.ts';

test('toggle does not mutate the set', () => {
  const set = new Set(['a']);
  expect(toggle(set, 'b')).toEqual(new Set(['a', 'b']));
  expect(toggle(set, 'a')).toEqual(new Set());
  expect(set).toEqual(new Set(['a']));
});

test.each([
  [0, []],
  [1, [1]],
  [200, [100, 100]],
  [250, [100, 100, 50]],
])('%i items are split into %j', (length, sizes) =>
  expect(batch(Array.from({ length })).map((part) => part.length)).toEqual(sizes),
);

test('firstNonBlank returns the first non-blank string, trimmed', () => {
  expect(firstNonBlank('  ', null, ' a ', 'b')).toBe('a');
  expect(firstNonBlank(undefined, ' ')).toBe('');
});

test('a bounded list keeps its newest items and leaves older copies unchanged', () => {
  const full = new FixedList(3, [1, 2, 3, 4]);
  expect(full.with(5).list).toEqual([3, 4, 5]);
  expect(full.list).toEqual([2, 3, 4]);
  expect(new FixedList<number>().with(1).with(2, 3).list).toEqual([1, 2, 3]);
});
