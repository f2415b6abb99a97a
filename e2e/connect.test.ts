/** The road of one connect against the real host and core: whatever happens on it, the state shown is the state that is. */
import { once } from 'node:events';
import { connect, createServer } from 'node:net';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { bridge } from '../bridge/client.ts';
import { storeWithCore } from '../testing/app-core.ts';
import { connectHost, type TestHost } from '../testing/start-host.ts';
import { fetchBy, freePort, startSite } from '../testing/servers.ts';
import { disconnectCore } from '../src/actions/connect/connect-core.ts';
import { runClockProvider } from '../src/actions/connect/run-clock.ts';
import { coreActionProvider } from '../src/actions/core-action.ts';
import { profilesActionProvider } from '../src/actions/profiles/profiles-action.ts';
import { setupActionProvider } from '../src/actions/setup-action.ts';
import { appPath } from '../src/common/app-path.ts';
import type { Store } from '../src/common/atoms.ts';
import { deferred } from '../src/common/timing.ts';
import { coreController } from '../src/core/core-controller.ts';
import { service, serviceChannel } from '../src/core/service.ts';
import { newProfile } from '../src/models/profile.ts';
import { waitingMessages } from '../src/navigation/messages.ts';
import { totalTrafficProvider } from '../src/providers/activity.ts';
import { Profiles } from '../src/providers/database/profiles.ts';
import { currentSSIDProvider } from '../src/providers/device.ts';
import { groupsProvider } from '../src/providers/proxies.ts';
import {
  coreStatusProvider,
  initProvider,
  isListeningProvider,
  isStartProvider,
} from '../src/providers/running.ts';
import {
  currentProfileIdProvider,
  excludeSSIDsProvider,
  patchBraskConfigProvider,
  vpnSettingProvider,
} from '../src/providers/settings.ts';
import { coreManager } from '../src/manager/core-manager.ts';
import { vpnManager } from '../src/manager/vpn-manager.ts';

let host: TestHost;
let store: Store;
let port: number;
let stops: (() => void)[];
/** What went to the VPN service and the core, in order. */
let sent: string[];
/** Stands in for the next call of that name. */
let standIns: Map<string, (send: () => Promise<unknown>) => Promise<unknown>>;

beforeEach(async () => {
  [host, port] = await Promise.all([connectHost(), freePort()]);
  store = await storeWithCore();
  store.set(patchBraskConfigProvider, (patch) => ({ ...patch, mixedPort: port }));
  stops = [coreManager(store), vpnManager(store)];
  clearNotices();
  tapLine();
});
afterEach(async () => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  stops.forEach((stop) => stop());
  await setup().updateStatus(false);
  vi.restoreAllMocks();
  await host.stop();
  clearNotices();
});

function tapLine() {
  [sent, standIns] = [[], new Map()];
  const invoke = bridge.invoke.bind(bridge);
  vi.spyOn(bridge, 'invoke').mockImplementation((channel, method, argument) => {
    const name =
      method === 'invokeAction' ? (JSON.parse(argument as string) as { method: string }).method : method;
    const send = () => invoke(channel, method, argument);
    const standIn = standIns.get(name);
    standIns.delete(name);
    sent.push(name);
    return standIn ? standIn(send) : send();
  });
}

/** Keeps back the answer to the next call of that name. Resolves, once it is there, with the function that lets it pass. */
function holdAnswer(name: string): Promise<() => void> {
  return new Promise((held) =>
    standIns.set(name, async (send) => {
      const [answer, gate] = [await send(), deferred()];
      held(gate.resolve);
      await gate.promise;
      return answer;
    }),
  );
}

const profileText = (name: string) => `
proxies: [{ name: ${name}, type: http, server: 127.0.0.1, port: 1 }]
proxy-groups: [{ name: Proxy, type: select, proxies: [${name}, DIRECT] }]
rules: ["MATCH,DIRECT"]`;
const refusedText = 'proxy-groups: [{ name: X, type: select, proxies: [Nope] }]';

/** The first one is chosen, as before start-up has ended. */
async function addProfile(label: string, text: string | null = profileText(label), url = '') {
  const profile = newProfile({ label, url });
  if (text !== null) await bridge.call('file.write', appPath.profile(profile.id), text);
  await store.set(Profiles.putProfile, profile);
  store.set(currentProfileIdProvider, (current) => current ?? profile.id);
  store.set(initProvider, true);
  return profile.id;
}

