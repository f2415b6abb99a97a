/** Changes and failures while the proxy runs, against the real host and core. */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { bridge } from '../bridge/client.ts';
import { fetchBy, freePort, startSite } from '../testing/servers.ts';
import { readYaml } from '../values/yaml.ts';
import { applyProfile, applySettings } from '../src/actions/connect/apply-profile.ts';
import { backupActionProvider } from '../src/actions/backup/backup-action.ts';
import { coreActionProvider } from '../src/actions/core-action.ts';
import { profilesActionProvider } from '../src/actions/profiles/profiles-action.ts';
import { resourcesActionProvider } from '../src/actions/resources-action.ts';
import { appPath } from '../src/common/app-path.ts';
import { coreController } from '../src/core/core-controller.ts';
import type { PatchBraskConfig } from '../src/models/core-settings.ts';
import { geoItems } from '../src/models/geo-data.ts';
import { waitingMessages } from '../src/navigation/messages.ts';
import { currentSSIDProvider } from '../src/providers/device.ts';
import { httpProvider } from '../src/providers/http-access.ts';
import { groupsProvider } from '../src/providers/proxies.ts';
import { checkIpNumProvider, coreStatusProvider } from '../src/providers/running.ts';
import {
  appSettingProvider,
  currentProfileIdProvider,
  excludeSSIDsProvider,
  patchBraskConfigProvider,
  vpnSettingProvider,
} from '../src/providers/settings.ts';
import { listeningPortProvider } from '../src/providers/setup-input.ts';
import { ConnectApp, crashCore, invalidText, notices, portInUse, profileText } from './connect-app.ts';

/**
 * Reassigned before each test. When a test body begins, the proxy is already running with profile
 * A, whose id is in first.
 */
let app: ConnectApp;
let first: bigint;

// The last step waits until A is active, so that each test begins from a settled state and what it
// sees is the effect of its own change.
beforeEach(async () => {
  app = await ConnectApp.start();
  first = await app.addProfile('A');
  await app.setup.updateStatus(true);
  await app.expectActive(first, 'A');
});
afterEach(() => app.stop());

/** Unlike the rules, global mode routes to the unreachable proxy. */
const expectGlobalMode = (sitePort: number) =>
  vi.waitFor(() => expect(fetchBy('http', app.port, `http://127.0.0.1:${sitePort}/`)).rejects.toThrow());

test('of two quick profile switches the last one is active, even if the first takes longer', async () => {
  const [slow, last] = [await app.addProfile('B'), await app.addProfile('C')];
  // The hold has to be in place before the switch to B, whose set-up then stops at getConfig. Its
  // promise resolves, once that point is reached, to the function that lets the response through.
  const held = app.holdResponse('getConfig');
  app.store.set(currentProfileIdProvider, slow);
  const release = await held;
  // Cleared while B is stuck, so that the count below starts from here: one setupConfig from B
  // after its release and one from C.
  app.sent.length = 0;
  app.store.set(currentProfileIdProvider, last);
  // A round trip to the core gives the switch to C time to get going while B is still held.
  await coreController.getIsInit();
  release();
  // Without waiting for both set-ups the test could pass too early, with C active only until B's
  // late set-up replaced it.
  await expect.poll(() => app.sent.filter((name) => name === 'setupConfig')).toHaveLength(2);
  await app.expectActive(last, 'C');
});

test('selecting an invalid profile reverts to the active one', async () => {
  app.store.set(currentProfileIdProvider, await app.addProfile('B', invalidText));
  await app.expectActive(first, 'A');
  await app.expectRunning(true);
  // Exactly one notice, about the rejected B. The return to A adds none of its own.
  expect(notices()).toEqual([expect.stringContaining('“B” cannot be used')]);
});

test('a deleted profile carries no more traffic, and leaves no groups to start with', async () => {
  // Once A is deleted, B is the only profile left, and the core rejects it. The proxy then has to
  // stop instead of carrying on with A's configuration.
  const broken = await app.addProfile('B', invalidText);
  await app.store.get(profilesActionProvider).deleteProfile(first);
  await app.expectRunning(false);
  await app.store.get(profilesActionProvider).deleteProfile(broken);
  await expect.poll(() => app.store.get(groupsProvider)).toEqual([]);
  await app.setup.updateStatus(true);
  await app.expectRunning(false);
  // Only the last notice is compared, because the rejected B may have left one before it.
  expect(notices().at(-1)).toBe('No profile, Please add a profile');
});

