import { expect, test } from 'vitest';
import { parseJson, writeJson } from '../../values/exact-json.ts';
import { ReadError } from '../../values/record.ts';
import { TrackerInfo } from './connections.ts';
import { BraskConfig } from './profile-config.ts';
import { Profile, SubscriptionInfo } from './profile.ts';
import { Config, HotKeyAction } from './settings.ts';

const secret = 'hidden-word';
const profile = Profile({
  id: 300000000000000001n,
  url: `https://panel.example/${secret}`,
  autoUpdateDuration: 1e6,
  subscriptionInfo: SubscriptionInfo(),
  selectedMap: new Map([['Proxy', 'A']]),
  unfoldSet: new Set(['Proxy']),
});
const connection = {
  id: '1',
  start: '2024-05-01T08:30:00.000001Z',
  metadata: { host: 'a.example', dnsMode: 'fake-ip', sourceGeoIP: ['US'] },
  chains: ['A', 'Proxy'],
  rule: 'DOMAIN',
  rulePayload: 'a.example',
};
const configuration = {
  'proxy-groups': [{ name: 'Proxy', type: 'select', proxies: ['A'], interval: 300 }],
  rules: ['DOMAIN,a.example,Proxy', 'MATCH,DIRECT'],
  proxies: [{ name: 'A', type: 'ss', password: secret, cipher: { key: secret } }],
  'rule-providers': { ads: { url: `https://a.example/${secret}` } },
};
const settings = {
  ...(JSON.parse(writeJson(Config({ hotKeyActions: [HotKeyAction({ action: 'tun' })] }))) as object),
  davProps: { uri: `https://me:${secret}@dav.example`, user: 'me', password: secret },
};

test.each<[string, { read: (json: unknown) => unknown }, unknown]>([
  ['settings', Config, settings],
  ['a profile', Profile, JSON.parse(writeJson({ ...profile, id: 1n }))],
  ['a connection', TrackerInfo, connection],
  ['a configuration', BraskConfig, configuration],
])(
  'reading %s after random corruption gives a valid record or an error with the path, and leaks no secret',
  (_name, kind, whole) => {
    const random = seeded(7);
    let failed = 0;
    for (let run = 0; run < 2000; run++) {
      const document = structuredClone(whole) as object;
      const place = corrupt(document, random);
      try {
        const value = kind.read(parseJson(JSON.stringify(document)));
        if (kind === BraskConfig) continue;
        const written = writeJson(value);
        expect(writeJson(kind.read(parseJson(written)))).toBe(written);
      } catch (error) {
        if (!(error instanceof ReadError)) throw error;
        failed++;
        expect(error.path.split('.')[0]).toBe(place);
        expect(error.message).not.toContain(secret);
      }
    }
    expect(failed).toBeGreaterThan(100);
  },
);

/** Replaces or deletes one value at a random depth. Returns the top-level key above it. */
function corrupt(part: object, random: (below: number) => number): string {
  const keys = Object.keys(part);
  const key = keys[random(keys.length)] ?? '';
  const values = part as Record<string, unknown>;
  const inner = values[key];
  if (typeof inner === 'object' && inner !== null && Object.keys(inner).length > 0 && random(3) > 0) {
    corrupt(inner, random);
    return key;
  }
  const other = [null, 12345, -1.5, 1e300, '', 'text', true, [inner], [], {}, { a: inner }, [null, 5]];
  const choice = random(other.length + 1);
  if (choice < other.length) values[key] = other[choice];
  else Reflect.deleteProperty(part, key);
  return key;
}

function seeded(seed: number): (below: number) => number {
  let state = seed;
  return (below) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
}
