/*
 * Runs the profile actions against a connected test host and a store with a core, while a local
 * HTTP server stands in for the provider. The server records each request, waits for the
 * `meanwhile` hook and only then answers, so a test can change the store while its download is
 * under way. Host, store and server are shared by the tests, and the rows, current ID, hook and
 * request list are reset before each one. The last test disconnects the core, so a test placed
 * after it would have to connect again.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { bridge } from '../../../bridge/client.ts';
import { storeWithCore } from '../../../testing/app-core.ts';
import { connectHost, type TestHost } from '../../../testing/start-host.ts';
import { now } from '../../../values/time.ts';
import { appPath } from '../../common/app-path.ts';
import { newStore, type Store } from '../../common/atoms.ts';
import { newProfile, type Profile } from '../../models/profile.ts';
import { Group } from '../../models/proxies.ts';
import { waitingMessages } from '../../navigation/messages.ts';
import { profileProvider } from '../../providers/current-profile.ts';
import { Profiles, profilesProvider } from '../../providers/database/profiles.ts';
import { groupsProvider } from '../../providers/proxies.ts';
import { currentProfileIdProvider } from '../../providers/settings.ts';
import { disconnectCore } from '../connect/connect-core.ts';
import { setupActionProvider } from '../setup-action.ts';
import { profileFileActionProvider } from './profile-file-action.ts';
import { profilesActionProvider } from './profiles-action.ts';

/**
 * Accepted because its one rule points to a proxy it defines. The text of `/bad` points to
 * `missing`, which it does not define.
 */
const good = 'proxies: [{ name: a, type: direct }]\nrules: ["MATCH,a"]';
const responses = new Map([
  ['/bad', 'rules: ["MATCH,missing"]'],
  ['/error', '{"status":"fail","message":"Token is expired"}'],
  ['/new', `${good}\nport: 1`],
]);
/** Runs during the next download. */
let meanwhile: () => Promise<unknown> = async () => {};
const requested: string[] = [];
const server = createServer((request, response) => {
  requested.push(request.url!);
  // The hook has to resolve before anything is sent, so whatever it changes is in place before the
  // client sees the response.
  void meanwhile().then(() => {
    response.setHeader('subscription-userinfo', 'upload=1; total=9');
    // A path without an entry, such as `/good`, `/old` or `/recent`, gets the valid config.
    response.end(responses.get(request.url!) ?? good);
  });
}).listen(0, '127.0.0.1');
/**
 * A function, because port 0 lets the system pick the port, which is known only once the server is
 * listening.
 */
const address = (path: string) => `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`;

let host: TestHost;
let store: Store;
beforeAll(async () => {
  host = await connectHost();
  store = await storeWithCore();
  // The server began to listen when the module was loaded, so the event may have fired while the
  // host was connecting. Waiting for it regardless could then hang.
  if (!server.listening) await once(server, 'listening');
});
afterAll(async () => {
  server.close();
  await host.stop();
});
beforeEach(async () => {
  await store.set(Profiles.replaceAll, []);
  store.set(currentProfileIdProvider, null);
  meanwhile = async () => {};
  requested.length = 0;
});

const profiles = () => store.get(profilesActionProvider);
const stored = (id: bigint) => store.get(profileProvider(id));
/**
 * Gives null if the file does not exist, which the deletion test relies on. An empty file would
 * give an empty string.
 */
const fileOf = async (id: bigint) => {
  const bytes = await bridge.call('file.read', appPath.profile(id));
  return bytes && new TextDecoder().decode(bytes);
};
/**
 * Stores only the row, without downloading, so the profile has no file until it is updated. In an
 * empty list the added profile also becomes the current one.
 */
async function add(profile: Partial<Profile>): Promise<bigint> {
  const added = { ...newProfile({ url: address('/good') }), ...profile };
  await profiles().putProfile(added);
  return added.id;
}

test('the first added profile becomes current; a rejected one is not stored', async () => {
  // Left over from a deleted profile.
  store.set(currentProfileIdProvider, 5n);
  await profiles().addProfileFromUrl(address('/good'));
  await profiles().addProfileFromUrl(address('/good'));
  const [first, second] = store.get(profilesProvider);
  expect([first?.label, second?.subscriptionInfo?.total]).toEqual([String(first?.id), 9n]);
  // No row has the ID 5, so the first profile counts as the first current one and replaces it. The
  // second finds a current profile and leaves it alone.
  expect(store.get(currentProfileIdProvider)).toBe(first?.id);
  expect(await fileOf(second!.id)).toBe(good);

  await profiles().addProfileFromUrl(address('/bad'));
  // The failure does not reach the caller but waits as a dialog, which has to be answered here so
  // that it is not left in the queue.
  const question = waitingMessages.questions.items.get().at(-1)!;
  expect(question).toMatchObject({ options: { title: 'Add Profile' } });
  waitingMessages.questions.resolve(question, undefined);
  expect(store.get(profilesProvider)).toHaveLength(2);
});

