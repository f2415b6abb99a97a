import { expect, test } from 'vitest';
import { checkNames, missingIn } from './check-config.ts';
import { readConfig, readDocument } from './config.ts';
import { readRule } from './rules/rule-line.ts';

const proxy = 'proxies: [{ name: P, type: ss }]\n';
const group = (rest: string) => `${proxy}proxy-groups: [{ name: G, type: select, ${rest} }]`;

test.each([
  ['', 'the configuration is empty'],
  ['<html></html>', 'this is not a configuration: it has no keys'],
  ['a: [', /^not readable: .*$/],
  ['proxies: 5', 'proxies: expected a list, got 5'],
  ['proxies: [{ type: ss }]', 'proxy 1: "name" is missing'],
  ['proxies: [{ name: P }]', 'proxy "P": "type" is missing'],
  ['proxies: [{ name: P, type: ss }, { name: P, type: ss }]', 'the name "P" is used twice'],
  ['proxies: [{ name: DIRECT, type: ss }]', 'the name "DIRECT" is used twice'],
  [group('proxies: [Nope]'), 'proxy group "G": "Nope" not found'],
  [group('use: [sub]'), 'proxy group "G": provider "sub" not found'],
  [group('proxies: [G]'), 'proxy group "G" contains itself'],
  [group('proxies: [GLOBAL]'), 'proxy group "G" contains itself'],
  ['proxies: [{ name: GLOBAL, type: ss }]', 'the name "GLOBAL" is used twice'],
  ['proxy-groups: [{ name: G, type: odd }]', /^proxy group "G": type: `odd` is not one of/],
  ['rules: ["MATCH,Nope"]', '"Nope" not found'],
  ['rules: ["RULE-SET,set,DIRECT"]', 'rule provider "set" not found'],
  ['rules: [MATCH]', 'rule "MATCH": the target is missing'],
])('%s is rejected', (source, message) => {
  const check = () => {
    const config = readConfig(readDocument(source));
    checkNames(config);
    for (const line of config.rules) {
      const problem = missingIn(config)(readRule(line));
      if (problem) throw new Error(problem);
    }
  };
  expect(check).toThrow(message);
});

test('null keys count as absent; unknown keys and merge keys are accepted', () => {
  const { groups, proxies } = readConfig(
    readDocument(`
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
