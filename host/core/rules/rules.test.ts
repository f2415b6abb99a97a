/*
 * Checks which rule of a list wins for a request, how many DNS lookups that takes, and which rules
 * stay undecided while their data is missing. The rule sets in `lists` are loaded once, before the
 * tests are declared, and reach each `RuleList` through `sources`. `targetOf` then runs `find`
 * with a fake lookup and reports the target, the number of lookups and the reasons for skipped
 * rules. The tests of `undecided` build their lists directly, as they need no lookup.
 */
import { expect, test } from 'vitest';
import { readRule } from '../../../values/rule-line.ts';
import { readRuleSet } from './rule-set.ts';

import { RuleList, type Sources, type Subject } from './rules.ts';

const lists: Readonly<Record<string, readonly [behavior: string, lines: string[]]>> = {
  names: ['domain', ['+.all.test', '.below.test', 'one.test', '*.star.test']],
  ranges: ['ipcidr', ['10.1.0.0/16', '2001:db8::/32']],
  rules: ['classical', ['DOMAIN-KEYWORD,word', 'IP-CIDR,10.2.0.0/16,no-resolve']],
};
const countryOf = (address: string) => (address.startsWith('10.') ? 'US' : null);
const readSet = async ([behavior, lines]: (typeof lists)[string]) =>
  readRuleSet(behavior, [lines], { countryOf });
const sets = new Map(
  await Promise.all(Object.entries(lists).map(async ([name, list]) => [name, await readSet(list)] as const)),
);
/**
 * Three states of a set are covered: loaded, not loaded but of a known behavior, and, for
 * `missing`, neither loaded nor known.
 */
const sources: Sources = {
  countryOf,
  ruleSet: (name) => sets.get(name) ?? null,
  behaviorOf: (name) => ({ 'missing ranges': 'ipcidr', 'missing names': 'domain' })[name],
};

/** Results of the fake DNS lookup. */
const addresses = new Map([
  ['inner.test', '10.1.2.3'],
  ['v6.test', '2001:db8::1'],
]);

async function targetOf(lines: string[], request: Partial<Subject>) {
  const skipped: string[] = [];
  let lookups = 0;
  const list = new RuleList(lines.map(readRule), sources, (_rule, reason) => skipped.push(reason));
  const subject: Subject = {
    host: 'host.test',
    port: 443,
    kind: 'HTTPS',
    source: { host: '192.168.1.5', port: 5000 },
    inPort: 7890,
    user: '',
    address: undefined,
    ...request,
  };
  const rule = await list.find(subject, async () => {
    lookups++;
    // A failed lookup must leave null. With undefined, the second search in `find` would ask for a
    // lookup again and return its marker instead of a rule.
    subject.address = addresses.get(subject.host) ?? null;
  });
  return { target: rule?.target ?? null, lookups, skipped };
}

/**
 * The expected target, then the number of lookups.
 */
const hit = ['X', 0] as const;
const miss = [null, 0] as const;
// With `no-resolve`, `inner.test` misses although its address is in the range, because nothing
// looks it up. `.below.test` becomes `^.+\.below\.test$`, which needs a label in front, and
// `*.star.test` allows exactly one, so `x.y.star.test` misses.
test.each([
  ['DOMAIN,a.test', { host: 'a.test' }, hit],
  ['DOMAIN,a.test', { host: 'b.a.test' }, miss],
  ['DOMAIN-SUFFIX,A.test', { host: 'b.a.test' }, hit],
  ['DOMAIN-SUFFIX,a.test', { host: 'ba.test' }, miss],
  ['DOMAIN-KEYWORD,os', {}, hit],
  ['DOMAIN-REGEX,^h.{2,3}t\\.(test|x)$', {}, hit],
  ['IP-CIDR,10.1.2.0/24', { host: 'inner.test' }, ['X', 1]],
  ['IP-CIDR,10.1.2.0/24', { host: 'unknown.test' }, [null, 1]],
  ['IP-CIDR,10.1.2.0/24,X,no-resolve', { host: 'inner.test' }, miss],
  ['IP-CIDR,10.1.2.0/24', { address: '10.1.3.1' }, miss],
  ['IP-CIDR6,2001:db8::/33', { host: 'v6.test' }, ['X', 1]],
  ['IP-CIDR,0.0.0.0/0', { host: 'v6.test' }, [null, 1]],
  ['SRC-IP-CIDR,192.168.0.0/16', {}, hit],
  ['IP-CIDR,192.168.0.0/16,X,src', {}, hit],
  ['GEOIP,us', { host: 'inner.test' }, ['X', 1]],
  ['GEOIP,LAN', { address: '172.20.0.1' }, hit],
  ['GEOIP,LAN', { address: '8.8.8.8' }, miss],
  ['DST-PORT,80/400-500', {}, hit],
  ['SRC-PORT,5001', {}, miss],
  ['IN-PORT,7890', {}, hit],
  ['IN-TYPE,SOCKS', { kind: 'SOCKS5' as const }, hit],
  ['NETWORK,UDP', {}, miss],
  ['AND,((DOMAIN-SUFFIX,test),(NOT,((DST-PORT,443))))', {}, miss],
  ['OR,((DOMAIN,x.test),(AND,((NETWORK,tcp),(DST-PORT,443))))', {}, hit],
  ['RULE-SET,names', { host: 'all.test' }, hit],
  ['RULE-SET,names', { host: 'below.test' }, miss],
  ['RULE-SET,names', { host: 'x.y.below.test' }, hit],
  ['RULE-SET,names', { host: 'x.y.star.test' }, miss],
  ['RULE-SET,ranges', { host: 'inner.test' }, ['X', 1]],
  ['RULE-SET,ranges,X,no-resolve', { host: 'inner.test' }, miss],
  ['RULE-SET,rules', { host: 'a-word.test' }, hit],
  ['RULE-SET,rules', { address: '10.2.0.1' }, hit],
] as const)('%s for %o', async (line, request, [target, lookups]) => {
  // Lines with a modifier bring their own target: `readCondition` only takes modifiers from the
  // end, so a target appended after `no-resolve` would leave that word in the payload.
  const whole = line.includes(',X') ? line : `${line},X`;
  // The empty `skipped` shows that a miss comes from comparing, not from a rule that was refused.
  expect(await targetOf([whole], request)).toEqual({ target, lookups, skipped: [] });
});

