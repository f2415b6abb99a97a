/*
 * Pins the edges of the card texts: where speed units and decimals change, what counts as a
 * leading flag, and where an expiry warning starts, turns urgent and ends.
 */
import { expect, test } from 'vitest';
import { expiryTexts, formatSpeed, splitFlag } from './card-texts.ts';

// 124,950 bytes are 999.6 Kbps, still below the switch to Mbps, and round to 1000.
test.each([
  [0, '0 Kbps'],
  [150, '1 Kbps'],
  [124_950, '1000 Kbps'],
  [125_000, '1.0 Mbps'],
  [1_250_000, '10.0 Mbps'],
  [12_500_000, '100 Mbps'],
])('%d bytes per second read %s', (bytes, text) => {
  const { value, unit } = formatSpeed(bytes);
  expect(`${value} ${unit}`).toBe(text);
});

test.each([
  ['🇯🇵 Tokyo 01', '🇯🇵', 'Tokyo 01'],
  ['🇯🇵', '🇯🇵', '🇯🇵'],
  ['🇯P', null, '🇯P'],
  ['Tokyo 🇯🇵', null, 'Tokyo 🇯🇵'],
])('splits the flag off %s', (text, flag, name) => {
  expect(splitFlag(text)).toEqual({ flag, name });
});

const hour = 3600;

// Hours round up from whole minutes: 30 seconds short of 24 hours is 1439 minutes, so 24. A null
// warning reads as undefined twice.
test.each([
  [8 * 24 * hour, undefined, undefined],
  [8 * 24 * hour - 1, '套餐即将到期 · 仅剩 7 天', 'soon'],
  [72 * hour + 1, '套餐即将到期 · 仅剩 3 天', 'soon'],
  [72 * hour, '套餐即将到期 · 仅剩 3 天', 'urgent'],
  [24 * hour - 30, '套餐即将到期 · 仅剩 24 小时', 'urgent'],
  [1.5 * hour, '套餐即将到期 · 仅剩 2 小时', 'urgent'],
  [30, '套餐即将到期 · 仅剩 1 小时', 'urgent'],
  [0, '套餐已过期', 'expired'],
])('with %d seconds left the warning is %s', (seconds, title, level) => {
  const warning = expiryTexts(seconds * 1000);
  expect([warning?.title, warning?.level]).toEqual([title, level]);
});
