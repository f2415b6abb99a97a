/*
 * Starts, stops, switches and crashes the core through the app's own actions, then compares the
 * store with what the host reports and with whether the proxy port answers. Each test gets its own
 * host, store and port, and `coreManager` is attached once the port is set. Profiles are written
 * as files, stored in the database and then selected. Results arrive asynchronously, so the checks
 * poll, and the reasons for failures are read from the queue of notices.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { request } from 'node:http';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { bridge } from '../../bridge/client.ts';
import { startCore } from '../../e2e/start-core.ts';
import { connectHost, type TestHost } from '../../e2e/start-host.ts';
import type { Store } from '../common/atoms.ts';
import { service } from '../core/service.ts';
import { coreManager } from './core-manager.ts';
import { newProfile } from '../models/profile.ts';
import { waitingMessages } from '../navigation/messages.ts';
import { totalTrafficProvider } from '../providers/activity.ts';
import { Profiles } from '../providers/database/profiles.ts';
import { groupsProvider } from '../providers/proxies.ts';
import { coreStatusProvider, initProvider, isStartProvider } from '../providers/running.ts';
import { currentProfileIdProvider, patchBraskConfigProvider } from '../providers/settings.ts';
import { coreActionProvider } from '../actions/core-action.ts';
import { setupActionProvider } from '../actions/setup-action.ts';

let host: TestHost;
let store: Store;
let port: number;
let stopManager: () => void;

beforeEach(async () => {
  host = await connectHost();
  store = await startCore();
  port = await freePort();
  store.set(patchBraskConfigProvider, (patch) => ({ ...patch, mixedPort: port }));
  store.set(initProvider, true);
  stopManager = coreManager(store);
  // The queue belongs to a module and outlives a test, so leftovers are answered here. Otherwise
  // `notices()` would report failures of earlier tests.
  for (const notice of waitingMessages.notices.items.get()) waitingMessages.notices.answer(notice);
});
afterEach(async () => {
  // Detached first, so that the manager does not react to the host going away.
  stopManager();
  await host.stop();
});

/**
 * The only rule sends everything to DIRECT, so the proxy at port 1 is never needed. The name shows
 * up as the first member of the group, which tells profiles apart.
 */
const profileText = (name: string) => `
proxies: [{ name: ${name}, type: http, server: 127.0.0.1, port: 1 }]
proxy-groups: [{ name: Proxy, type: select, proxies: [${name}, DIRECT] }]
rules: ["MATCH,DIRECT"]`;

/**
 * Selecting comes last, so whatever reacts to the new id finds both the file and the row.
 */
async function addProfile(text: string, url = '') {
  const profile = newProfile({ label: 'Test', url });
  await bridge.call('file.write', `profiles/${profile.id}.yaml`, text);
  await store.set(Profiles.putProfile, profile);
  store.set(currentProfileIdProvider, profile.id);
  return profile;
}

async function freePort(): Promise<number> {
  // Port 0 lets the system choose a free port. The server is closed again before the number is
  // returned, so that the proxy can bind to it.
  const server = createServer().listen(0, '127.0.0.1');
  await new Promise((resolve) => server.once('listening', resolve));
  const { port } = server.address() as AddressInfo;
  await new Promise((resolve) => server.close(resolve));
  return port;
}

/** Whether the proxy takes requests. */
const listens = () =>
  new Promise<boolean>((resolve) => {
    // A full URL as the path makes this a proxy request: it connects to `port` and asks for a file
    // of the test host. Any answer counts, whatever its status.
    const sent = request({ host: '127.0.0.1', port, path: `${host.address}/facts.json` }, (answer) => {
      // Drains the body, which would otherwise hold the connection open.
      answer.resume();
      resolve(true);
    });
    sent.on('error', () => resolve(false));
    sent.end();
  });

const notices = () => waitingMessages.notices.items.get().map(({ text }) => text);
const setup = () => store.get(setupActionProvider);

