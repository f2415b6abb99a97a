/**
 * Text keys that keep items in the user's order; sorted by `<`, never by locale. A key is a whole number, whose first
 * letter tells its length ("a0", "a1" … "az", "b00"; "Zz" lies below "a0"), and digits of a fraction behind it.
 */
const digits = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz';
const smallest = `A${'0'.repeat(26)}`;

/** A key between the two, where null stands for the open end. Null when the keys on that side are used up. */
export function keyBetween(lower: string | null, upper: string | null): string | null {
  if (lower !== null) validate(lower);
  if (upper !== null) validate(upper);
  if (lower !== null && upper !== null) requireAscending(lower, upper);
  if (lower === null) return upper === null ? 'a0' : keyBefore(upper);
  if (upper === null) return keyAfter(lower);
  const [whole, fraction] = split(lower);
  const [upperWhole, upperFraction] = split(upper);
  if (whole === upperWhole) return whole + midpoint(fraction, upperFraction);
  const next = step(whole, 1);
  if (next === null) return null;
  return next < upper ? next : whole + midpoint(fraction, null);
}

/** That many ascending keys, for a list that is numbered afresh. */
export function firstKeys(count: number): string[] {
  const keys: string[] = [];
  for (let key = 'a0'; keys.length < count; key = keyAfter(key)) keys.push(key);
  return keys;
}

function keyBefore(key: string): string | null {
  const [whole, fraction] = split(key);
  if (whole === smallest) return whole + midpoint('', fraction);
  return fraction ? whole : step(whole, -1);
}

function keyAfter(key: string): string {
  const [whole, fraction] = split(key);
  return step(whole, 1) ?? whole + midpoint(fraction, null);
}

function wholeLength(head: string): number {
  if (head >= 'a' && head <= 'z') return head.charCodeAt(0) - 'a'.charCodeAt(0) + 2;
  if (head >= 'A' && head <= 'Z') return 'Z'.charCodeAt(0) - head.charCodeAt(0) + 2;
  throw new Error(`Invalid order key head: ${head}`);
}

function split(key: string): [whole: string, fraction: string] {
  const length = wholeLength(key.charAt(0));
  if (length > key.length) throw new Error(`Invalid order key: ${key}`);
  return [key.slice(0, length), key.slice(length)];
}

function validate(key: string): void {
  const [, fraction] = split(key);
  if (key === smallest || fraction.endsWith('0') || /[^\dA-Za-z]/.test(key))
    throw new Error(`Invalid order key: ${key}`);
}

function requireAscending(lower: string, upper: string): void {
  if (lower >= upper) throw new Error(`Second order key must be greater than the first: ${lower}, ${upper}`);
}

/** The next whole number up (1) or down (-1); null at the end of the range. */
function step(whole: string, direction: 1 | -1): string | null {
  const [wrapsAt, wrapsTo] = direction === 1 ? ['z', '0'] : ['0', 'z'];
  const rest = whole.slice(1);
  const kept = rest.replace(new RegExp(`${wrapsAt}+$`), '');
  const wrapped = wrapsTo.repeat(rest.length - kept.length);
  if (kept) {
    const last = digits.indexOf(kept.at(-1)!);
    return whole.charAt(0) + kept.slice(0, -1) + digits.charAt(last + direction) + wrapped;
  }
  const head = whole.charAt(0);
  if (head === (direction === 1 ? 'z' : 'A')) return null;
  if (head === (direction === 1 ? 'Z' : 'a')) return direction === 1 ? 'a0' : 'Zz';
  const newHead = String.fromCharCode(head.charCodeAt(0) + direction);
  return newHead + wrapsTo.repeat(wholeLength(newHead) - 1);
}

/** Digits of a fraction between the two; null stands for 1. */
function midpoint(lower: string, upper: string | null): string {
  if (upper !== null) {
    let same = 0;
    while (same < upper.length && (lower[same] ?? '0') === upper[same]) same++;
    if (same > 0) return upper.slice(0, same) + midpoint(lower.slice(same), upper.slice(same));
  }
  const low = lower ? digits.indexOf(lower.charAt(0)) : 0;
  const high = upper ? digits.indexOf(upper.charAt(0)) : digits.length;
  if (high - low > 1) return digits.charAt(Math.floor((low + high + 1) / 2));
  if (upper && upper.length > 1) return upper.charAt(0);
  return digits.charAt(low) + midpoint(lower.slice(1), null);
}
