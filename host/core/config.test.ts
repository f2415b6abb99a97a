/*
 * Runs small configurations through reading and checking, and compares the complaint or the
 * outcome. On the strict path checkProfile refuses a profile at its first problem; on the tolerant
 * one readUsable drops dangling references, unless traffic meant for a proxy would then go another
 * way. Some results continue into Proxies, which shows what a group then uses and lists.
 */
import { expect, test } from 'vitest';
import { checkProfile, readUsable } from './check-config.ts';
import { readConfig, readDocument } from './config.ts';
import { filterPattern } from './filter-pattern.ts';
import { checkFilters, Delays, Proxies } from './proxies.ts';

/**
 * Ends with a line break, so that another key can follow directly. What `group` returns has none,
 * so callers that add rules begin with one.
 */
const proxy = 'proxies: [{ name: P, type: ss }]\n';
const group = (rest: string) => `${proxy}proxy-groups: [{ name: G, type: select, ${rest} }]`;

// A string only has to occur in the message. GLOBAL counts as containing all groups, so a G that
// names GLOBAL leads back to itself.
test.each([
  ['', 'the configuration is empty'],
  ['<html></html>', 'this is not a configuration: it has no keys'],
  ['{"status": "fail", "message": "Token is expired"}', 'this is not a profile'],
  ['a: [', /^not readable: .*$/],
  ['proxies: 5', 'proxies: expected a list, got 5'],
  ['proxies: [{ type: ss }]', 'proxy 1: "name" is missing'],
  ['proxies: [{ name: P }]', 'proxy "P": "type" is missing'],
  ['proxies: [{ name: P, type: ss }, { name: P, type: ss }]', 'the name "P" is used twice'],
  ['proxies: [{ name: DIRECT, type: ss }]', 'the name "DIRECT" is used twice'],
  [group('proxies: [Nope]'), 'proxy group "G": "Nope" not found'],
  [group('proxies: [P, Nope]'), 'proxy group "G": "Nope" not found'],
  [group('use: [sub]'), 'proxy group "G": provider "sub" not found'],
  [group('proxies: [G]'), 'proxy group "G" contains itself'],
  [group('proxies: [GLOBAL]'), 'proxy group "G" contains itself'],
  ['proxies: [{ name: GLOBAL, type: ss }]', 'the name "GLOBAL" is used twice'],
  ['proxy-groups: [{ name: G, type: odd }]', /^proxy group "G": type: `odd` is not one of/],
  ['rules: ["MATCH,Nope"]', 'rule "MATCH,Nope": "Nope" not found'],
  ['rules: ["RULE-SET,set,DIRECT"]', 'rule provider "set" not found'],
  ['rules: [MATCH]', 'rule "MATCH": the target is missing'],
  ['{ rules: [], dns: 5 }', 'dns: expected an object, got 5'],
  ['{ rules: [], a: { $kind: Nothing } }', 'this configuration cannot be handed over'],
])('the profile %s is rejected', (source, message) => {
  expect(() => checkProfile(readDocument(source))).toThrow(message);
});

test('null keys count as absent; unknown keys, merge keys and all built-in targets are accepted', () => {
  // PASS and REJECT-DROP are not declared here, so this passes only because the built-in names
  // count as known.
  const { groups, proxies } = checkProfile(
    readDocument(`
rules: ["DOMAIN,a.test,REJECT-DROP"]
geox-url: { mmdb: null }
base: &base { type: odd, port: 1 }
proxies: [{ <<: *base, name: P }]
proxy-groups:
  - { name: G, type: select, proxies: [P, PASS], use: null, interval: null, filter: null, profileId: 1, order: a }
`),
  );
  expect(proxies[0]).toMatchObject({ name: 'P', type: 'odd', options: { port: 1 } });
  expect(groups[0]).toMatchObject({ proxies: ['P', 'PASS'], use: [], interval: 300, filter: '' });
});

