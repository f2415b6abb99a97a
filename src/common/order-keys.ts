/** Fractional index keys ("a0", "a0V", "a1" …) that keep items in the user's order. Compare with `<`, never by locale. */
import { generateKeyBetween, generateNKeysBetween } from 'fractional-indexing';

/** A key between the two; null is an open end. Throws for corrupt keys and for bounds that do not ascend. */
export function keyBetween(lower: string | null, upper: string | null): string {
  // The library swaps reversed bounds and accepts invalid characters. Throw instead, so callers renumber the list.
  for (const key of [lower, upper])
    if (key !== null && /[^\dA-Za-z]/.test(key)) throw new Error(`Invalid order key: ${key}`);
  if (lower !== null && upper !== null && lower >= upper)
    throw new Error(`Second order key must be greater than the first: ${lower}, ${upper}`);
  return generateKeyBetween(lower, upper);
}

/** Returns `count` ascending keys, for renumbering a list. */
export const firstKeys = (count: number): string[] =>
  count > 0 ? generateNKeysBetween(null, null, count) : [];
