/*
 * Covers the usage header, the stored form of a profile and the usage inside a provider's report.
 * The header parser also supplies the expected value for the provider, so both sources must yield
 * the same record.
 */
import { expect, test } from 'vitest';
import { parseJson, writeJson } from '../../values/exact-json.ts';
import { displayLabel, newProfile, Profile, subscriptionFromHeader } from './profile.ts';
import { ExternalProvider } from './proxies.ts';

// Keys are case-sensitive and the last duplicate wins, even if unreadable: `upload=5;upload=x`
// gives 0. Hexadecimal wraps at 64 bits, so sixteen F digits give -1, while a decimal one above
// the signed maximum gives 0.
test.each([
  ['upload=100; download=200; total=1000; expire=1700000000', [100n, 200n, 1000n, 1700000000n]],
  [' upload= 5 ;download =5;Total=5;expire=', [5n, 0n, 0n, 0n]],
  ['upload=5;upload=x;download=1.5e12;total=0x10=3;;', [0n, 0n, 16n, 0n]],
  [
    'upload=0xFFFFFFFFFFFFFFFF;download=-0x2;total=9223372036854775807;expire=9223372036854775808',
    [-1n, -2n, 2n ** 63n - 1n, 0n],
  ],
  [null, [0n, 0n, 0n, 0n]],
])('parses the usage header %j', (header, usage) => {
  const { upload, download, total, expire } = subscriptionFromHeader(header);
  expect([upload, download, total, expire]).toEqual(usage);
});

test('a stored profile keeps its id and its update time; missing parts take their defaults', () => {
  // This id is above 2^53. `JSON.parse` would round it to 300000000000000000, so the exact parser
  // is needed. The date has no zone and is read as local time.
  const source =
    '{"id":300000000000000001,"autoUpdateDuration":86400000000,"lastUpdateDate":"2024-05-01T08:30:00.000","unfoldSet":["a","a"]}';
  const profile = Profile.read(parseJson(source));
  expect(profile).toEqual({
    ...newProfile(),
    id: 300000000000000001n,
    lastUpdateDate: { us: new Date(2024, 4, 1, 8, 30).getTime() * 1000, utc: false },
    unfoldSet: new Set(['a']),
  });
  expect(Profile.read(parseJson(writeJson(profile)))).toEqual(profile);
  expect([displayLabel(profile), displayLabel({ ...profile, label: ' Home ' })]).toEqual([
    '300000000000000001',
    'Home',
  ]);
});

test('a provider reports its usage with capitalized keys', () => {
  const provider = {
    name: 'a', type: 'Proxy', count: 3, 'vehicle-type': 'HTTP', 'update-at': '2024-05-01T08:30:00.123456789+08:00',
  }; // prettier-ignore
  expect(ExternalProvider.read(provider).subscriptionInfo).toBeNull();
  // Fractions are cut, so 1.9 becomes 1; null and absent counters become 0.
  const read = ExternalProvider.read({ ...provider, 'subscription-info': { Upload: 1.9, Expire: null } });
  expect(read.subscriptionInfo).toEqual(subscriptionFromHeader('upload=1'));
});
