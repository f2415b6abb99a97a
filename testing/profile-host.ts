/*
 * Prepares a profile with a fixed configuration and hands back its id with the host and store it
 * lives on. The host comes first because the file writes after it go through the bridge, and the
 * core is connected on the same new store that later receives the profile.
 */
import { bridge } from '../bridge/client.ts';
import { connectCore } from '../src/actions/connect/connect-core.ts';
import { appPath } from '../src/common/app-path.ts';
import { newStore } from '../src/common/atoms.ts';
import { connectComponentHost } from './component-host.ts';
import { geoItems } from '../src/models/geo-data.ts';
import { newProfile } from '../src/models/profile.ts';
import { Profiles } from '../src/providers/database/profiles.ts';

/**
 * Both providers are inline, so their content needs no download. Rules apply in order: a.example
 * goes to Proxy by the first one, and whatever the first two leave falls to Auto.
 */
const configuration = `
proxies:
  - { name: North, type: http, server: 127.0.0.1, port: 1 }
  - { name: South, type: socks5, server: 127.0.0.1, port: 2 }
proxy-providers: { Rented: { type: inline, payload: [{ name: East, type: direct }] } }
rule-providers: { ads: { type: inline, behavior: domain, payload: [ads.example] } }
sub-rules: { inner: ["MATCH,DIRECT"] }
proxy-groups:
  - { name: Proxy, type: select, proxies: [North, South] }
  - { name: Auto, type: fallback, proxies: [North], url: "http://a.example", interval: 30, expected-status: 204 }
rules: ["DOMAIN,a.example,Proxy", "GEOIP,CN,DIRECT", "MATCH,Auto"]
`;

/** A stored profile on a real host with a core. */
export async function openStoredProfile() {
  const host = await connectComponentHost();
  // Tests need no geo data, and the app leaves existing files alone.
  for (const { fileName } of geoItems) await bridge.call('file.write', fileName, new Uint8Array(1));
  const store = newStore();
  await connectCore(store);
  const profile = newProfile({ label: 'Home' });
  // Written before the profile is put into the store, so its configuration is already on disk
  // under the same id.
  await bridge.call('file.write', appPath.profile(profile.id), configuration);
  await store.set(Profiles.putProfile, profile);
  return { host, store, profileId: profile.id };
}