/** What the screens show is what the phone does. */
async function expectRunning(isRunning: boolean) {
  // Repeats until the store, the host and the port agree, or fails after 5 seconds.
  await vi.waitFor(async () => {
    expect(store.get(isStartProvider)).toBe(isRunning);
    expect((await service.runningSince()) !== null).toBe(isRunning);
    expect(await listens()).toBe(isRunning);
  }, 5000);
}

test('a start brings the profile, the groups and the traffic; a stop takes them back', async () => {
  await addProfile(profileText('A'));
  await setup().updateStatus(true);
  await expectRunning(true);
  // The profile defines only Proxy; GLOBAL is added to the list without being in the file.
  expect(store.get(groupsProvider).map(({ name }) => name)).toEqual(['GLOBAL', 'Proxy']);
  // The probes in `expectRunning` went through the proxy and account for the traffic.
  await vi.waitFor(() => expect(store.get(totalTrafficProvider).down).toBeGreaterThan(0), 5000);
  await setup().updateStatus(false);
  await expectRunning(false);
  expect(store.get(totalTrafficProvider).down).toBe(0);
  expect(notices()).toEqual([]);
});

test.each([
  ['stop during a start', [true, false], false],
  ['start twice', [true, true], true],
  ['start, stop, start', [true, false, true], true],
])('%s ends in the last wish', async (_what, wishes, isRunning) => {
  await addProfile(profileText('A'));
  // The calls are made without waiting in between, so they overlap.
  await Promise.all(wishes.map((wish) => setup().updateStatus(wish)));
  await expectRunning(isRunning);
});

describe('a start that fails ends stopped, with a reason', () => {
  test('port in use', async () => {
    await addProfile(profileText('A'));
    // Takes the port before the start. It destroys its responses, so `listens` cannot mistake it
    // for the proxy.
    const blocker = createServer((_request, response) => response.destroy()).listen(port, '127.0.0.1');
    await new Promise((resolve) => blocker.once('listening', resolve));
    await setup().updateStatus(true);
    blocker.close();
    await expectRunning(false);
    expect(notices().join()).toContain(`port ${port}: already in use`);
  });
  test.each([
    ['a refused configuration', 'proxy-groups: [{ name: X, type: select, proxies: [none] }]', 'not found'],
    ['a missing file', null, 'no such file'],
  ])('%s', async (_what, text, reason) => {
    const profile = await addProfile(text ?? '');
    // The profile stays in the database and selected while its file is gone.
    if (text === null) await bridge.call('file.delete', `profiles/${profile.id}.yaml`);
    await setup().updateStatus(true);
    await expectRunning(false);
    expect(notices().join()).toContain(reason);
  });
});

test('of two quick profile switches the last one is in force', async () => {
  const profiles = [await addProfile(profileText('A')), await addProfile(profileText('B'))];
  await setup().updateStatus(true);
  // `addProfile` left B selected, so this switches to A, B and A again without a pause. Index 1 is
  // the Proxy group, after GLOBAL, and its first member must be A.
  for (const { id } of [profiles[0]!, profiles[1]!, profiles[0]!]) store.set(currentProfileIdProvider, id);
  await vi.waitFor(() => expect(store.get(groupsProvider)[1]?.all[0]?.name).toBe('A'), 5000);
});

test('a crash of the core shows as stopped, and the next start works', async () => {
  await addProfile(profileText('A'));
  await setup().updateStatus(true);
  // Goes straight to the service, past the app's actions, so the app has to notice the crash by
  // itself.
  await bridge.invoke('com.tarnwell.brask/service', 'invokeAction', '{"method":"crash","id":"1"}');
  await expectRunning(false);
  expect(store.get(coreStatusProvider)).toBe('disconnected');
  expect(notices()).not.toEqual([]);
  await setup().updateStatus(true);
  await expectRunning(true);
});

test('a restart of the core lets a running proxy run again', async () => {
  await addProfile(profileText('A'));
  await setup().updateStatus(true);
  // No start is requested afterwards: `initCore` alone must lead back to a running proxy.
  await store.get(coreActionProvider).initCore();
  await expectRunning(true);
});
