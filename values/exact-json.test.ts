/*
 * Checks that integers beyond 2^53 keep every digit through `parseJson` and `writeJson`, and that
 * duplicate keys and errors come out alike whichever of its two parsers `parseJson` picks.
 */
import { expect, test } from 'vitest';
import { parseJson, writeJson } from './exact-json.ts';

test('large integers keep their digits, and strings that look like them stay strings', () => {
  const source =
    '{"id":300000000000000001,"text":"300000000000000001","list":[-9223372036854775808,1.5,2],"m":"\\u00005"}';
  const value = {
    id: 300000000000000001n,
    text: '300000000000000001',
    list: [-9223372036854775808n, 1.5, 2],
    m: '\u00005',
  };
  expect(parseJson(source)).toEqual(value);
  expect(parseJson(writeJson(value))).toEqual(value);
  expect(writeJson({ map: new Map([['a', 1n]]), set: new Set(['b']) })).toBe('{"map":{"a":1},"set":["b"]}');
});

// Each form puts different characters before the digits, as `parseJson` picks its parser by them.
// A double would round 9007199254740993, which is 2^53 + 1, to 9007199254740992.
test.each(['%s', ' %s', '[%s]', '[1, %s]', '{"a":%s}', '{"a": [\n-%s]}'])(
  'a large integer keeps its digits in any position: %j',
  (form) => {
    const source = form.replace('%s', '9007199254740993');
    expect(writeJson(parseJson(source))).toBe(source.replaceAll(/\s/g, ''));
  },
);

// The one-digit id goes to the built-in parser, the 18-digit one to the lossless parser.
test.each(['1', '300000000000000001'])(
  'duplicate keys and syntax errors are handled alike with the id %s',
  (id) => {
    expect(parseJson(`{"id":${id},"a":1,"a":2}`)).toMatchObject({ a: 2 });
    expect(() => parseJson(`{"id":${id},"password":hidden}`)).toThrow(/^The text is not valid JSON[\w ]*$/);
  },
);