test('a setting that is changed during a slow setup is not undone by it', async () => {
  const held = app.holdResponse('getConfig');
  // Not awaited here, because it cannot finish before the held response is released.
  const setUp = app.setup.prepareCore();
  const release = await held;
  // The port in app has to follow the setting, since helpers such as expectGlobalMode connect to
  // it.
  app.port = await freePort();
  // Faked before the change, so that a timer which the change starts runs on the fake clock and
  // the 600 ms pass at once. Only setTimeout is replaced; the connection to the core stays real.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  app.changeSettings({ mixedPort: app.port });
  await vi.advanceTimersByTimeAsync(600);
  vi.useRealTimers();
  release();
  await setUp;
  await app.expectRunning(true);
});

test("the app's own requests get through while the proxy moves to another port", async () => {
  const site = await startSite((_request, response) => response.end('hello'));
  onTestFinished(() => site.stop());
  // Requests to 127.0.0.1 would bypass the proxy.
  const load = () => app.store.get(httpProvider).text(`http://localhost:${site.port}/`);
  app.port = await freePort();
  app.changeSettings({ mixedPort: app.port });
  // Requested right after the change, when the core may not have moved yet. The second request,
  // after listeningPortProvider has the new port, covers the state after the move.
  expect(await load()).toBe('hello');
  await app.expectRunning(true);
  // The core's response may still be on its way.
  await expect.poll(() => app.store.get(listeningPortProvider)).toBe(app.port);
  expect(await load()).toBe('hello');
});

test('the lists of its providers are refreshed with a profile when the user asks, even if it is the same', async () => {
  const requested: string[] = [];
  // The handler uses text, which is declared further down. That works because it runs only when a
  // request arrives, and text in turn needs the port of the started site.
  const site = await startSite(({ url = '' }, response) => {
    requested.push(url);
    response.end(url === '/list' ? 'proxies: [{ name: A, type: http }]' : text);
  });
  onTestFinished(() => site.stop());
  const address = `http://127.0.0.1:${site.port}`;
  const text = `proxy-providers: { L: { type: http, url: "${address}/list" } }${profileText('B')}`;
  const id = await app.addProfile('B', text, `${address}/profile`);
  app.store.set(currentProfileIdProvider, id);
  // The core fetches the list when B is applied. The profile itself is not requested, since its
  // text was handed to addProfile.
  await expect.poll(() => requested).toEqual(['/list']);
  await app.expectActive(id, 'B');
  // The updates take place a minute later than the first load. Only Date is faked, so timers and
  // network keep running.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  const profiles = app.store.get(profilesActionProvider);
  await profiles.updateProfile(id);
  // A set-up after the silent update shows that applying the same profile again does not fetch the
  // list.
  await app.setup.prepareCore();
  await profiles.updateProfile(id, { showLoading: true });
  // In order: the first load of B, the silent update, then the update with showLoading, which
  // brings the list along.
  await expect.poll(() => requested).toEqual(['/list', '/profile', '/profile', '/list']);

  // While another profile is selected, the request waits.
  app.store.set(currentProfileIdProvider, first);
  await app.expectActive(first, 'A');
  await profiles.updateProfile(id, { showLoading: true });
  // Five, because this update added its /profile but no /list. The splice also empties the array,
  // so that the next check sees only what selecting B causes.
  expect(requested.splice(0)).toHaveLength(5);
  app.store.set(currentProfileIdProvider, id);
  await expect.poll(() => requested).toEqual(['/list']);
});

test('TUN is never enabled in the core, whatever the settings say', async () => {
  // The spy still calls the real method, so the core receives the settings too.
  const updates = vi.spyOn(coreController, 'updateConfig');
  app.store.set(patchBraskConfigProvider, (patch) => ({ ...patch, tun: { ...patch.tun, enable: true } }));
  // Settings reach the core in two ways, through updateConfig and through the configuration file.
  // Both are exercised, and each has its own check below.
  await applySettings(app.store);
  await applyProfile(app.store, { force: true });
  const off = { tun: { enable: false } };
  // lastCall is the array of arguments, hence the brackets around the expected object.
  expect(updates.mock.lastCall).toMatchObject([off]);
  expect(readYaml((await bridge.call('file.readText', appPath.config))!)).toMatchObject(off);
});

test('a port in use reverts to the active one, and other changes made with it are applied', async () => {
  const other = await startSite((_request, response) => response.end());
  onTestFinished(() => other.stop());
  // Both settings change in one call. The port must fail, because the site occupies it, while the
  // mode has to survive the revert.
  app.changeSettings({ mixedPort: other.port, mode: 'global' });
  await expect.poll(notices).toContain(portInUse(other.port));
  expect(app.store.get(patchBraskConfigProvider)).toMatchObject({ mixedPort: app.port, mode: 'global' });
  // The store alone would not show that the core has the mode. The site is up, so the request
  // fails only if the core sends it to the unreachable proxy.
  await expectGlobalMode(other.port);
  await app.expectRunning(true);
});