async function blockPort() {
  const blocker = createServer((socket) => socket.destroy()).listen(port, '127.0.0.1');
  await once(blocker, 'listening');
  return () => new Promise((closed) => blocker.close(closed));
}

const listens = () =>
  new Promise<boolean>((resolve) => {
    const socket = connect(port, '127.0.0.1', () => (socket.destroy(), resolve(true)));
    socket.on('error', () => resolve(false));
  });

const setup = () => store.get(setupActionProvider);
const crashCore = () => bridge.invoke(serviceChannel, 'invokeAction', '{"method":"crash","id":"1"}');
const notices = () => waitingMessages.notices.items.get().map(({ text }) => text);
function clearNotices() {
  for (const notice of waitingMessages.notices.items.get()) waitingMessages.notices.answer(notice);
}

function expectRunning(isRunning: boolean, { isShownStarted = isRunning } = {}) {
  return vi.waitFor(async () => {
    const phone = { vpn: (await service.runningSince()) !== null, port: await listens() };
    expect(phone).toEqual({ vpn: isRunning, port: isRunning });
    expect(store.get(isListeningProvider)).toBe(isRunning);
    expect(store.get(isStartProvider)).toBe(isShownStarted);
    expect(store.get(runClockProvider).isRunning).toBe(isShownStarted);
  });
}

function expectInForce(id: bigint, proxy: string) {
  return vi.waitFor(async () => {
    expect(store.get(currentProfileIdProvider)).toBe(id);
    expect([...(await coreController.getProxies()).proxies.keys()]).toContain(proxy);
    expect(store.get(groupsProvider)[1]?.all[0]?.name).toBe(proxy);
  });
}

test('a connect takes its steps in order and brings groups and traffic; a stop takes it back', async () => {
  const up = [
    'init',
    'syncState',
    'getIsInit',
    'initBrask',
    'getConfig',
    'setupConfig',
    'startListener',
    'start',
  ];
  const down = ['stopListener', 'stop', 'resetTraffic'];
  const steps = () => sent.splice(0).filter((name) => [...up, ...down].includes(name));
  const id = await addProfile('A');
  await disconnectCore(store);
  await setup().updateStatus(true);
  expect(steps()).toEqual(up);
  await expectRunning(true);
  await expectInForce(id, 'A');
  await fetchBy('http', port, `${host.address}/facts.json`);
  await expect.poll(() => store.get(totalTrafficProvider).down).toBeGreaterThan(0);
  await expect.poll(() => store.get(coreStatusProvider)).toBe('connected');

  await setup().updateStatus(false);
  expect(steps()).toEqual(down);
  await expectRunning(false);
  expect(store.get(totalTrafficProvider).down).toBe(0);
  expect(notices()).toEqual([]);
});

describe.each(['init', 'getConfig', 'setupConfig', 'startListener', 'start'])(
  'while a start waits for %s',
  (step) => {
    const whatHappens: [string, () => Promise<unknown>, boolean][] = [
      ['a stop', () => setup().updateStatus(false), false],
      ['a second start', () => setup().updateStatus(true), true],
      ['a stop and a start', () => Promise.all([false, true].map((on) => setup().updateStatus(on))), true],
      ['a restart of the core', () => store.get(coreActionProvider).initCore(), true],
    ];
    test.each(whatHappens)('%s has the last word', async (_what, happen, isRunning) => {
      await addProfile('A');
      await disconnectCore(store);
      const held = holdAnswer(step);
      const start = setup().updateStatus(true);
      const release = await held;
      const happened = happen();
      // What it can do by itself is done before the start goes on.
      await service.runningSince();
      release();
      await Promise.all([start, happened]);
      await expectRunning(isRunning);
      expect(notices()).toEqual([]);
    });

    test('a crash leaves it stopped', async () => {
      await addProfile('A');
      await disconnectCore(store);
      const held = holdAnswer(step);
      const start = setup().updateStatus(true);
      const release = await held;
      await crashCore();
      await expect.poll(() => host.output()).toContain('The core has crashed');
      release();
      await start;
      await expectRunning(false);
      expect(store.get(coreStatusProvider)).toBe('disconnected');
      expect(notices()).not.toEqual([]);
    });
  },
);

