/*
 * Converts known colours to HSV and back, with opaque and translucent alpha.
 */
import { expect, test } from 'vitest';
import { fromHsv, toHsv } from './hsv.ts';

test.each([
  [0xffff0000, 0, 1, 1],
  [0xff00ff00, 120, 1, 1],
  [0x800000ff, 240, 1, 1],
  [0xffff00ff, 300, 1, 1],
  [0xff808080, 0, 0, 128 / 255],
  [0xff795548, 15.9, 0.405, 0.475],
])('%i has hue %d, saturation %d and value %d, and round-trips', (color, hue, saturation, value) => {
  const hsv = toHsv(color);
  // Precision 0 accepts a difference below 0.5, since the expected hues are rounded.
  expect(hsv.hue).toBeCloseTo(hue, 0);
  expect(hsv.saturation).toBeCloseTo(saturation, 2);
  expect(hsv.value).toBeCloseTo(value, 2);
  // `toHsv` drops the alpha, so it is passed in separately.
  expect(fromHsv(hsv, color >>> 24)).toBe(color);
});