test('a taken SOCKS port is reverted, and blocks neither the updated profile nor a later mode', async () => {
  const other = await startSite((_request, response) => response.end());
  onTestFinished(() => other.stop());
  app.changeSettings({ socksPort: other.port });
  // The file is rewritten without the app's knowledge, so the set-up has to be requested
  // explicitly on the next line.
  await bridge.call('file.write', appPath.profile(first), profileText('Updated'));
  app.setup.applyProfileDebounce();
  await app.expectActive(first, 'Updated');
  app.setup.changeMode('global');
  await expect.poll(notices).toContain(portInUse(other.port));
  await expectGlobalMode(other.port);
  expect(app.store.get(patchBraskConfigProvider)).toMatchObject({ socksPort: 0, mode: 'global' });
});

// One change has two fields and the other has one, so a revert must restore everything that was
// changed, not just a single value.
test.each<Partial<PatchBraskConfig>>([{ mode: 'direct', ipv6: true }, { externalController: 'open' }])(
  'rejected settings are reverted: %j',
  async (change) => {
    const active = app.store.get(patchBraskConfigProvider);
    // A raw response with an error text as its data, which applySettings has to turn into an
    // exception.
    app.stubs.set('updateConfig', async () => '{"method":"updateConfig","data":"refused"}');
    app.changeSettings(change);
    // Not after the usual pause: the set-up that follows a start could send them first.
    await expect(applySettings(app.store)).rejects.toThrow('refused');
    expect(app.store.get(patchBraskConfigProvider)).toEqual(active);
  },
);

test('the IP address is checked once the core has the new mode, and when that is selected again', async () => {
  // A counter that the start may already have raised, so the test compares it with this value
  // instead of a fixed number.
  const checks = app.store.get(checkIpNumProvider);
  const held = app.holdResponse('updateConfig');
  app.setup.changeMode('direct');
  const release = await held;
  // The mode has been sent but not confirmed. A check made now could still leave by the old route,
  // so the counter must not move yet.
  expect(app.store.get(checkIpNumProvider)).toBe(checks);
  release();
  await expect.poll(() => app.store.get(checkIpNumProvider)).toBe(checks + 1);
  app.setup.changeMode('direct');
  // Not polled: selecting the active mode again has to raise the counter before changeMode
  // returns.
  expect(app.store.get(checkIpNumProvider)).toBe(checks + 2);
});

test('a restore reaches the core: its proxy selections, and a replacement for a profile that it deletes', async () => {
  const [backups, profiles] = [app.store.get(backupActionProvider), app.store.get(profilesActionProvider)];
  // Taken while A is the only profile and the group Proxy uses its member A. Both halves of the
  // test return to this state.
  const archive = await backups.backup();
  const restore = async () => {
    await bridge.call('file.copy', archive, appPath.backup);
    await backups.restore('onlyProfiles');
  };
  // With this strategy the restore replaces the existing profiles, which is why B disappears in
  // the second half.
  app.store.set(appSettingProvider, (setting) => ({ ...setting, restoreStrategy: 'override' }));
  // Changed in the app and in the core, so that a core still at DIRECT after the restore would
  // show that it was never told.
  profiles.updateCurrentSelectedMap('Proxy', 'DIRECT');
  await coreController.changeProxy('Proxy', 'DIRECT');
  await restore();
  await expect
    .poll(async () => (await coreController.getProxies()).proxies.get('Proxy'))
    .toMatchObject({ now: 'A' });

  const added = await app.addProfile('B');
  app.store.set(currentProfileIdProvider, added);
  await app.expectActive(added, 'B');
  // The archive does not contain B, so the restore removes the profile that is in use. The app has
  // to select A and apply it to the running core.
  await restore();
  await app.expectActive(first, 'A');
  await app.expectRunning(true);
});

test('geo data is synced from the URL that was just edited', async () => {
  const site = await startSite((_request, response) => response.end('new data'));
  onTestFinished(() => site.stop());
  const item = geoItems.find(({ key }) => key === 'geosite')!;
  const resources = app.store.get(resourcesActionProvider);
  // The update follows the edit at once, so it must not work with a URL that was read earlier.
  // Only the new one leads to the text expected below.
  await resources.changeGeoUrl(item, `http://127.0.0.1:${site.port}/`);
  await resources.updateGeoData(item);
  expect(await bridge.call('file.readText', item.fileName)).toBe('new data');
});

