/*
 * Pins down what the YAML reader accepts and the exact text the writer produces. The reading tests
 * feed in source text and compare plain data, covering number rules, bracket indentation and the
 * limits on aliases and merges. The writing test compares a whole output string. The last group
 * ties both halves together by reading back what was written, and also passes it to js-yaml
 * directly under YAML 1.1 rules.
 */
import { load, YAML11_SCHEMA } from 'js-yaml';
import { describe, expect, test } from 'vitest';
import { readYaml, writeYaml } from './yaml.ts';

test('reads YAML as found in subscriptions: merge keys, duplicate keys, custom tags, large integers', () => {
  const source = `
base: &base { type: ss, port: 443 }
proxies:
  - { <<: *base, name: A, password: 0123, port: 8443 }
  - { <<: *base, name: B, password: 12345678901234567890 }
  - { name: !tag C, up: 1.10, on: no, at: 12:30:45, off: ~, empty: }
  - { name: !<str> 0123, password: !!str 12345678901234567890, key: !str 1, port: !!int 443, id: !!int 08 }
name: first
name: last`;
  // A plain number must round-trip: 0123 would come back as 123, so it stays a string, while the
  // 20-digit password becomes a bigint. An explicit !!int on 08 doesn't force a conversion either.
  expect(readYaml(source)).toEqual({
    base: { type: 'ss', port: 443 },
    proxies: [
      { type: 'ss', name: 'A', password: '0123', port: 8443 },
      { type: 'ss', name: 'B', password: 12345678901234567890n, port: 443 },
      { name: 'C', up: '1.10', on: 'no', at: '12:30:45', off: null, empty: null },
      { name: '0123', password: '12345678901234567890', key: '1', port: 443, id: '08' },
    ],
    name: 'last',
  });
  expect(readYaml('')).toBeNull();
  expect(() => readYaml('a: [')).toThrow();
});

test('lines in brackets may have any indentation, and other text keeps its own', () => {
  const source = `
groups:
  - name: A [1]
    proxies: [
<"a]", it's, b c, # ]
<{"d":"}",
<e: 'f
<{' }
<]
    script: |
      x: [
       "
      ]
    note: "x: [
      y"
  - {
<name: B
<}
rules: [
<a, b
<] # end
last: 1`;
  // The low variant leaves the marked lines in column 0, and the high one puts them six spaces in,
  // deeper than the keys.
  const [low, high] = ['', '      '].map((indentation) => source.replaceAll('<', indentation));
  expect(readYaml(low!)).toEqual(readYaml(high!));
});

describe('aliases and merges', () => {
  const times = (count: number, item: (i: number) => string) =>
    Array.from({ length: count }, (_, i) => item(i));
  const list = (count: number, item: (i: number) => string) => `[${times(count, item).join()}]`;
  const keys = (count: number) => `{${times(count, (i) => `k${i}: 1`).join()}}`;
  // Each level repeats the previous one nine times, so a9 stands for 9^9, about 387 million
  // scalars, from a few hundred characters.
  const nested = `a0: &a0 x\n${times(9, (i) => `a${i + 1}: &a${i + 1} ${list(9, () => `*a${i}`)}\n`).join('')}`;

  test.each([
    ['nested aliases', nested, 'too large'],
    ['nested aliases as the key of a tagged map', `${nested}b: !tag { *a9 : 1 }`, 'must be a scalar'],
    ['a long string, repeated', `a: &a ${'x'.repeat(20_000)}\nb: ${list(20_000, () => '*a')}`, 'too large'],
    ['a list that contains itself', 'a: &a [*a]', 'too large'],
    ['a large map, merged many times', `a: &a ${keys(20_000)}\nb: ${list(20_000, () => '{<<: *a}')}`, 'merge keys'],
  ])('are rejected: %s', (_what, source, message) => expect(() => readYaml(source)).toThrow(message)); // prettier-ignore

  test('are read in a large subscription', () => {
    // Stays below both limits: 5000 proxies merge 100,000 keys, and 200 groups share 5000 names,
    // counted at up to 39 each, about 39 million.
    const source = `
base: &base ${keys(20)}
names: &names ${list(5000, (i) => `Hong Kong ${i} IPLC`)}
proxies: ${list(5000, (i) => `{ <<: *base, name: ${i} }`)}
proxy-groups: ${list(200, () => '{ proxies: *names }')}`;
    expect(readYaml(source)).toHaveProperty('proxy-groups.199.proxies.4999', 'Hong Kong 4999 IPLC');
  });
});

test('writes the canonical format', () => {
  const value = {
    mode: 'rule',
    port: 7890,
    list: [],
    map: {},
    none: null,
    names: ['a "b"', ''],
    proxies: [{ name: 'A', nested: [['x'], { z: true }] }],
    text: 'one\ntwo\n',
    open: 'one\ntwo',
    '10': 1,
    'a: b': 2,
  };
  // JavaScript lists integer-like keys first, so "10" leads although it was added near the end.
  expect(writeYaml(value)).toBe(`"10": 1
mode: "rule"
port: 7890
list: []
map: {}
none: null
names:
  - "a \\"b\\""
  - ""
proxies:
  - name: "A"
    nested:
      - - "x"
      - z: true
text: |
  one
  two
open: |-
  one
  two
"a: b": 2
`);
});

describe('strings survive a round trip', () => {
  // The last text has 2000 characters, which as a key takes the explicit "? " form.
  const texts = [
    '"Fast" nodes', "'a", '`a', '!a', '0x10', '?', '? a', '- a', 'a #b', 'a:', 'a: b', '#', '<<', 'NULL', '1e3',
    ' a ', '\n', 'a\n\n', '  a\nb', 'a\r\nb', '\ta\nb', 'a\n  \n', 'a\n \nb', '\u0001', '\u0085', '\u2028', '\ufeffa',
    '\ud800', '🇭🇰 香港', '.5', '=', '-1', '+1', '12:30', '---', '...', 'a\n---\nb', '__proto__', '"', '\\',
    'NO', 'on', 'y', '.inf', '--- a', '$kind', 'a.example,'.repeat(200),
  ]; // prettier-ignore
  test.each(texts)('%j', (text) => {
    const value = { [text]: [text, { a: text }], plain: text };
    expect(readYaml(writeYaml(value))).toEqual(value);
    expect(readYaml(writeYaml(text))).toEqual(text);
    // In YAML 1.1 an unquoted NO or on is a boolean, so missing quotes would show up here.
    if (text !== '__proto__') expect(load(writeYaml(value), { schema: YAML11_SCHEMA })).toEqual(value);
  });
});