// Five references dangle, but none is fatal: G still has P, and MATCH,P remains as a catch-all
// that ends in a proxy. The message spells out three and counts the other 2.
test('a set-up leaves out what refers to a missing name', () => {
  const source = `${group('proxies: [Old, P], use: [sub]')}
rules: ["DOMAIN,a.test,Old", "DOMAIN,b.test,G", "RULE-SET,set,G", "MATCH,Old", "MATCH,P"]`;
  const { config, leftOut } = readUsable(readDocument(source));
  expect(checkFilters(config).list().proxies.get('G')).toMatchObject({ all: ['P'] });
  expect(config.rules.map(({ type }) => type)).toEqual(['DOMAIN', 'MATCH']);
  expect(leftOut).toBe(
    'Left out: proxy group "G": "Old" not found; proxy group "G": provider "sub" not found; ' +
      'rule "DOMAIN,a.test,Old": "Old" not found; and 2 more',
  );
});

// In the first three rows G is lost: what it would use first is missing, and nothing else in it
// reaches a proxy. In the fourth no catch-all would remain. In the last two the catch-all ends
// directly, so requests of the dropped rule would bypass a proxy; a missing name such as Old
// counts as one.
test.each([
  [`${group('proxies: [Old]')}\nrules: ["DOMAIN,a.test,G", "MATCH,P"]`, 'proxy group "G": "Old" not found'],
  [`${group('proxies: [Old, DIRECT]')}\nrules: ["MATCH,G"]`, 'proxy group "G": "Old" not found'],
  [`${group('use: [sub]')}\nrules: ["MATCH,G"]`, 'proxy group "G": provider "sub" not found'],
  [`${group('proxies: [P]')}\nrules: ["DOMAIN,a.test,G", "match,Old"]`, 'rule "MATCH,Old": "Old" not found'],
  ['rules: ["DOMAIN,a.test,Old", "MATCH,DIRECT"]', 'rule "DOMAIN,a.test,Old": "Old" not found'],
  [`${group('proxies: [DIRECT]')}\nrules: ["RULE-SET,set,P", "MATCH,G"]`, 'rule provider "set" not found'],
])('a set-up never leaves out what traffic needs to reach a proxy: %s', (source, message) => {
  expect(() => readUsable(readDocument(source))).toThrow(message);
});

test('a set-up is refused with all groups to correct, and the first rule', () => {
  // MATCH,A uses a lost group, so the first missing name of each lost group is reported, even for
  // E, which no rule names. B still begins with DIRECT, C still reaches P, and D is lost only
  // through A, so it has no missing name of its own.
  const groups = ['[Old, DIRECT]', '[DIRECT, Old]', '[A, Old, P]', '[A, REJECT]', '[Old, Older]'].map(
    (proxies, i) => `{ name: ${'ABCDE'[i]}, type: select, proxies: ${proxies} }`,
  );
  const source = `${proxy}proxy-groups: [${groups.join()}]\nrules: ["DOMAIN,a.test,Old", "DOMAIN,b.test,Old", "MATCH,A"]`;
  expect(() => readUsable(readDocument(source))).toThrow(
    /^proxy group "A": "Old" not found; proxy group "E": "Old" not found; rule "DOMAIN,a.test,Old": "Old" not found$/,
  );
});

// No rule uses the groups of the first three rows. In the fourth, requests for a.test fall through
// to G, which still reaches P. In the fifth, the rule for Old stands behind the catch-all, and the
// missing rule set led to DIRECT anyway. In the last, what falls through is rejected and does not
// leave directly.
test.each([
  group('proxies: [DIRECT, Old]'),
  group('proxies: [REJECT, Old, DIRECT]'),
  group('proxies: [DIRECT], use: [sub]'),
  `${group('proxies: [Old, DIRECT, P]')}\nrules: ["DOMAIN,a.test,Old", "MATCH,G"]`,
  'rules: ["RULE-SET,set,DIRECT", "MATCH,DIRECT", "DOMAIN,a.test,Old"]',
  'rules: ["DOMAIN,a.test,Old", "MATCH,REJECT"]',
])('a set-up leaves out what traffic does not need: %s', (source) => {
  expect(readUsable(readDocument(source)).leftOut).toContain('not found');
});