test('a crash shows as stopped, and the next start works', async () => {
  await crashCore();
  await app.expectRunning(false);
  expect(app.store.get(coreStatusProvider)).toBe('disconnected');
  expect(notices()).toEqual(['The core has crashed: The core was asked to crash']);
  await app.setup.updateStatus(true);
  await app.expectRunning(true);
});

test('after a crash in the background, returning to the foreground restarts the proxy', async () => {
  // A hidden document is what makes this a crash in the background. The stub is removed before the
  // return to the foreground.
  vi.stubGlobal('document', { visibilityState: 'hidden' });
  await crashCore();
  await expect.poll(() => app.store.get(coreStatusProvider)).toBe('disconnected');
  vi.unstubAllGlobals();
  // The proxy is down but still shown as started, because it is meant to come back without the
  // user doing anything.
  await app.expectRunning(false, { isShownStarted: true });
  await app.store.get(coreActionProvider).tryInitCore();
  await app.expectRunning(true);
  expect(notices()).toEqual([]);
});

test('concurrent restarts are merged into one, after which the proxy runs again', async () => {
  const core = app.store.get(coreActionProvider);
  // The second call comes while the first is in progress and has to join it. A second init would
  // tear down the core that the first has just brought up.
  await Promise.all([core.initCore(), core.initCore()]);
  expect(app.sent.filter((name) => name === 'init')).toHaveLength(1);
  await app.expectRunning(true);
});

test('a core that hangs is detected and replaced', async () => {
  // Neither promise ever settles. getIsInit has to hang as well, since an answer to it would show
  // that the core is alive.
  for (const name of ['getMemory', 'getIsInit']) app.stubs.set(name, () => new Promise(() => {}));
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  // Started but not awaited, since the stub leaves it without a result and the test would stop
  // here.
  void coreController.getMemory();
  await vi.advanceTimersByTimeAsync(190_000);
  vi.useRealTimers();
  await app.expectRunning(false);
  expect(notices()).toEqual(['The core stopped responding, so the proxy was stopped. Start it again.']);
  // The new core is connected, but the proxy stays stopped until the user starts it, as the notice
  // says.
  await expect.poll(() => app.store.get(coreStatusProvider)).toBe('connected');
});

test('a start requested while a lost core is being detected continues on the new core', async () => {
  await app.setup.updateStatus(false);
  // The null stands for a core that does not answer. The start is requested from within that very
  // call, so it is under way when the core is replaced; awaiting it here could make both wait for
  // each other.
  app.stubs.set('getIsInit', async () => {
    void app.setup.updateStatus(true);
    return null;
  });
  await app.store.get(coreActionProvider).checkCore();
  await app.expectRunning(true);
  expect(notices()).toEqual([]);
});

test('a core that does not confirm a stop is terminated', async () => {
  // Without a confirmation the port may still be open, and ending the core is what closes it for
  // certain.
  app.stubs.set('stopListener', async () => null);
  await app.setup.updateStatus(false);
  await app.expectRunning(false);
});

test('it pauses on an excluded Wi-Fi, and stops if it cannot resume afterwards', async () => {
  app.store.set(excludeSSIDsProvider, ['Office']);
  // The first Office shows the pause, Home the resumption, and the second Office leaves the proxy
  // paused for the failing resumption below.
  for (const ssid of ['Office', 'Home', 'Office']) {
    app.store.set(currentSSIDProvider, ssid);
    await app.expectRunning(ssid === 'Home', { isShownStarted: true });
  }
  // The port can be occupied here because the paused proxy has given it up.
  const unblock = await app.blockPort();
  // Without a Wi-Fi name nothing is excluded, so the proxy tries to resume and finds its port
  // taken.
  app.store.set(currentSSIDProvider, null);
  await expect.poll(notices).toContain(portInUse(app.port));
  // Released before the last check, so that whatever occupied the port cannot be mistaken for the
  // proxy.
  await unblock();
  await app.expectRunning(false);
});

test('a changed VPN setting offers a restart', async () => {
  app.store.set(vpnSettingProvider, (setting) => ({ ...setting, ipv6: !setting.ipv6 }));
  expect(notices()).toEqual(['VPN configuration change detected']);
  app.sent.length = 0;
  // Runs the action of the notice, as pressing its button would.
  waitingMessages.notices.items.get()[0]!.action!.run();
  await expect
    .poll(() => app.sent.filter((name) => name === 'stop' || name === 'start'))
    .toEqual(['stop', 'start']);
  await app.expectRunning(true);
});
