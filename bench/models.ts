/** Reading and comparing large records. */
import { equal } from '../values/equal.ts';
import { parseJson, writeJson } from '../values/exact-json.ts';
import { AccessControlProps } from '../src/models/access-control.ts';
import { PatchBraskConfig } from '../src/models/core-settings.ts';
import { BraskConfig } from '../src/models/profile-config.ts';
import { Config, VpnProps } from '../src/models/settings.ts';
import { compare, type Figure } from './figure.ts';

export async function modelFigures(): Promise<Figure[]> {
  const proxies = Array.from({ length: 5000 }, (_, index) => ({
    name: `Node ${index}`,
    type: 'ss',
    server: `node-${index}.example.org`,
    port: 443,
    cipher: 'aes-128-gcm',
    password: `word-${index}`,
  }));
  // Both candidates start from this same text, so the ratio shows what exact parsing and building
  // the record cost on top of `JSON.parse`.
  const source = JSON.stringify({ proxies });
  const reading = await compare(50, {
    record: () => BraskConfig.read(parseJson(source)),
    plain: () => JSON.parse(source) as unknown,
  });
  const settings = writeJson(largeSettings());
  // The same text is parsed twice, so the two records are equal in content but come from separate
  // parsed objects. Equal content is the slow case: no early difference can end the comparison.
  const [one, other] = [Config.read(parseJson(settings)), Config.read(parseJson(settings))];
  // With a single candidate there is no baseline to divide by. The figure is the median in
  // milliseconds and, unlike the ratio above, depends directly on the computer's speed.
  const comparing = await compare(100, { equal: () => equal(one, other) });
  return [
    { name: '5000 proxies read, against JSON.parse', value: reading.record / reading.plain, bound: 3 },
    { name: 'settings with 2000 hosts and 500 apps compared (ms)', value: comparing.equal, bound: 1 },
  ];
}

function largeSettings(): Config {
  // `as const` types each entry as a pair, which the `Map` constructor requires; a plain array
  // literal would be typed as a list of strings. The names all differ, so the map keeps all 2000
  // entries.
  const hosts = Array.from({ length: 2000 }, (_, index) => [`host-${index}.example`, '192.0.2.1'] as const);
  const acceptList = Array.from({ length: 500 }, (_, index) => `org.example.app${index}`);
  return Config({
    patchBraskConfig: PatchBraskConfig({ hosts: new Map(hosts) }),
    vpnProps: VpnProps({ accessControlProps: AccessControlProps({ acceptList }) }),
  });
}
