/*
 * Feeds the core profiles and files whose naive evaluation would practically never end, and checks
 * that they are cut off or refused while requests still pass. All tests share one core and one
 * site, and those that need rules install their own configuration first. The site answers every
 * request with a country database, so it is both the target of visits and a download source. The
 * last test ends the core and sets it up again.
 */
import { writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { fetchBy, startSite, type TestServer } from '../../testing/servers.ts';
import { startTestCore, type TestCore } from '../../testing/test-core.ts';

let core: TestCore;
let site: TestServer;
beforeAll(async () => {
  // Node reads NODE_OPTIONS when a process starts, so the variable is set before the core starts
  // and removed once that settles, even after a failure. The quotes keep a path with spaces in one
  // piece.
  vi.stubEnv('NODE_OPTIONS', `--require ${JSON.stringify(resolve('testing/short-time-limits.cjs'))}`);
  core = await startTestCore().finally(() => vi.unstubAllEnvs());
  site = await startSite((_request, response) => response.end(geoFile('1.1.1.1', nested)));
  await core.init();
  await core.call('startListener');
});
afterAll(async () => {
  site.stop();
  await core.stop();
});

const visit = (host: string) => fetchBy('http', core.port, `http://${host}:${site.port}/`);
/**
 * Forty levels with two references each make 2^40 paths, about a trillion, if every reference is
 * followed anew.
 */
const levels = Array.from({ length: 40 }, (_, i) => i);
/**
 * The hyphen makes `^(a+)+$` fail only after the run of letters, so a backtracking engine tries
 * every way to split the 40 letters into groups.
 */
const name = `${'a'.repeat(40)}-b`;
const longName = `${'a'.repeat(250)}-b`;

// None of these patterns matches its host. In the third, 39 groups take 39 letters, `$` then fails
// at the fortieth, and two choices per group give 2^39 attempts.
test.each([
  ['a repeated group', name, '^(a+)+$'],
  ['many quantifiers', longName, `${'a*'.repeat(20)}c`],
  ['many alternatives', name, `^${'(a|a)'.repeat(39)}$`],
])('a pattern with %s times out, and traffic keeps flowing', async (_what, host, pattern) => {
  const problem = await core.setUp(`
hosts: { ${host}: 127.0.0.1 }
rules: ['DOMAIN-REGEX,${pattern},REJECT', 'MATCH,DIRECT']`);
  expect(problem).toBe('');
  // A plain mismatch would go on to `MATCH,DIRECT` and succeed, so this rejection comes from the
  // time limit.
  await expect(visit(host)).rejects.toThrow();
  expect(await visit('127.0.0.1')).toContain('200');
});

test.each([
  ['backtracks', '^(a+)+$', 'its filter takes too long'],
  ['has a million letters', 'a'.repeat(1_000_000), 'its filter is too long'],
  ['opens many sets', `a(?i)${'['.repeat(40_000)}`, 'Invalid regular expression'],
])('a profile with a group filter that %s is rejected', async (_what, filter, reason) => {
  await core.write(`
proxies: [{ name: ${name}, type: ss }]
proxy-groups:
  - { name: Plain, type: select, include-all: true, filter: a }
  - { name: Slow, type: select, include-all: true, filter: '${filter}' }`);
  // Only the start is compared, because more text may follow the reason. `Plain` has a harmless
  // filter, so the message must name `Slow`.
  const problem: unknown = expect.stringMatching(new RegExp(`^proxy group "Slow": ${reason}`));
  expect(await core.call('validateConfig', 'config.yaml')).toEqual(problem);
  expect(await core.call('setupConfig', {})).toEqual(problem);
});

test('groups in groups are evaluated once, and rule sets in rule sets not at all', async () => {
  const groups = levels.flatMap((level) => {
    // Both groups of a level list both groups of the next: A0 and B0 contain A1 and B1, and so on
    // until A39 and B39 contain DIRECT.
    const below = level === levels.length - 1 ? 'DIRECT' : `A${level + 1}, B${level + 1}`;
    return ['A', 'B'].map((side) => `{ name: ${side}${level}, type: url-test, proxies: [${below}] }`);
  });
  const sets = levels.map((level) => {
    const next = `RULE-SET,S${level + 1}`;
    return `S${level}: { type: inline, payload: ['${next}', '${next}', 'NOT,((${next}))'] }`;
  });
  const problem = await core.setUp(`
proxy-groups: [${groups.join()}]
rule-providers: { ${sets.join()} }
rules: ['RULE-SET,S0,REJECT', 'MATCH,A0']`);
  expect(problem).toBe('');
  // The request has to reach `MATCH,A0`, so S0 must not match, although its payload includes the
  // negation of a nested set.
  expect(await visit('127.0.0.1')).toContain('200');
  expect(await core.call('getProxies')).toMatchObject({ proxies: { B0: { now: 'A1' } } });
});

test('an address whose country takes too long to read has none, and such a file is not downloaded', async () => {
  const countries = async () => {
    await core.setUp(`
geox-url: { mmdb: 'http://127.0.0.1:${site.port}/' }
rules: ['GEOIP,US,REJECT', 'MATCH,DIRECT']`);
    return visit('127.0.0.1').catch(() => 'rejected');
  };
  const path = join(core.host.facts.home, 'GEOIP.metadb');
  // This readable file proves that the rule works: the address is found as US and rejected.
  // Without it, a database that is never read would pass the next check too.
  await writeFile(path, geoFile('127.0.0.1', unitedStates));
  expect(await countries()).toBe('rejected');
  await writeFile(path, geoFile('127.0.0.1', nested));
  expect(await countries()).toContain('200');
  const update = { 'geo-type': 'MMDB', 'geo-name': 'GEOIP.metadb' };
  expect(await core.call('updateGeoData', update)).toBe('not a country database');
});

test('a core that hangs for other reasons is ended like after a crash, and another one works', async () => {
  expect(await core.call('forceGc')).toBeNull();
  expect(core.events('crash')).toEqual(['it did not respond for 20 seconds']);
  await core.init();
  expect(await core.setUp('rules: ["MATCH,DIRECT"]')).toBe('');
  expect(await core.call('startListener')).toBe(true);
  expect(await visit('127.0.0.1')).toContain('200');
});

/**
 * The length is added to the first byte, so 'US' starts with 0x42. This suits only short ASCII
 * texts, whose length in characters equals that in bytes.
 */
const string = (text: string) => [0x40 + text.length, ...Buffer.from(text)];
const unitedStates = Buffer.from([0xe1, ...string('country_code'), ...string('US')]);
/** Each list contains the next one twice, by reference. */
const nested = Buffer.from([
  ...levels.flatMap((level) => {
    // A list takes six bytes, so the next one starts at 6 * (level + 1). The last list, at 234,
    // points to 240, where 'US' follows. The offset must fit in one byte.
    const next = [0x20, 6 * (level + 1)];
    return [2, 4, ...next, ...next];
  }),
  ...string('US'),
]);

/** A country database that knows only one address. */
function geoFile(address: string, record: Buffer): Buffer {
  const bits = address.split('.').flatMap((byte) => Number(byte).toString(2).padStart(8, '0').split(''));
  const unknown = [0, 0, bits.length];
  // Each address bit becomes a node with two three-byte entries, for 0 and 1. The matching entry
  // leads to the next node, the other to the node count, 32, which means not found.
  const tree = bits.flatMap((bit, i) => {
    // After the last bit the value is 32 + 16 = 48, the start of the data, because the 16 bytes
    // between tree and record count too.
    const next = [0, 0, i + 1 < bits.length ? i + 1 : bits.length + 16];
    return bit === '0' ? [...next, ...unknown] : [...unknown, ...next];
  });
  const marker = Buffer.from('abcdef4d61784d696e642e636f6d', 'hex');
  const description = [
    [0xe3],
    string('node_count'),
    [0xc1, bits.length],
    string('record_size'),
    [0xa1, 24],
    string('ip_version'),
    [0xa1, 4],
  ].flat();
  return Buffer.concat([Buffer.from(tree), Buffer.alloc(16), record, marker, Buffer.from(description)]);
}
