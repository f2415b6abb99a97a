/*
 * Sends messages through `encode` and then `decode`, and expects an equal message back. The cases
 * cover the values and keys that the format has to treat specially, and a last test checks that
 * unsupported objects throw.
 */
import { expect, test } from 'vitest';
import { decode, encode } from './codec.ts';

const long = 'Lumvane 🇭🇰 '.repeat(700);

test.each<[string, object]>([
  ['plain data', { id: 1, list: [null, true, 1.5, 'a'], nested: { a: [{}] } }],
  ['64-bit numbers', { id: 300000000000000001n, list: [-1n] }],
  ['bytes', { a: new Uint8Array([1, 2, 3]), b: [new Uint8Array(), new Uint8Array([255])] }],
  ['long strings together with bytes', { text: long, bytes: new Uint8Array([7]) }],
  ['keys reserved by the format', { $int: 'x', $$int: { $text: [1, 2] }, $bytes: 1n }],
  ['a byte order mark', { text: `\ufeff${long}` }],
  ['half a surrogate pair', { text: `${long}\ud800` }],
  ['__proto__ and constructor keys', JSON.parse('{"__proto__": {"a": 1}, "constructor": 2}') as object],
])('round trip: %s', (_what, message) => {
  const frame = encode(message);
  expect(decode(frame)).toEqual(message);
  // `Buffer.from` copies the frame, often into a shared pool where it does not start at offset 0.
  // This checks that `decode` respects the view's offset.
  if (frame instanceof Uint8Array) expect(decode(Buffer.from(frame))).toEqual(message);
});

test('values that the format cannot represent are rejected, not altered', () => {
  for (const value of [new Map(), new Set(), new Date()])
    expect(() => encode({ value })).toThrow('cannot cross');
});