test('a start waits for a slow stop before it, which would turn its VPN off', async () => {
  await addProfile('A');
  await setup().updateStatus(true);
  const [stopHeld, setupHeld] = [holdAnswer('stopListener'), holdAnswer('setupConfig')];
  const both = Promise.all([setup().updateStatus(false), setup().updateStatus(true)]);
  const [releaseStop, releaseSetup] = await Promise.all([stopHeld, setupHeld]);
  releaseSetup();
  // Time enough for a start that does not wait.
  for (let i = 0; i < 3; i++) await coreController.getIsInit();
  releaseStop();
  await both;
  await expectRunning(true);
});

describe('a start that fails ends stopped and says why', () => {
  test.each([
    ['a refused configuration', refusedText, 'proxy group "X": "Nope" not found'],
    ['a missing file', null, 'The file is missing. Update the profile or add it again.'],
  ])('%s, also when the core still has an older one', async (_what, text, reason) => {
    await addProfile('A');
    await setup().prepareCore();
    store.set(currentProfileIdProvider, await addProfile('B', text));
    await expect.poll(notices).toHaveLength(1);
    clearNotices();
    await setup().updateStatus(true);
    await expectRunning(false);
    expect(notices()).toEqual([`The profile “B” cannot be used: ${reason}`]);
  });

  test('port in use', async () => {
    await addProfile('A');
    const unblock = await blockPort();
    await setup().updateStatus(true);
    await unblock();
    await expectRunning(false);
    expect(notices()).toEqual([`port ${port}: already in use`, 'The proxy could not be started']);
  });

  test.each([
    ['init', 'The core cannot be loaded', 'The core cannot be loaded'],
    ['initBrask', null, 'The core does not answer'],
    ['getConfig', null, 'The core does not answer'],
    ['setupConfig', null, 'The core does not answer'],
    ['startListener', null, 'The proxy could not be started'],
    ['start', false, 'The proxy could not be started'],
  ])('%s is answered with %s; the next start works', async (step, answer, notice) => {
    await addProfile('A');
    await disconnectCore(store);
    standIns.set(step, async () => answer);
    await setup().updateStatus(true);
    await expectRunning(false);
    expect(notices()).toEqual([notice]);
    await setup().updateStatus(true);
    await expectRunning(true);
    expect(await coreController.getIsInit()).toBe(true);
  });
});

test('a missing file is downloaded again, not by way of the port that is still closed', async () => {
  const site = await startSite((_request, response) => response.end(profileText('A')));
  onTestFinished(() => site.stop());
  // A request to 127.0.0.1 would go direct in any case.
  const id = await addProfile('A', null, `http://localhost:${site.port}/`);
  await setup().updateStatus(true);
  expect(notices()).toEqual([]);
  await expectRunning(true);
  await expectInForce(id, 'A');
});

