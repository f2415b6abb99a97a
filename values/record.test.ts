/*
 * Runs one sample record, with many kinds of field, through reading, writing, string form, errors
 * and equality. JSON text passes through `parseJson` to `Sample.read`, and returns through
 * `writeJson`, which finds the declaration again by the value's `$kind`. Declaring a record
 * registers its name, and a second record of the same name throws, so the names declared here must
 * stay distinct.
 */
import { expect, test } from 'vitest';
import { equal } from './equal.ts';
import { parseJson, writeJson } from './exact-json.ts';
import {
  bool, choice, dateTime, duration, int, int64, json, list, map, real, record, set, text, textOf,
} from './record.ts'; // prettier-ignore

const Tone = choice('Tone', { low: 'low-key', high: 2 });
const Inner = record('TestInner', { name: text.or('x'), level: int.or(1) });
const Sample = record('TestSample', {
  id: int64,
  tone: Tone.or('low'),
  names: list(text).or([]),
  tags: set(text).or(new Set<string>()),
  hosts: map(text).or(new Map()),
  inner: Inner.lenient(Inner()),
  at: dateTime.or(null),
  span: duration.or(0),
  size: real.or(0),
  any: json.or(null),
  isOn: bool.or(false).as('on'),
  password: text.or('').secret(),
});

test('a record is read, written and read again without loss', () => {
  // `tone` 2 maps back to `high`, `level` 3.7 is truncated to 3, the second `b` disappears in the
  // set, and `more`, which no field declares, is ignored.
  const source = `{"id":300000000000000001,"tone":2,"names":["a","b"],"tags":["b","a","b"],"hosts":{"h":"1"},
    "inner":{"level":3.7},"at":"2024-05-01T08:30:00.000001Z","span":1000000,"size":2,"any":{"x":[1]},"on":true,"more":1}`;
  const value = Sample.read(parseJson(source));
  expect(value).toMatchObject({
    id: 300000000000000001n,
    tone: 'high',
    inner: { name: 'x', level: 3 },
    isOn: true,
  });
  expect(equal(Sample.read(parseJson(writeJson(value))), value)).toBe(true);
  expect(textOf(value)).toBe(
    'TestSample(id: 300000000000000001, tone: Tone.high, names: [a, b], tags: {b, a}, hosts: {h: 1}, ' +
      'inner: TestInner(name: x, level: 3), at: 2024-05-01 08:30:00.000001Z, span: 0:00:01.000000, size: 2.0, ' +
      'any: {x: [1]}, isOn: true)',
  );
});

test('null counts as missing, and a secret is never written or shown', () => {
  // `names` and `at` have defaults, so null yields `[]` and null without reaching their readers.
  const value = Sample.read({ id: 1, names: null, at: null, password: 'hidden' });
  expect(value.password).toBe('hidden');
  expect(value.names).toEqual([]);
  expect(writeJson(value) + textOf(value)).not.toContain('hidden');
});

// `inner: 5` fails although the field is lenient, because 5 is not an object at all. The number
// 2^53 is refused because 2^53 + 1 rounds to it, so the digits are in doubt. A missing `id`
// reaches its reader, as it has no default.
test.each([
  [{}, 'id', 'expected a number with all its digits, got undefined'],
  [{ id: 2 ** 53 }, 'id', 'expected a number with all its digits, got 9007199254740992'],
  [{ id: 1, tone: 'loud' }, 'tone', '`loud` is not one of the supported values: low-key, 2'],
  [{ id: 1, names: ['a', 1] }, 'names', 'expected a string, got 1'],
  [{ id: 1, inner: 5 }, 'inner', 'expected an object for TestInner, got 5'],
  [{ id: 1, on: 1 }, 'on', 'expected true or false, got 1'],
  [{ id: 1, on: 'hidden' }, 'on', 'expected true or false, got a string'],
  [{ id: 1, password: 12345 }, 'password', 'this secret cannot be read'],
  [{ id: 1, span: Infinity }, 'span', 'expected a number, got Infinity'],
])('the error for an invalid document names the path: %j', (source, path, message) => {
  const hasText = (error: unknown) => String(error) === `${path}: ${message}`;
  expect(() => Sample.read(source)).toThrowError(expect.objectContaining({ path, message }) as Error);
  expect(() => Sample.read(source)).toThrowError(expect.toSatisfy(hasText) as Error);
});

test('equality compares kind and content; order matters for maps but not for sets', () => {
  const a = Sample({ id: 1n, tags: new Set(['a', 'b']), hosts: new Map([['x', '1'], ['y', '2']]) }); // prettier-ignore
  const b = Sample({ id: 1n, tags: new Set(['b', 'a']), hosts: new Map(a.hosts) });
  expect(equal(a, b)).toBe(true);
  // Only the order of `x` and `y` differs here; `equal` walks both maps in step and stops at the
  // first differing key.
  expect(equal(a, { ...b, hosts: new Map([...b.hosts].toReversed()) })).toBe(false);
  expect(equal(a, { ...b, hosts: new Map(b.hosts).set('y', '3') })).toBe(false);
  expect(equal(a, { ...b, names: ['a'] })).toBe(false);
  // `$kind` is compared like any other key, so equal fields under another name do not suffice.
  expect(equal(Inner(), { ...Inner(), $kind: 'Other' })).toBe(false);
});

test('an id has 64 bits at most', () => {
  // 2^63 - 1 is the largest signed value; 2^63 would wrap to -2^63, so the reader rejects it.
  expect(int64.read(2n ** 63n - 1n)).toBe(2n ** 63n - 1n);
  expect(() => int64.read(2n ** 63n)).toThrow('expected a number with all its digits');
});
