/*
 * Checks the conversion between a configuration line and a `Rule` in both directions. The first
 * table pins how single lines are split into fields, and the later round trips require the
 * formatter to restore the exact text. Flags get their own test because a rule can hold them even
 * where its type does not allow them.
 */
import { describe, expect, test } from 'vitest';
import { fromRuleText, ruleLine } from './rule-line.ts';
import { Rule, RuleAction, type Rule as RuleType } from './rule.ts';

// `src` is a flag only after the target: in `PROCESS-NAME,src,PROXY` it is the content. With just
// two parts, the second is the target and the content is null.
test.each<[string, Partial<RuleType>]>([
  ['', { ruleAction: 'DOMAIN', content: null, ruleTarget: 'DIRECT' }],
  ['MATCH,DIRECT', { ruleAction: 'MATCH', content: 'DIRECT', ruleTarget: 'DIRECT' }],
  ['MATCH,old,DIRECT', { ruleAction: 'MATCH', content: 'DIRECT', ruleTarget: 'DIRECT' }],
  ['IP-CIDR,10.0.0.0/8,DIRECT, no-resolve', { content: '10.0.0.0/8', ruleTarget: 'DIRECT', noResolve: true }],
  ['GEOIP,CN,DIRECT,src,no-resolve', { content: 'CN', ruleTarget: 'DIRECT', src: true, noResolve: true }],
  [
    'RULE-SET,mine,PROXY',
    { ruleAction: 'RULE_SET', ruleProvider: 'mine', content: null, ruleTarget: 'PROXY' },
  ],
  ['SUB-RULE,(NETWORK,tcp),sub1', { content: '(NETWORK,tcp)', subRule: 'sub1', ruleTarget: null }],
  ['PROCESS-NAME,src,PROXY', { content: 'src', ruleTarget: 'PROXY', src: false }],
  [
    'domain-suffix, example.org ,PROXY,',
    { ruleAction: 'DOMAIN_SUFFIX', content: 'example.org', ruleTarget: 'PROXY' },
  ],
  ['DOMAIN,example.org', { content: null, ruleTarget: 'example.org' }],
])('%s', (line, rule) => expect(fromRuleText(line, 1n)).toMatchObject(rule));

test('a line without a target is rejected', () => {
  for (const line of ['DIRECT', 'src', ',,', ' '])
    expect(() => fromRuleText(line, 1n)).toThrow('has no target');
});

test('a megabyte of spaces or commas does not freeze the page', () => {
  const start = performance.now();
  for (const unit of [' ', ',']) fromRuleText(`DOMAIN,${unit.repeat(1_000_000)}a.example,Auto`, 1n);
  // Quadratic time would be minutes.
  expect(performance.now() - start).toBeLessThan(30_000);
});

describe('a line survives parsing and formatting', () => {
  // These types need content of a particular shape; the others share a generic line. Commas inside
  // brackets or a regular expression must not split the content, and `no-resolve` can be a
  // provider's name as well as a flag.
  const special: Partial<Record<RuleAction, string>> = {
    MATCH: 'MATCH,Auto',
    AND: 'AND,((DOMAIN,a.example),(OR,((NETWORK,UDP),(IP-CIDR,10.0.0.0/8,no-resolve)))),REJECT',
    OR: 'OR,((DOMAIN-REGEX,^(a|b){1,3}$),(DST-PORT,80)),Auto',
    NOT: 'NOT,((SRC-IP-CIDR,10.0.0.0/8)),Auto',
    SUB_RULE: 'SUB-RULE,(OR,((NETWORK,TCP),(NETWORK,UDP))),more',
    DOMAIN_REGEX: String.raw`DOMAIN-REGEX,^ads?\(\d{1,3}, ,[,)]src,Auto`,
    IP_CIDR6: 'IP-CIDR6,2001:db8::/32,Auto,no-resolve',
    RULE_SET: 'RULE-SET,no-resolve,Auto,src,no-resolve',
  };
  // Running over `RuleAction.names` includes a newly added type automatically.
  test.each(RuleAction.names)('%s', (action) => {
    const line = special[action] ?? `${action.replaceAll('_', '-')},some content,🇭🇰 Hong Kong`;
    const rule = fromRuleText(line);
    // The text alone would not prove that the type was recognized, because a line of an unknown
    // type also survives unchanged.
    expect(rule.ruleAction).toBe(action);
    expect(ruleLine(rule)).toBe(line);
  });

  // Case and underscores of an unknown type must be kept, as must its flags.
  test.each(['DOMAIN-WILDCARD,*.a.example,Auto', 'Odd_Type,a,b,Auto,src,no-resolve', 'FINAL,Auto'])(
    'of a type that the app does not know: %s',
    (line) => expect(ruleLine(fromRuleText(line))).toBe(line),
  );
});

test('flags are written only where the core supports them', () => {
  const flags = { src: true, noResolve: true };
  // The rule has both flags set, yet the line drops them because DOMAIN takes none.
  expect(ruleLine(Rule({ id: 1n, ruleAction: 'DOMAIN', content: '1', ruleTarget: 'A', ...flags }))).toBe(
    'DOMAIN,1,A',
  );
  expect(ruleLine(Rule({ id: 1n, ruleAction: 'IP_ASN', content: '1', ruleTarget: 'A', ...flags }))).toBe(
    'IP-ASN,1,A,src,no-resolve',
  );
});