// JP is lost: its first member is missing, and only DIRECT is left. If G also contains US,
// requests move on to P. With [DIRECT, JP] and JP selected they are rejected, so a chosen region
// does not turn into a direct connection. Null stands for a refusal, because G would begin with
// the lost JP.
test.each([
  ['[JP, US, DIRECT]', '', 'P'],
  ['[JP, US, DIRECT]', 'JP', 'P'],
  ['[Old, JP, US]', '', 'P'],
  ['[DIRECT, JP]', '', 'DIRECT'],
  ['[DIRECT, JP]', 'JP', 'REJECT'],
  ['[JP, DIRECT]', 'DIRECT', 'DIRECT'],
  ['[JP, DIRECT]', '', null],
])('a region has lost its nodes: requests for a group %s with "%s" selected use %s', (proxies, pick, end) => {
  const document = readDocument(`${proxy}rules: ["DOMAIN,a.test,G", "MATCH,P"]
proxy-groups:
  - { name: JP, type: select, proxies: [Old, DIRECT] }
  - { name: US, type: select, proxies: [P] }
  - { name: G, type: select, proxies: ${proxies} }`);
  const pins = new Map(pick ? [['G', pick]] : []);
  const setUp = () => new Proxies(readUsable(document, pins).config, () => [], new Delays(), pins, '');
  if (end === null) expect(setUp).toThrow('proxy group "JP": "Old" not found');
  else expect(setUp().follow('G').proxy.name).toBe(end);
});

// The filter of JP does not match P, so JP is empty although it includes all. Selecting it moves G
// on to US, past Ads, which has no proxy, and JP is no longer listed. Ads stays in use if it was
// selected itself.
test.each([
  ['[JP, Ads, US]', 'JP', 'US', ['Ads', 'US']],
  ['[JP, Ads, US]', 'Ads', 'Ads', ['JP', 'Ads', 'US']],
  ['[DIRECT, JP]', 'JP', 'REJECT', ['DIRECT', 'JP']],
])('of %s with "%s" selected, %s is in use, and %j are listed', (proxies, pick, now, all) => {
  const document = readDocument(`${proxy}proxy-groups:
  - { name: JP, type: select, include-all: true, filter: none }
  - { name: US, type: select, proxies: [P] }
  - { name: Ads, type: select, proxies: [REJECT, DIRECT] }
  - { name: G, type: select, proxies: ${proxies} }`);
  const groups = new Proxies(readConfig(document), () => [], new Delays(), new Map([['G', pick]]), '');
  expect(groups.list().proxies.get('G')).toMatchObject({ now, all });
});

test('a url-test group keeps its member until that fails or another one is faster by more than the tolerance', () => {
  const document = readDocument(`proxies: [{ name: A, type: http }, { name: B, type: http }]
proxy-groups: [{ name: G, type: url-test, tolerance: 100, proxies: [A, B] }]`);
  const delays = new Delays();
  const groups = new Proxies(readConfig(document), () => [], delays, new Map(), '');
  // The app lists the groups before the first test.
  groups.list();
  delays.running++;
  delays.set('', 'B', 20);
  expect(groups.follow('G').proxy.name).toBe('B');
  delays.running--;
  const after = (a: number, b: number) => {
    delays.set('', 'A', a);
    delays.set('', 'B', b);
    return groups.follow('G').proxy.name;
  };
  // The order matters, since each call starts from the member that the one before left in use. B
  // stays at 200 against 100, because a lead of exactly 100 is not more than the tolerance;
  // against 99 the lead is 101 and A takes over. A delay of -1 is a failure, and B stays when both
  // fail.
  expect([after(101, 100), after(100, 200), after(99, 200), after(-1, 200), after(-1, -1)].join('')).toBe(
    'BBABB',
  );
  // The results of one round arrive one by one.
  delays.running++;
  // A leads by 200, but the change waits until the round is over.
  expect(after(100, 300)).toBe('B');
  delays.running--;
  expect(groups.follow('G').proxy.name).toBe('A');
});

