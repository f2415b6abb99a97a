/** The connect flow against the real host and core: whatever happens, the app shows the actual state. */
import { once } from 'node:events';
import { connect, createServer } from 'node:net';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { bridge } from '../bridge/client.ts';
import { storeWithCore } from '../testing/app-core.ts';
import { connectHost, type TestHost } from '../testing/start-host.ts';
import { fetchBy, freePort, startSite } from '../testing/servers.ts';
import { readYaml } from '../values/yaml.ts';
import { applyProfile, applySettings } from '../src/actions/connect/apply-profile.ts';
import { backupActionProvider } from '../src/actions/backup/backup-action.ts';
import { disconnectCore } from '../src/actions/connect/connect-core.ts';
import { runClockProvider } from '../src/actions/connect/run-clock.ts';
import { coreActionProvider } from '../src/actions/core-action.ts';
import { profilesActionProvider } from '../src/actions/profiles/profiles-action.ts';
import { resourcesActionProvider } from '../src/actions/resources-action.ts';
import { setupActionProvider } from '../src/actions/setup-action.ts';
import { appPath } from '../src/common/app-path.ts';
import type { Store } from '../src/common/atoms.ts';
import { deferred } from '../src/common/timing.ts';
import { coreController } from '../src/core/core-controller.ts';
import { service, serviceChannel } from '../src/core/service.ts';
import type { PatchBraskConfig } from '../src/models/core-settings.ts';
import { geoItems } from '../src/models/geo-data.ts';
import { newProfile } from '../src/models/profile.ts';
import { waitingMessages } from '../src/navigation/messages.ts';
import { totalTrafficProvider } from '../src/providers/activity.ts';
import { Profiles } from '../src/providers/database/profiles.ts';
import { currentSSIDProvider } from '../src/providers/device.ts';
import { groupsProvider } from '../src/providers/proxies.ts';
import {
  checkIpNumProvider,
  coreStatusProvider,
  initProvider,
  isListeningProvider,
  isStartProvider,
} from '../src/providers/running.ts';
import {
  appSettingProvider,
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
/** The calls sent to the VPN service and the core, in order. */
let sent: string[];
/** One-time stubs for the next call of each name. */
let stubs: Map<string, (send: () => Promise<unknown>) => Promise<unknown>>;

beforeEach(async () => {
  [host, port] = await Promise.all([connectHost(), freePort()]);
  store = await storeWithCore();
  store.set(patchBraskConfigProvider, (patch) => ({ ...patch, mixedPort: port }));
  stops = [coreManager(store), vpnManager(store)];
  clearNotices();
  spyOnCalls();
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

function spyOnCalls() {
  [sent, stubs] = [[], new Map()];
  const invoke = bridge.invoke.bind(bridge);
  vi.spyOn(bridge, 'invoke').mockImplementation((channel, method, argument) => {
    const name =
      method === 'invokeAction' ? (JSON.parse(argument as string) as { method: string }).method : method;
    const send = () => invoke(channel, method, argument);
    const stub = stubs.get(name);
    stubs.delete(name);
    sent.push(name);
    return stub ? stub(send) : send();
  });
}

/** Holds the response to the next call of that name. Once it arrives, resolves with a release function. */
function holdResponse(name: string): Promise<() => void> {
  return new Promise((held) =>
    stubs.set(name, async (send) => {
      const [response, gate] = [await send(), deferred()];
      held(gate.resolve);
      await gate.promise;
      return response;
    }),
  );
}

const profileText = (name: string) => `
proxies: [{ name: ${name}, type: http, server: 127.0.0.1, port: 1 }]
proxy-groups: [{ name: Proxy, type: select, proxies: [${name}, DIRECT] }]
rules: ["MATCH,DIRECT"]`;
const invalidText = 'proxy-groups: [{ name: X, type: select, proxies: [Nope] }]';

/** Selects the first profile added, as if before startup had finished. */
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
const changeSettings = (change: Partial<PatchBraskConfig>) =>
  store.set(patchBraskConfigProvider, (patch) => ({ ...patch, ...change }));
const crashCore = () => bridge.invoke(serviceChannel, 'invokeAction', '{"method":"crash","id":"1"}');
const portInUse = (taken: number) =>
  `Port ${taken} is in use. Close the app that uses it, or choose another port in the settings.`;
const notices = () => waitingMessages.notices.items.get().map(({ text }) => text);
function clearNotices() {
  for (const notice of waitingMessages.notices.items.get()) waitingMessages.notices.resolve(notice);
}

function expectRunning(isRunning: boolean, { isShownStarted = isRunning } = {}) {
  return vi.waitFor(async () => {
    const actual = { vpn: (await service.runningSince()) !== null, port: await listens() };
    expect(actual).toEqual({ vpn: isRunning, port: isRunning });
    expect(store.get(isListeningProvider)).toBe(isRunning);
    expect(store.get(isStartProvider)).toBe(isShownStarted);
    expect(store.get(runClockProvider).isRunning).toBe(isShownStarted);
  });
}

function expectActive(id: bigint, proxy: string) {
  return vi.waitFor(async () => {
    expect(store.get(currentProfileIdProvider)).toBe(id);
    expect([...(await coreController.getProxies()).proxies.keys()]).toContain(proxy);
    expect(store.get(groupsProvider)[1]?.all[0]?.name).toBe(proxy);
  });
}

test('a connect runs its steps in order and yields groups and traffic; a stop undoes it', async () => {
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
  await expectActive(id, 'A');
  await fetchBy('http', port, `${host.address}/facts.json`);
  await expect.poll(() => store.get(totalTrafficProvider).down).toBeGreaterThan(0);
  await expect.poll(() => store.get(coreStatusProvider)).toBe('connected');

  await setup().updateStatus(false);
  expect(steps()).toEqual(down);
  await expectRunning(false);
  expect(store.get(totalTrafficProvider).down).toBe(0);
  expect(notices()).toEqual([]);
});

describe.each(['init', 'getConfig', 'setupConfig', 'startListener', 'start', 'getRunTime'])(
  'while a start waits for %s',
  (step) => {
    const whatHappens: [string, () => Promise<unknown>, boolean][] = [
      ['a stop', () => setup().updateStatus(false), false],
      ['a second start', () => setup().updateStatus(true), true],
      ['a stop and a start', () => Promise.all([false, true].map((on) => setup().updateStatus(on))), true],
      ['a restart of the core', () => store.get(coreActionProvider).initCore(), true],
    ];
    test.each(whatHappens)('%s decides the final state', async (_what, happen, isRunning) => {
      await addProfile('A');
      await disconnectCore(store);
      const held = holdResponse(step);
      const start = setup().updateStatus(true);
      const release = await held;
      const happened = happen();
      // One round trip, so that the competing action gets as far as it can before the start continues.
      await service.runningSince();
      release();
      await Promise.all([start, happened]);
      await expectRunning(isRunning);
      expect(notices()).toEqual([]);
    });

    test('a crash leaves it stopped', async () => {
      await addProfile('A');
      await disconnectCore(store);
      const held = holdResponse(step);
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
  const stopHeld = holdResponse('stopListener');
  const both = Promise.all([setup().updateStatus(false), setup().updateStatus(true)]);
  const releaseStop = await stopHeld;
  // Time enough for a start that does not wait.
  for (let i = 0; i < 3; i++) await coreController.getIsInit();
  releaseStop();
  await both;
  await expectRunning(true);
});

describe('a start with a profile that the core has accepted', () => {
  const steps = () => sent.filter((name) => ['setupConfig', 'startListener', 'start'].includes(name));

  test('listens first and applies the profile afterwards', async () => {
    await addProfile('A');
    await setup().prepareCore();
    sent.length = 0;
    await setup().updateStatus(true);
    await expectRunning(true);
    await expect.poll(steps).toEqual(['startListener', 'start', 'setupConfig']);
  });

  test('applies changed settings first, since the old ones may be why it could not start', async () => {
    const other = await startSite((_request, response) => response.end());
    onTestFinished(() => other.stop());
    changeSettings({ socksPort: other.port });
    await addProfile('A');
    await setup().updateStatus(true);
    await expectRunning(false);
    changeSettings({ socksPort: 0 });
    await setup().updateStatus(true);
    await expectRunning(true);
  });
});

test('a failed switch while stopped reverts to the last profile, or lists no groups if that is gone', async () => {
  const [first, broken] = [await addProfile('A'), await addProfile('B', invalidText)];
  await setup().prepareCore();
  store.set(currentProfileIdProvider, broken);
  await expectActive(first, 'A');
  await store.get(profilesActionProvider).deleteProfile(first);
  await expect.poll(() => store.get(groupsProvider)).toEqual([]);
  expect(store.get(currentProfileIdProvider)).toBe(broken);
});

describe('a start that fails ends stopped and says why', () => {
  test.each([
    ['an invalid configuration', invalidText, 'proxy group "X": "Nope" not found'],
    ['a missing file', null, 'The file is missing. Update the profile or add it again.'],
  ])('%s, even when the core still has an older one', async (_what, text, reason) => {
    const file = appPath.profile(await addProfile('B'));
    await setup().prepareCore();
    await (text === null ? bridge.call('file.delete', file) : bridge.call('file.write', file, text));
    await setup().prepareCore();
    clearNotices();
    await setup().updateStatus(true);
    await expectRunning(false);
    expect(sent).not.toContain('start');
    expect(notices()).toEqual([`The profile “B” cannot be used: ${reason}`]);
  });

  test('port in use', async () => {
    await addProfile('A');
    const unblock = await blockPort();
    await setup().updateStatus(true);
    await unblock();
    await expectRunning(false);
    expect(notices()).toEqual([portInUse(port), 'The proxy could not be started']);
  });

  test.each([
    ['init', 'The core cannot be loaded', 'The core cannot be loaded'],
    ['initBrask', null, 'The core is not responding'],
    ['getConfig', null, 'The core is not responding'],
    ['setupConfig', null, 'The core is not responding'],
    ['startListener', null, 'The proxy could not be started'],
    ['start', false, 'The proxy could not be started'],
  ])('%s returns %s; the next start works', async (step, response, notice) => {
    await addProfile('A');
    await disconnectCore(store);
    stubs.set(step, async () => response);
    await setup().updateStatus(true);
    await expectRunning(false);
    expect(notices()).toEqual([notice]);
    await setup().updateStatus(true);
    await expectRunning(true);
    expect(await coreController.getIsInit()).toBe(true);
  });
});

test('a missing file is downloaded again, not through the proxy port that is still closed', async () => {
  const site = await startSite((_request, response) => response.end(profileText('A')));
  onTestFinished(() => site.stop());
  // A request to 127.0.0.1 would go direct in any case.
  const id = await addProfile('A', null, `http://localhost:${site.port}/`);
  await setup().updateStatus(true);
  expect(notices()).toEqual([]);
  await expectRunning(true);
  await expectActive(id, 'A');
});

test.each([
  ['another profile is chosen', async (other: bigint) => store.set(currentProfileIdProvider, other), true],
  ['the proxy is stopped', () => setup().updateStatus(false), false],
])('a stalled download of a missing file is aborted when %s', async (_when, happen, isRunning) => {
  const site = await startSite(() => {});
  onTestFinished(() => site.stop());
  await addProfile('A', null, `http://127.0.0.1:${site.port}/`);
  const other = await addProfile('B');
  const start = setup().updateStatus(true);
  await expect.poll(() => site.hosts).toHaveLength(1);
  await happen(other);
  // Well before the download's own timeout.
  await expect.poll(() => site.sockets.size, { timeout: 20_000 }).toBe(0);
  await start;
  await expectRunning(isRunning);
  expect(notices()).toEqual([]);
});

describe('while the proxy runs', () => {
  let first: bigint;
  beforeEach(async () => {
    first = await addProfile('A');
    await setup().updateStatus(true);
    await expectActive(first, 'A');
  });

  test('of two quick profile switches the last one is active, even if the first takes longer', async () => {
    const [slow, last] = [await addProfile('B'), await addProfile('C')];
    const held = holdResponse('getConfig');
    store.set(currentProfileIdProvider, slow);
    const release = await held;
    sent.length = 0;
    store.set(currentProfileIdProvider, last);
    await coreController.getIsInit();
    release();
    await expect.poll(() => sent.filter((name) => name === 'setupConfig')).toHaveLength(2);
    await expectActive(last, 'C');
  });

  test('selecting an invalid profile reverts to the active one', async () => {
    store.set(currentProfileIdProvider, await addProfile('B', invalidText));
    await expectActive(first, 'A');
    await expectRunning(true);
    expect(notices()).toEqual([expect.stringContaining('“B” cannot be used')]);
  });

  test('a deleted profile carries no more traffic, and leaves no groups to start with', async () => {
    const broken = await addProfile('B', invalidText);
    await store.get(profilesActionProvider).deleteProfile(first);
    await expectRunning(false);
    await store.get(profilesActionProvider).deleteProfile(broken);
    await expect.poll(() => store.get(groupsProvider)).toEqual([]);
    await setup().updateStatus(true);
    await expectRunning(false);
    expect(notices().at(-1)).toBe('No profile, Please add a profile');
  });

  test('a setting that is changed during a slow setup is not undone by it', async () => {
    const held = holdResponse('getConfig');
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

  test('TUN is never enabled in the core, whatever the settings say', async () => {
    const updates = vi.spyOn(coreController, 'updateConfig');
    store.set(patchBraskConfigProvider, (patch) => ({ ...patch, tun: { ...patch.tun, enable: true } }));
    await applySettings(store);
    await applyProfile(store, { force: true });
    const off = { tun: { enable: false } };
    expect(updates.mock.lastCall).toMatchObject([off]);
    expect(readYaml((await bridge.call('file.readText', appPath.config))!)).toMatchObject(off);
  });

  test('a port in use reverts to the active one, and other changes made with it are applied', async () => {
    const other = await startSite((_request, response) => response.end());
    onTestFinished(() => other.stop());
    store.set(patchBraskConfigProvider, (patch) => ({ ...patch, mixedPort: other.port, mode: 'global' }));
    // Unlike the rules, global mode routes to the unreachable proxy.
    await vi.waitFor(() =>
      expect(fetchBy('http', port, `http://127.0.0.1:${other.port}/`)).rejects.toThrow(),
    );
    expect(store.get(patchBraskConfigProvider)).toMatchObject({ mixedPort: port, mode: 'global' });
    expect(notices()).toContain(portInUse(other.port));
    await expectRunning(true);
  });

  test('a taken SOCKS port is reverted, and blocks neither the updated profile nor a later mode', async () => {
    const other = await startSite((_request, response) => response.end());
    onTestFinished(() => other.stop());
    changeSettings({ socksPort: other.port });
    await bridge.call('file.write', appPath.profile(first), profileText('Updated'));
    setup().applyProfileDebounce();
    await expectActive(first, 'Updated');
    setup().changeMode('global');
    await vi.waitFor(() =>
      expect(fetchBy('http', port, `http://127.0.0.1:${other.port}/`)).rejects.toThrow(),
    );
    expect(store.get(patchBraskConfigProvider)).toMatchObject({ socksPort: 0, mode: 'global' });
    expect(notices()).toContain(portInUse(other.port));
  });

  test.each<Partial<PatchBraskConfig>>([{ mode: 'direct', ipv6: true }, { externalController: 'open' }])(
    'rejected settings are reverted: %j',
    async (change) => {
      const active = store.get(patchBraskConfigProvider);
      stubs.set('updateConfig', async () => '{"method":"updateConfig","data":"refused"}');
      changeSettings(change);
      await expect.poll(notices).toEqual(['refused']);
      expect(store.get(patchBraskConfigProvider)).toEqual(active);
    },
  );

  test('the IP address is checked only once the core has the new mode', async () => {
    const checks = store.get(checkIpNumProvider);
    const held = holdResponse('updateConfig');
    setup().changeMode('direct');
    const release = await held;
    expect(store.get(checkIpNumProvider)).toBe(checks);
    release();
    await expect.poll(() => store.get(checkIpNumProvider)).toBe(checks + 1);
  });

  test('a restore reaches the core: its proxy selections, and a replacement for a profile that it deletes', async () => {
    const [backups, profiles] = [store.get(backupActionProvider), store.get(profilesActionProvider)];
    const archive = await backups.backup();
    const restore = async () => {
      await bridge.call('file.copy', archive, appPath.backup);
      await backups.restore('onlyProfiles');
    };
    store.set(appSettingProvider, (setting) => ({ ...setting, restoreStrategy: 'override' }));
    profiles.updateCurrentSelectedMap('Proxy', 'DIRECT');
    await coreController.changeProxy('Proxy', 'DIRECT');
    await restore();
    await expect
      .poll(async () => (await coreController.getProxies()).proxies.get('Proxy'))
      .toMatchObject({ now: 'A' });

    const added = await addProfile('B');
    store.set(currentProfileIdProvider, added);
    await expectActive(added, 'B');
    await restore();
    await expectActive(first, 'A');
    await expectRunning(true);
  });

  test('geo data is synced from the URL that was just edited', async () => {
    const site = await startSite((_request, response) => response.end('new data'));
    onTestFinished(() => site.stop());
    const item = geoItems.find(({ key }) => key === 'geosite')!;
    const resources = store.get(resourcesActionProvider);
    await resources.changeGeoUrl(item, `http://127.0.0.1:${site.port}/`);
    await resources.updateGeoData(item);
    expect(await bridge.call('file.readText', item.fileName)).toBe('new data');
  });

  test('a crash shows as stopped, and the next start works', async () => {
    await crashCore();
    await expectRunning(false);
    expect(store.get(coreStatusProvider)).toBe('disconnected');
    expect(notices()).toEqual(['The core has crashed: The core was asked to crash']);
    await setup().updateStatus(true);
    await expectRunning(true);
  });

  test('after a crash in the background, returning to the foreground restarts the proxy', async () => {
    vi.stubGlobal('document', { visibilityState: 'hidden' });
    await crashCore();
    await expect.poll(() => store.get(coreStatusProvider)).toBe('disconnected');
    vi.unstubAllGlobals();
    await expectRunning(false, { isShownStarted: true });
    await store.get(coreActionProvider).tryInitCore();
    await expectRunning(true);
    expect(notices()).toEqual([]);
  });

  test('concurrent restarts are merged into one, after which the proxy runs again', async () => {
    const core = store.get(coreActionProvider);
    await Promise.all([core.initCore(), core.initCore()]);
    expect(sent.filter((name) => name === 'init')).toHaveLength(1);
    await expectRunning(true);
  });

  test('a core that hangs is detected and replaced', async () => {
    for (const name of ['getMemory', 'getIsInit']) stubs.set(name, () => new Promise(() => {}));
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    void coreController.getMemory();
    await vi.advanceTimersByTimeAsync(190_000);
    vi.useRealTimers();
    await expectRunning(false);
    expect(notices()).toEqual(['The core stopped responding, so the proxy was stopped. Start it again.']);
    await expect.poll(() => store.get(coreStatusProvider)).toBe('connected');
  });

  test('a core that does not confirm a stop is terminated', async () => {
    stubs.set('stopListener', async () => null);
    await setup().updateStatus(false);
    await expectRunning(false);
  });

  test('it pauses on an excluded Wi-Fi, and stops if it cannot resume afterwards', async () => {
    store.set(excludeSSIDsProvider, ['Office']);
    for (const ssid of ['Office', 'Home', 'Office']) {
      store.set(currentSSIDProvider, ssid);
      await expectRunning(ssid === 'Home', { isShownStarted: true });
    }
    const unblock = await blockPort();
    store.set(currentSSIDProvider, null);
    await expect.poll(notices).toContain(portInUse(port));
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

describe('a page that finds the core still running from the previous page', () => {
  beforeEach(async () => {
    await addProfile('A');
    await setup().prepareCore();
    await coreController.startListener();
    // The new page has no connection yet, but the core lives on.
    stubs.set('shutdown', async () => true);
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
