/*
 * Guards the hand-stored colours against drift: each entry must equal what the library computes
 * for its key.
 */
import { expect, test } from 'vitest';
import { readyColors } from './ready-colors.ts';
import { computeScheme, type Variant } from './compute-scheme.ts';
import { readyScheme } from './scheme.ts';

test.each([...readyColors.keys()])('the precomputed colours match the computed ones: %s', (key) => {
  // A key such as `123 content true` holds the arguments of `computeScheme` as text.
  const [seed, variant, isDark] = key.split(' ') as [string, Variant, string];
  const source = [Number(seed), variant, isDark === 'true'] as const;
  expect(readyScheme(key)).toEqual(computeScheme(...source));
});