describe('while the proxy runs', () => {
  let first: bigint;
  beforeEach(async () => {
    first = await addProfile('A');
    await setup().updateStatus(true);
    await expectInForce(first, 'A');
  });

  test('of two quick profile switches the last one is in force, though the first takes longer', async () => {
    const [slow, last] = [await addProfile('B'), await addProfile('C')];
    const held = holdAnswer('getConfig');
    store.set(currentProfileIdProvider, slow);
    const release = await held;
    sent.length = 0;
    store.set(currentProfileIdProvider, last);
    await coreController.getIsInit();
    release();
    await expect.poll(() => sent.filter((name) => name === 'setupConfig')).toHaveLength(2);
    await expectInForce(last, 'C');
  });

  test('a profile that cannot be used gives way to the one that is in force', async () => {
    store.set(currentProfileIdProvider, await addProfile('B', refusedText));
    await expectInForce(first, 'A');
    await expectRunning(true);
    expect(notices()).toEqual([expect.stringContaining('“B” cannot be used')]);
  });

  test('a deleted profile carries no more traffic, and leaves no groups to start with', async () => {
    const broken = await addProfile('B', refusedText);
    await store.get(profilesActionProvider).deleteProfile(first);
    await expectRunning(false);
    await store.get(profilesActionProvider).deleteProfile(broken);
    await expect.poll(() => store.get(groupsProvider)).toEqual([]);
    await setup().updateStatus(true);
    await expectRunning(false);
    expect(notices().at(-1)).toBe('No profile, Please add a profile');
  });

  test('a setting that is changed during a slow set-up is not undone by it', async () => {
    const held = holdAnswer('getConfig');
    const setUp = setup().prepareCore();
    const release = await held;
    port = await freePort();
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    store.set(patchBraskConfigProvider, (patch) => ({ ...patch, mixedPort: port }));
    await vi.advanceTimersByTimeAsync(600);
    vi.useRealTimers();
    release();
    await setUp;
    await expectRunning(true);
  });

  test('a port that is taken gives way to the one in force, and what was changed with it arrives', async () => {
    const other = await startSite((_asked, answer) => answer.end());
    onTestFinished(() => other.stop());
    store.set(patchBraskConfigProvider, (patch) => ({ ...patch, mixedPort: other.port, mode: 'global' }));
    // Unlike the rules, global mode leads to the proxy that does not answer.
    await vi.waitFor(() =>
      expect(fetchBy('http', port, `http://127.0.0.1:${other.port}/`)).rejects.toThrow(),
    );
    expect(store.get(patchBraskConfigProvider)).toMatchObject({ mixedPort: port, mode: 'global' });
    expect(notices()).toContain(`port ${other.port}: already in use`);
    await expectRunning(true);
  });

  test('a crash shows as stopped, and the next start works', async () => {
    await crashCore();
    await expectRunning(false);
    expect(store.get(coreStatusProvider)).toBe('disconnected');
    expect(notices()).toEqual(['The core has crashed: The core was asked to crash']);
    await setup().updateStatus(true);
    await expectRunning(true);
  });

  test('after a crash in the background, coming back starts it again', async () => {
    vi.stubGlobal('document', { visibilityState: 'hidden' });
    await crashCore();
    await expect.poll(() => store.get(coreStatusProvider)).toBe('disconnected');
    vi.unstubAllGlobals();
    await expectRunning(false, { isShownStarted: true });
    await store.get(coreActionProvider).tryInitCore();
    await expectRunning(true);
    expect(notices()).toEqual([]);
  });

  test('restarts at the same time share one, after which it runs again', async () => {
    const core = store.get(coreActionProvider);
    await Promise.all([core.initCore(), core.initCore()]);
    expect(sent.filter((name) => name === 'init')).toHaveLength(1);
    await expectRunning(true);
  });

  test('a core that hangs is found out and replaced', async () => {
    for (const name of ['getMemory', 'getIsInit']) standIns.set(name, () => new Promise(() => {}));
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    void coreController.getMemory();
    await vi.advanceTimersByTimeAsync(190_000);
    vi.useRealTimers();
    await expectRunning(false);
    expect(notices()).toEqual(['The core no longer answers, so the proxy was stopped. Start it again.']);
    await expect.poll(() => store.get(coreStatusProvider)).toBe('connected');
  });

  test('a core that does not confirm a stop is ended', async () => {
    standIns.set('stopListener', async () => null);
    await setup().updateStatus(false);
    await expectRunning(false);
  });

  test('it pauses on an excluded Wi-Fi, and stops if it cannot go on afterwards', async () => {
    store.set(excludeSSIDsProvider, ['Office']);
    for (const ssid of ['Office', 'Home', 'Office']) {
      store.set(currentSSIDProvider, ssid);
      await expectRunning(ssid === 'Home', { isShownStarted: true });
    }
    const unblock = await blockPort();
    store.set(currentSSIDProvider, null);
    await expect.poll(notices).toContain(`port ${port}: already in use`);
    await unblock();
    await expectRunning(false);
  });

  test('a changed VPN setting offers a restart', async () => {
    store.set(vpnSettingProvider, (setting) => ({ ...setting, ipv6: !setting.ipv6 }));
    expect(notices()).toEqual(['VPN configuration change detected']);
    sent.length = 0;
    waitingMessages.notices.items.get()[0]!.action!.run();
    await expect
      .poll(() => sent.filter((name) => name === 'stop' || name === 'start'))
      .toEqual(['stop', 'start']);
    await expectRunning(true);
  });
});

describe('a page that finds the core of the last one', () => {
  beforeEach(async () => {
    await addProfile('A');
    await setup().prepareCore();
    await coreController.startListener();
    // The new page has no connection yet, but the core lives on.
    standIns.set('shutdown', async () => true);
    await disconnectCore(store);
  });

  test('can stop the VPN before it has connected', async () => {
    await service.startVpn();
    await setup().updateStatus(false);
    await expectRunning(false);
  });

  test('closes the port of a start that was left half done', async () => {
    await setup().initStatus();
    await expectRunning(false);
  });
});
