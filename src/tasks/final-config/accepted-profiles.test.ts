/** The core accepts a profile before the app works with it, so the app must be able to read whatever the core accepts. */
import { expect, test } from 'vitest';
import { checkProfile, readUsable } from '../../../host/core/check-config.ts';
import { readDocument } from '../../../host/core/config.ts';
import { PatchBraskConfig } from '../../models/core-settings.ts';
import { BraskConfig } from '../../models/profile-config.ts';
import { MakeRealProfileState } from '../../models/task-data.ts';
import { finalConfig } from './final-config.ts';

/**
 * The starting point of all variants. A key takes part in the test only if it has a value here, so
 * a key that the app newly reads belongs here too.
 */
const profile = {
  dns: { enable: true, nameserver: ['1.1.1.1'], 'nameserver-policy': {}, 'fallback-filter': {} },
  tun: { enable: true },
  hosts: { 'a.test': '127.0.0.1' },
  sniffer: { sniff: { HTTP: { ports: [80] } } },
  profile: { 'store-selected': true },
  'geox-url': { mmdb: '' },
  proxies: [{ name: 'A', type: 'ss', now: 'x', port: 1 }, { name: 'B', type: 'ss' }], // prettier-ignore
  'proxy-groups': [
    { name: 'G', type: 'select', proxies: ['B'] },
    {
      name: 'H', type: 'url-test', proxies: ['A'], use: ['P'], id: 1, profileId: 1, order: 'a', url: '', interval: 1,
      timeout: 1, 'max-failed-times': 1, lazy: true, 'disable-udp': true, filter: '', 'exclude-filter': '',
      'exclude-type': '', 'expected-status': '204', 'include-all': true, hidden: true, icon: '',
    }, // prettier-ignore
  ],
  'proxy-providers': { P: { type: 'http', url: 'http://a.test', path: 'a', interval: 1 } },
  'rule-providers': { R: { type: 'http', url: 'http://a.test', behavior: 'domain', format: 'text' } },
  'sub-rules': { S: ['MATCH,B'] },
  rules: ['RULE-SET,R,B', 'MATCH,G'],
};

type Json = Record<string, unknown>;

/** Each variant has one odd value somewhere in the profile. */
function* variants(value: unknown = profile): Generator<unknown> {
  // Yields the odd values in place of the whole value first, then recurses into its parts. `{ tun:
  // { enable: true } }` gives 13 variants for each of its three levels, 39 in total.
  yield* [5, '', 'x', true, null, [], {}, ['x'], [null], [5], { a: 1 }, { a: null }, { a: [] }];
  if (typeof value !== 'object' || value === null) return;
  for (const [key, part] of Object.entries(value))
    for (const variant of variants(part)) {
      // Only the objects on the path to the change are copied. The other parts are shared between
      // variants, so nothing may modify a variant.
      const copy = (Array.isArray(value) ? [...(value as unknown[])] : { ...value }) as Json;
      copy[key] = variant;
      yield copy;
    }
}

/**
 * `own` is spread last and replaces the empty groups and rules, which would leave those of the
 * profile in place.
 */
const build = (rawConfig: Json, own: Partial<Pick<BraskConfig, 'proxyGroups' | 'rules'>>) =>
  finalConfig(
    MakeRealProfileState({
      profilesPath: 'profiles',
      profileId: 1n,
      rawConfig,
      realPatchConfig: PatchBraskConfig(),
      overrideDns: false,
      appendSystemDns: true,
      proxyGroups: [],
      rules: [],
      addedRules: [],
      defaultUA: '',
      ...own,
    }),
  ).yaml;

/**
 * Null means that the core rejects the document. An accepted profile without rules gives an empty
 * list, which is truthy and therefore still tested.
 */
function acceptedRules(document: Json) {
  try {
    return checkProfile(document).rules;
  } catch {
    return null;
  }
}

test('an accepted profile can be set up, as it is and copied to the custom groups and rules', () => {
  let accepted = 0;
  for (const variant of variants()) {
    const rules = acceptedRules(variant as Json);
    if (!rules) continue;
    accepted++;
    // Outside any try block on purpose: if the app cannot read an accepted profile, the test must
    // fail.
    const { proxyGroups, rules: lines } = BraskConfig.read(variant);
    // The first round keeps the profile's own groups and rules; the second passes them through the
    // app's models and writes them back.
    for (const own of [{}, { proxyGroups, rules: lines }]) {
      const { config, leftOut } = readUsable(readDocument(build(variant as Json, own)));
      // Nothing may be left out, and the rules must equal those of the original. The message shows
      // the variant that failed.
      expect([leftOut, config.rules], JSON.stringify(variant)).toEqual(['', rules]);
    }
  }
  // Without this, the test would also pass if the core rejected every variant and the loop
  // compared nothing.
  expect(accepted).toBeGreaterThan(100);
});