test('nested groups that have lost their proxy are checked at once, whatever is selected', () => {
  const groups = Array.from({ length: 28 }, (_, i) => ({
    name: `G${i}`,
    type: 'select',
    proxies: [`G${i + 1}`, 'DIRECT'],
  }));
  // The selected member is also the first, and a lost group has both checked. Without remembered
  // results, 28 levels would take about 2 to the power of 28, or 268 million, checks.
  const pins = new Map(groups.map(({ name, proxies }) => [name, proxies[0]!]));
  const start = performance.now();
  expect(() => readUsable({ 'proxy-groups': groups, rules: ['MATCH,G0'] }, pins)).toThrow('"G28" not found');
  expect(performance.now() - start).toBeLessThan(5000);
});

test('a set-up leaves out a first member that was not in use', () => {
  const document = readDocument(`${group('proxies: [Old, DIRECT]')}\nrules: ["MATCH,G"]`);
  expect(readUsable(document, new Map([['G', 'DIRECT']])).leftOut).toContain('not found');
  // Old is missing and REJECT is no member of G, so neither selection counts and the first member
  // decides, which is Old.
  for (const pick of ['Old', 'REJECT'])
    expect(() => readUsable(document, new Map([['G', pick]]))).toThrow('not found');
});

test('however many SUB-RULEs share a list, its targets are stored once, and counted for each of them', () => {
  const lines = Array.from({ length: 300 }, (_, i) => `DOMAIN,a.test,P${i}`);
  const { rules, targets } = readConfig({
    'sub-rules': { s: [...lines, 'SUB-RULE,(NETWORK,tcp),t', 'MATCH,P7'], t: ['SUB-RULE,(NETWORK,tcp),s'] },
    rules: [
      ...lines.map((_, i) => `SUB-RULE,(DST-PORT,${i + 1}),s`),
      ...Array.from({ length: 400 }, () => 'DOMAIN,b.test,Q'),
      'MATCH,DIRECT',
    ],
  });
  // The first SUB-RULE becomes 300 rules and the other 299 become one each; with 400 for Q and the
  // MATCH that makes 1000. Copying the list for each would make about 90,000.
  expect(rules.length).toBeLessThan(1100);
  // P7 occurs twice in a list used 300 times and counts 600, Q counts 400, and the others 300
  // each. Among equals the last in the list comes first.
  expect(targets.slice(0, 3)).toEqual(['P7', 'Q', 'P299']);
  expect(targets).toHaveLength(301);
});

// An (?i) applies from where it stands to the end of its group. In the fourth row it covers hk and
// us but not Old, so "US old" passes and "US Old" does not. In the fifth it ends with its own
// parentheses, so ^jp does not match JP.
test.each([
  ['(?i)^hk \\d', ['HK 1', 'hk 2']],
  ['JP|(?i)[\\u4e00-\\u9fa5]', ['JP']],
  ['JP|(?i)h[j-l]$', ['HK', 'hk', 'JP']],
  ['^(?=.*((?i)hk|us))(?!.*(Old)).*$', ['HK', 'hk', 'HK 1', 'hk 2', 'US old']],
  ['^(?i:(hk)|us) [Oo]|^jp', ['US old', 'US Old', 'jp']],
])('the filter %s', (filter, found) => {
  const names = ['HK', 'hk', 'HK 1', 'hk 2', 'JP', 'jp', 'US old', 'US Old'];
  expect(names.filter((name) => filterPattern(filter).test(name)).toSorted()).toEqual(found.toSorted());
});

test('a profile with an invalid filter is refused, and the message names its group', () => {
  const config = checkProfile(readDocument(group('proxies: [P], filter: "("')));
  expect(() => checkFilters(config)).toThrow(/^proxy group "G": Invalid regular expression/);
});

test('groups that include more proxies than the app can list are refused', () => {
  // 600 groups with 600 members each make 360,000. Groups and proxies share one set of names,
  // hence the prefix "of".
  const names = Array.from({ length: 600 }, (_, i) => `N${i}`);
  const document = {
    proxies: names.map((name) => ({ name, type: 'ss' })),
    'proxy-groups': names.map((name) => ({ name: `of ${name}`, type: 'select', 'include-all': true })),
  };
  expect(() => checkFilters(checkProfile(document))).toThrow('members in all');
});