test('the first rule that matches wins, and a name is looked up once', async () => {
  const lines = [
    'DOMAIN-SUFFIX,other.test,A',
    'IP-CIDR,10.1.2.3/32,B,no-resolve',
    'GEOSITE,cn,A',
    'IP-CIDR,10.9.0.0/16,A',
    'GEOIP,DE,A',
    'IP-CIDR,10.1.0.0/16,C',
    'IP-CIDR,10.1.2.3/32,D',
    'DOMAIN,inner.test,E',
  ];
  expect(await targetOf(lines, { host: 'inner.test' })).toEqual({
    target: 'C',
    lookups: 1,
    skipped: ['GEOSITE is not supported by this core'],
  });
  // Reversed, E is at place 0, so the search stops before the first rule that needs an address.
  expect(await targetOf(lines.toReversed(), { host: 'inner.test' })).toMatchObject({
    target: 'E',
    lookups: 0,
  });
});

test('of the rules that cannot be evaluated, the first one for each target is undecided', () => {
  const lines = [
    'GEOIP,google,A,no-resolve',
    ...Array.from({ length: 100 }, (_, i) => `GEOSITE,${i},A`),
    'RULE-SET,missing ranges,B,no-resolve',
    'RULE-SET,missing,B,no-resolve',
    'RULE-SET,missing ranges,C',
    'MATCH,DIRECT',
    'GEOSITE,late,D',
  ];
  const list = new RuleList(lines.map(readRule), sources, () => {});
  const undecided = (host: string) => Array.from(list.undecided(host).values(), ({ payload }) => payload);
  // The third set rule, at place 103, is the first that may look up the name. The one for B at
  // place 101 comes too early to see an address, so B gets `missing`. `google` needs an address as
  // well, which leaves `0` for A. D comes after the catch-all.
  expect(undecided('host.test')).toEqual(['missing', 'missing ranges', '0']);
  // An IP address needs no lookup, so the rules about addresses count from the start.
  expect(undecided('8.8.8.8')).toEqual(['missing ranges', 'missing ranges', 'google']);
});

// The first line decides whether the name has an address by the time the rule for C is reached. A
// missing list may cause a lookup unless it is known to hold only domains.
test.each([
  ['IP-CIDR,10.0.0.0/8,A', true],
  ['IP-CIDR,10.0.0.0/8,A,no-resolve', false],
  ['AND,((GEOIP,DE),(NETWORK,tcp)),A', true],
  ['RULE-SET,ranges,A', true],
  ['RULE-SET,missing ranges,A', true],
  ['RULE-SET,missing,A', true],
  ['RULE-SET,missing names,A', false],
])('after %s, a missing list with no-resolve may match names: %s', (line, isUndecided) => {
  const lines = [
    line,
    'GEOIP,unsupported,B,no-resolve',
    'RULE-SET,missing ranges,C,no-resolve',
    'MATCH,DIRECT',
  ];
  const undecided = new RuleList(lines.map(readRule), sources, () => {}).undecided('host.test');
  // A is left out, since its own rule is undecided when its list is missing. B must not appear in
  // any case: an unsupported address rule is not reported for names.
  expect(['B', 'C'].filter((target) => undecided.has(target))).toEqual(isUndecided ? ['C'] : []);
});

test('a pattern that takes long to compile never matches', async () => {
  // The pattern has 60,004 characters, above the limit of 50,000. Its last alternative would match
  // `host.test`, so null proves the refusal.
  const line = `DOMAIN-REGEX,${'ab|'.repeat(20_000)}host,X`;
  expect(await targetOf([line], {})).toMatchObject({ target: null, skipped: ['its pattern is too long'] });
});

// If the condition merely counted as not matching, `NOT` would turn it into a match for each
// request.
test('a logical rule with an unsupported condition never matches, even when negated', async () => {
  expect(await targetOf(['NOT,((GEOSITE,cn)),X'], {})).toMatchObject({ target: null });
});
