/*
 * Pins the exact texts for dates, prices, time left, expiry and traffic reset, with a fixed
 * current time passed in so that the real clock has no influence.
 */
import { expect, test } from 'vitest';
import { parseDateTime } from '../../../values/time.ts';
import { expiryText, formatXbDate, formatYuan, remainingText, resetText } from './format.ts';

const at = (text: string) => parseDateTime(text)!;
const now = at('2025-07-05 08:00');

test('dates and prices', () => {
  const dates = ['2025-03-05 23:59', '0999-12-01', '2025-03-05 23:59Z'].map((text) => formatXbDate(at(text)));
  expect(dates).toEqual(['2025-03-05', '999-12-01', '2025-03-05']);
  expect([0, 12.5, 9.999].map(formatYuan)).toEqual(['¥0.00', '¥12.50', '¥10.00']);
});

// Hours round up and days round down: 90 minutes give 2 hours, while one minute short of two days
// gives 1 day.
test.each([
  ['2025-07-01 08:00', '剩余0小时'],
  ['2025-07-05 08:00:01', '剩余1小时'],
  ['2025-07-05 09:30', '剩余2小时'],
  ['2025-07-06 08:00', '剩余1天'],
  ['2025-07-07 07:59', '剩余1天'],
])('the time left until %s is %s', (until, text) => {
  expect(remainingText(at(until), now)).toBe(text);
});

// An expiry equal to the current time already counts as expired.
test.each([
  [null, '长期有效'],
  [now, '已过期 2025-07-05 08:00'],
  [at('2025-07-15 09:05'), '到期 2025-07-15 09:05（剩余10天）'],
])('expiry line %#', (expiredAt, text) => {
  expect(expiryText({ expiredAt }, now)).toBe(text);
});

test.each([
  [at('2025-07-08 00:05'), 15, '流量重置 每月8号00:05分（剩余2天）'],
  [null, 15, '流量重置 每月 15 号'],
  [null, null, null],
])('reset line %#', (nextResetAt, resetDay, text) => {
  expect(resetText({ nextResetAt, resetDay }, now)).toBe(text);
});
