/*
 * Checks which texts pass as a provider's list and what the resulting set matches. `load` joins
 * `readLines` and `readRuleSet`, and the accepted small lists must match the shared `request`
 * through its host or address. Lists without entries must give a set of size 0, while web pages,
 * messages and lists of another kind must be rejected.
 */
import { expect, test } from 'vitest';
import { readLines } from './list-lines.ts';
import { readRuleSet } from './rule-set.ts';
import type { Subject } from './rules.ts';

/**
 * `readRuleSet` iterates over the portions itself, so an error thrown during that iteration
 * rejects the promise.
 */
const load = (behavior: string, format: string, source: string) =>
  readRuleSet(behavior, readLines(source, format, behavior), { countryOf: () => null });
const request: Subject = {
  host: 'a.site.test',
  port: 443,
  kind: 'HTTPS',
  source: { host: '127.0.0.1', port: 5000 },
  inPort: 7890,
  user: '',
  address: '10.1.2.3',
};

// `*.site.test` becomes the pattern `^[^.]+\.site\.test$`, which `a.site.test` fits.
// `domain-suffix, site.test` needs the trimming and upper-casing in `readCondition`.
test.each([
  ['domain', 'text', '\ufeff# Sites\r\n\r\n// of today\r\nlocalhost\r\n+.site.test\r\n'],
  ['domain', 'text', 'nas\nprinter\n*.site.test\n'],
  ['domain', 'yaml', 'payload:\n- +.site.test\n-\n'],
  ['domain', 'yaml', 'payload:\n- nas\n- two words\n- "1:"\n- +.site.test\n'],
  ['ipcidr', 'text', '10.1.0.0/16\n2001:db8::/32,no-resolve\nan odd line'],
  ['classical', 'text', 'domain-suffix, site.test\nPROCESS-NAME,Some Program\nodd, too'],
  ['classical', 'yaml', `{ "payload": ["AND,((DOMAIN-SUFFIX,site.test),(DST-PORT,443))", { odd: 1 }] }`],
])('a list of the format %s in %s, with comments and an odd line', async (behavior, format, source) => {
  expect((await load(behavior, format, source)).matches(request)).toBe(true);
});

test.each([
  ['text', '# nas\n'],
  ['yaml', 'payload:\n'],
  ['yaml', 'payload:\n# - nas\n# - printer\n'],
  ['yaml', '{ "payload": [] }'],
])('a list without entries in %s: %j', async (format, source) => {
  for (const behavior of ['domain', 'ipcidr', 'classical'])
    expect((await load(behavior, format, source)).size).toBe(0);
});

const html = '<!DOCTYPE html>\n<style>\n.box { color: red }\n</style>\n<p>\nwww.example.test\n</p>\n';
const json = '{\n  "status": "fail",\n  "message": "Your plan has expired."\n}';
const sentences = [
  '404: Not Found',
  'Too many requests',
  '请求过于频繁',
  'Sorry, please sign in at login.test.',
];
test.each(['', ' \n', html, json, 'Forbidden', 'message: payload', ...sentences])(
  'a response that is no list: %j',
  async (page) => {
    for (const behavior of ['domain', 'ipcidr', 'classical'])
      for (const format of ['text', 'yaml'])
        await expect(load(behavior, format, page)).rejects.toThrow(/list/);
  },
);

test.each([
  ['domain', 'DOMAIN-SUFFIX,site.test'],
  ['domain', "payload:\n  - '+.site.test'"],
  ['ipcidr', '+.site.test'],
  ['classical', '+.site.test'],
])('a text with a list of another kind than %s', async (behavior, source) => {
  await expect(load(behavior, 'text', source)).rejects.toThrow(/list/);
});

// An `other` key holds an entry that covers `a.site.test`, so the last expectation fails if it is
// read as part of `payload`. The folded `>-` text becomes `DOMAIN-SUFFIX, s0.test`, whose space
// `readCondition` trims.
test.each([
  ['domain', 'text', (i: number) => `+.s${i}.test`, ''],
  ['domain', 'yaml', (i: number) => `  - "+.s${i}.test" # ${i}`, 'other:\n  - +.site.test\n'],
  ['classical', 'yaml', (i: number) => `- >-\n  DOMAIN-SUFFIX,\n  s${i}.test`, 'other:\n- +.site.test\n'],
])('a large list in the format %s in %s leaves time for other work', async (behavior, format, line, end) => {
  const places = Array.from({ length: 20_000 }, (_, i) => i);
  const start = format === 'yaml' ? 'payload:\n' : '';
  let turns = 0;
  // The timer can only fire while `readRuleSet` pauses between portions, so several turns prove
  // more than one pause.
  const timer = setInterval(() => turns++, 0);
  const set = await load(behavior, format, `${start}${places.map(line).join('\n')}\n${end}`);
  clearInterval(timer);
  expect(turns).toBeGreaterThan(1);
  expect(set.size).toBe(places.length);
  expect(places.filter((i) => !set.matches({ ...request, host: `s${i}.test` }))).toEqual([]);
  expect(set.matches(request)).toBe(false);
});
