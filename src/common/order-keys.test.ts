/*
 * Pins the exact keys for open, adjacent and extreme bounds, then the errors for bad bounds, and
 * finally the order of a list after many insertions.
 */
import { expect, test } from 'vitest';
import { firstKeys, keyBetween } from './order-keys.ts';

// The first character sets the length of the integer part, so "az" carries over to the longer
// "b00". At the smallest and largest integers only a fraction can still be added.
test.each([
  [null, null, 'a0'],
  ['a0', null, 'a1'],
  ['az', null, 'b00'],
  ['Zz', null, 'a0'],
  [null, 'a0', 'Zz'],
  [null, 'Z0', 'Yzz'],
  [null, 'a0V', 'a0'],
  ['a0', 'a1', 'a0V'],
  ['a0V', 'a1', 'a0l'],
  ['a0', 'b00', 'a1'],
  [null, `A${'0'.repeat(26)}V`, `A${'0'.repeat(26)}G`],
  [`z${'z'.repeat(26)}`, null, `z${'z'.repeat(26)}V`],
])('the key between %s and %s is %s', (lower, upper, key) => expect(keyBetween(lower, upper)).toBe(key));

// Messages with a capital come from `keyBetween` itself, the others from the library.
test.each([
  ['a1', 'a0', 'Second order key must be greater than the first: a1, a0'],
  ['a0', 'a0', 'Second order key must be greater than the first: a0, a0'],
  ['a1!', null, 'Invalid order key: a1!'],
  ['a10', null, 'invalid order key: a10'],
  ['b0', null, 'invalid order key: b0'],
  ['10', null, 'invalid order key head: 1'],
  [`A${'0'.repeat(26)}`, null, `invalid order key: A${'0'.repeat(26)}`],
])('%s and %s are rejected', (lower, upper, message) =>
  expect(() => keyBetween(lower, upper)).toThrow(message),
);

test('keys stay ordered after many insertions at any position', () => {
  const keys = firstKeys(3);
  expect(keys).toEqual(['a0', 'a1', 'a2']);
  expect(firstKeys(-1)).toEqual([]);
  for (let i = 0; i < 2000; i++) {
    // Every third key goes to a varying position, the end included. The others go to the front or
    // to index 2, where the same gap keeps narrowing.
    const at = i % 3 === 0 ? (i * 7919) % (keys.length + 1) : Math.min(i % 5, 1) * 2;
    keys.splice(at, 0, keyBetween(keys[at - 1] ?? null, keys[at] ?? null));
  }
  for (let i = 1; i < keys.length; i++) expect(keys[i - 1]! < keys[i]!).toBe(true);
});
