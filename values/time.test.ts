/*
 * Checks parsing and formatting of times to the microsecond, including offsets, early years and
 * negative values.
 */
import { expect, test } from 'vitest';
import { isoText, parseDateTime, spanText } from './time.ts';

// Digits past the sixth are cut, and 08:30 at +08:00 becomes 00:30 UTC. The 1969 case is -1
// microsecond, which rounds down to -1 ms plus 999.
test.each([
  ['2024-05-01T08:30:00Z', '2024-05-01T08:30:00.000Z'],
  ['2024-05-01 08:30:00.000001', '2024-05-01T08:30:00.000001'],
  ['2024-05-01T08:30:00.123456789+08:00', '2024-05-01T00:30:00.123456Z'],
  ['2024-05-01', '2024-05-01T00:00:00.000'],
  ['0001-01-01T00:00:00Z', '0001-01-01T00:00:00.000Z'],
  ['1969-12-31T23:59:59.999999Z', '1969-12-31T23:59:59.999999Z'],
])('%s reads as %s', (source, text) => {
  const time = parseDateTime(source);
  expect(time && isoText(time)).toBe(text);
});

test('an invalid date parses as null', () => {
  for (const text of ['', 'yesterday', '2024-05', '08:30']) expect(parseDateTime(text)).toBeNull();
});

// Hours do not roll over into days: 86,400 seconds give 24:00:00.
test.each([
  [86_400e6, '24:00:00.000000'],
  [-1e6, '-0:00:01.000000'],
  [61_000_001, '0:01:01.000001'],
])('formats a duration of %d microseconds', (us, text) => expect(spanText(us)).toBe(text));