test('a download keeps concurrent edits, and does not bring back a deleted profile', async () => {
  const id = await add({ label: 'Work' });
  // This edits the current profile, which is the one being downloaded. `updateProfile` has already
  // read its copy by then, so writing that copy back whole would lose the selection.
  meanwhile = async () => profiles().updateCurrentSelectedMap('Proxy', 'b');
  await profiles().updateProfile(id);
  expect(stored(id)).toMatchObject({ label: 'Work', selectedMap: new Map([['Proxy', 'b']]) });
  expect(stored(id)?.lastUpdateDate).not.toBeNull();

  // The row is gone when the response arrives. The null file below shows both that the earlier
  // download was cleared and that the late one was not written.
  meanwhile = () => profiles().deleteProfile(id);
  await profiles().updateProfile(id);
  expect([stored(id), await fileOf(id)]).toEqual([null, null]);
});

// Both responses arrive with status 200, so the failure has to be found in the body. Unlike
// adding, `updateProfile` passes the error on to its caller.
test.each(['/bad', '/error'])('a working profile survives the response of %s', async (path) => {
  const id = await add({});
  await profiles().updateProfile(id);
  await store.set(Profiles.updateProfile, id, (profile) => ({ ...profile, url: address(path) }));
  await expect(profiles().updateProfile(id)).rejects.toThrow();
  expect(await fileOf(id)).toBe(good);
});

// `late` is the path being downloaded and `path` the one saved meanwhile. With a null `file` only
// the URL changes, and the text served at `path` must win. In the last row the URL stays the same,
// so only the edited file can show that the response is out of date.
test.each([
  { change: 'a new URL', late: '/old', path: '/new', file: null },
  { change: 'a new URL', late: '/bad', path: '/new', file: null },
  { change: 'an edited file', late: '/old', path: '/old', file: `${good}\nport: 2` },
])('the late response of $late does not undo $change', async ({ late, path, file }) => {
  const id = await add({ label: 'Work', url: address(late) });
  const wanted = file ?? responses.get(path);
  meanwhile = async () => {
    // Saving a new URL starts a download of its own, which passes through this hook too. It is
    // cleared first so that the hook does not run again.
    meanwhile = async () => {};
    const fields = { ...stored(id)!, url: address(path) };
    const bytes = file === null ? null : new TextEncoder().encode(file);
    await store.get(profileFileActionProvider).save(id, fields, bytes);
    // Holds the late response back until the new content is on disk, so that it really arrives
    // last.
    await vi.waitFor(async () => expect(await fileOf(id)).toBe(wanted));
  };
  await profiles().updateProfile(id);
  expect(await fileOf(id)).toBe(wanted);
});

test('auto-update refreshes only the profiles that are due, and continues after a failure', async () => {
  // The `us` field counts microseconds, 3600e6 to the hour, so 25 hours ago is 9e10 less than now.
  const hoursAgo = (hours: number) => ({ ...now(), us: now().us - hours * 3600e6 });
  // The first one becomes current, and its missing file could be downloaded for a set-up at any time.
  await add({ url: '' });
  await add({ url: address('/bad') });
  await add({ url: address('/recent'), lastUpdateDate: hoursAgo(23) });
  await add({ url: address('/old'), lastUpdateDate: hoursAgo(25) });
  await add({ url: address('/off'), autoUpdate: false });
  await profiles().autoUpdateProfiles();
  // `/bad` and `/off` have no update date, but `/off` has auto-update turned off. The 23 and 25
  // hours lie on either side of the default interval. `/old` after `/bad` shows that the loop went
  // on after the failure.
  expect(requested).toEqual(['/bad', '/old']);
});

test('deleting the current profile selects another, or none if it was the last', async () => {
  const ids = [await add({}), await add({})];
  // The first profile added is current. Deleting it selects the first one left, `ids[1]`, and
  // deleting that leaves null.
  for (const current of [ids[1], null]) {
    await profiles().deleteProfile(store.get(currentProfileIdProvider)!);
    expect(store.get(currentProfileIdProvider)).toBe(current);
  }
});

test('after the last profile is deleted, no groups are left, even if the core is down', async () => {
  await disconnectCore(store);
  // The earlier tests' store may still be reloading its groups.
  const other = newStore();
  // Gives the switch something to clear, as this store has no profile.
  other.set(groupsProvider, [Group({ name: 'Proxy', type: 'Selector' })]);
  await other.get(setupActionProvider).switchProfile();
  await vi.waitFor(() => expect(other.get(groupsProvider)).toEqual([]));
});
