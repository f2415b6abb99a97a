import { expect, test } from 'vitest';
import { fromSeconds, parseDateTime } from '../../values/time.ts';
import { countryFlag, formatDate, getTimeText } from './display-text.ts';

test.each([
  [null, '00:00:00'],
  [1999, '00:00:01'],
  [3_661_000, '01:01:01'],
  [359_999_999, '99:59:59'],
  [360_000_000, '99:59:59'],
])('a run time of %s ms is shown as %s', (ms, text) => expect(getTimeText(ms)).toBe(text));

test.each([
  ['de', '🇩🇪'],
  ['US', '🇺🇸'],
  ['USA', 'USA'],
  ['T1', 'T1'],
  ['', ''],
])('the flag of %j is %j', (code, flag) => expect(countryFlag(code)).toBe(flag));

test('dates are local, and an out-of-range time gives an empty string', () => {
  expect(formatDate(parseDateTime('2025-03-04 00:30')!)).toBe('2025-03-04');
  expect(formatDate(fromSeconds(1e15))).toBe('');
});
