/*
 * Runs the start of the panel module against local servers and checks what the app ends up with:
 * the endpoints in use, the login, the synced profiles and a few settings. Most tests start a
 * panel, some also a mirror with the same data, and announce their addresses in a bootstrap
 * document before the app starts. Where a test starts the app twice, the second run builds on what
 * the first one stored, so the first store is stopped before that. Clean-up is registered as soon
 * as a resource exists, so it also happens after a failed expectation.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { bridge } from '../../bridge/client.ts';
import { BridgeError } from '../../bridge/contract.ts';
import { bootstrapDocument, bootstrapPath, subscriptionDocument } from '../../sample/documents.ts';
import { startPanelApp } from '../../testing/panel/panel-app.ts';
import { signIn, startModule, stopModule } from '../../testing/panel/start-module.ts';
import { startPanel, type Panel } from '../../testing/panel/start-panel.ts';
import { subscriptionPath } from '../../testing/panel/synced-profiles.ts';
import { freePort, startSite, startSocks5 } from '../../testing/servers.ts';
import { disableTimeouts } from '../../testing/shorten-timeout.ts';
import { connectHost } from '../../testing/start-host.ts';
import { setupActionProvider } from '../actions/setup-action.ts';
import type { Store } from '../common/atoms.ts';
import { pause } from '../common/timing.ts';
import { preferences } from '../native/preferences.ts';
import { profilesProvider } from '../providers/database/profiles.ts';
import { initProvider, runTimeProvider } from '../providers/running.ts';
import { appSettingProvider, patchBraskConfigProvider } from '../providers/settings.ts';
import { loadState } from '../load-state.ts';
import { probeEndpoint } from './endpoints/probe.ts';
import { authStateNotifierProvider } from './session/session.ts';
import { XboardModule } from './start.ts';
import {
  apiEndpointProvider,
  authStateProvider,
  bootstrapReadyProvider,
  injectedRaceControllerProvider,
  xboardSdkProvider,
} from './state.ts';
import { profileOwners } from './subscription/profile-owners.ts';
import { isSyncingProvider, subscriptionServiceProvider } from './subscription/sync.ts';
import { supportChatProvider } from './support-chat.ts';
import { geoUpdateServiceProvider } from './updates/geo-data.ts';

const email = 'anna@example.com';
const probePath = '/api/v1/guest/comm/config';
/**
 * Names under `.test` are reserved and do not resolve, so an endpoint that works must have come
 * from a document or from the cache.
 */
const unreachable = { API_URL: 'https://api.test', SUBSCRIPTION_URL: 'https://subscription.test' };

/**
 * The API endpoint in use, then the subscription endpoint that would be tried first. The second is
 * undefined when there is no race controller or its list is empty.
 */
const endpointsOf = (store: Store) => [
  store.get(apiEndpointProvider),
  store.get(injectedRaceControllerProvider)?.orderedSubscriptionEndpoints()[0]?.url,
];
const profileLabels = (store: Store) => store.get(profilesProvider).map(({ label }) => label);

/** Another endpoint of the same provider. */
async function startMirror({ data }: Panel): Promise<Panel> {
  // Shares the panel's data, so a key, login or subscription path that is valid at one is valid at
  // the other.
  const mirror = await startPanel({ data });
  onTestFinished(() => mirror.stop());
  return mirror;
}

/**
 * Sets the bootstrap document that this panel serves from now on, made with the panel's own key.
 * Call it before the start that should see it.
 */
const announce = (panel: Panel, endpoints: Parameters<typeof bootstrapDocument>[1]) =>
  panel.respond(bootstrapPath, 200, bootstrapDocument(panel.data.key, endpoints));

/** Only the phase that the first screen waits for. */
async function startUntilFirstScreen(): Promise<Store> {
  // Leaves out `bootstrapAsync`, so a test can check the state before the network phase or start
  // that phase itself. The stop is registered before the bootstrap, so a bootstrap that throws is
  // cleaned up too.
  const store = await loadState();
  onTestFinished(() => stopModule(store));
  await XboardModule.bootstrap?.(store);
  return store;
}

test('a user gets lines although the first bootstrap URL is dead and the first endpoint is silent', async () => {
  const panel = await startPanel();
  const silent = await startMirror(panel);
  silent.fail('*', 'silent');
  // The silent endpoint is listed first, so the panel can win only if the race does not wait for
  // the order of the list.
  announce(panel, { api: [silent.url, panel.url] });
  // Nothing listens on the free port, so the first URL refuses the connection and the second has
  // to be tried.
  const BOOTSTRAP_URLS = `http://127.0.0.1:${await freePort()}/, ${panel.url}${bootstrapPath}`;

  const { store } = await startPanelApp({ panel, email, brand: { ...unreachable, BOOTSTRAP_URLS } });
  expect(endpointsOf(store)).toEqual([panel.url, panel.url]);
  await expect.poll(() => profileLabels(store)).toEqual(['我的套餐']);
});

test('with every server silent, a restart opens from the cache with its login and profile', async () => {
  const { panel, store } = await startPanelApp({ email, brand: unreachable });
  await expect.poll(() => profileLabels(store)).toEqual(['我的套餐']);
  stopModule(store);
  // From here on the restart has nothing but stored data, so each value checked below must come
  // from the cache.
  panel.fail('*', 'silent');

  const restarted = await startUntilFirstScreen();
  expect(restarted.get(bootstrapReadyProvider)).toBe(true);
  expect(restarted.get(authStateProvider)).toBe('authenticated');
  expect(endpointsOf(restarted)).toEqual([panel.url, panel.url]);
  expect(restarted.get(xboardSdkProvider)?.httpService.baseUrl).toBe(panel.url);
  expect(profileLabels(restarted)).toEqual(['我的套餐']);
  // The sync has begun but gets no answer, which shows that the first screen does not wait for it.
  expect(restarted.get(isSyncingProvider)).toBe(true);
});

test('when no document can be downloaded, the endpoints of the cached one are raced', async () => {
  const panel = await startPanel();
  const mirror = await startMirror(panel);
  announce(panel, { api: [panel.url, mirror.url] });
  // This run is there to fill the cache with the document that names both endpoints. The panel
  // then goes away, and the mirror can be found only through that copy.
  stopModule((await startPanelApp({ panel })).store);
  await panel.stop();
  expect(endpointsOf(await startModule())).toEqual([mirror.url, mirror.url]);
});

test('an unresponsive bootstrap URL holds the race of the cached endpoints for two seconds', async () => {
  const panel = await startPanel();
  const mirror = await startMirror(panel);
  announce(panel, { api: [panel.url, mirror.url] });
  stopModule((await startPanelApp({ panel })).store);
  panel.fail('*', 'silent');
  // The silent request must stay open. If it timed out, the race could start for that reason and
  // not because two seconds had passed.
  disableTimeouts();
  const store = await startUntilFirstScreen();
  // Only these two functions are faked, and only after the store has loaded, so the real network
  // traffic of the test goes on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  // Drops the requests of the first run, which had also fetched the bootstrap document.
  panel.requests.length = 0;
  const starting = XboardModule.bootstrapAsync?.(store);
  // The clock may move only once the download is under way, or the time would pass before the wait
  // has begun.
  await panel.arrival(bootstrapPath);
  const race = store.get(injectedRaceControllerProvider)!;
  const racing = vi.spyOn(race, 'raceAgain');
  // 1999 ms must not start the race, and the one that follows makes 2000 and must.
  vi.advanceTimersByTime(1999);
  expect(racing).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(racing).toHaveBeenCalledOnce();
  await race.ready;
  expect(endpointsOf(store)[0]).toBe(mirror.url);
  // Lets the held requests end, without which `starting` would stay pending.
  panel.release();
  await starting;
});

test("only the panel's own response passes a probe", async () => {
  const { panel, store } = await startPanelApp();
  const site = await startSite(({ url = '' }, response) => {
    // Removing the probe path leaves the name of the case: `/moved/api/v1/guest/comm/config`
    // becomes `/moved` and is sent to `/settings` on the same site, which answers with JSON.
    // `/elsewhere` leads to the real panel and still has to fail, because the answer comes from
    // another server. `/parked` is not in the table and gets the HTML page.
    const target = { '/moved': '/settings', '/elsewhere': panel.url + probePath }[url.replace(probePath, '')];
    if (target) response.writeHead(301, { location: target }).end();
    else response.end(url === '/settings' ? '{"data":{}}' : '<h1>This domain is for sale</h1>');
  });
  onTestFinished(() => site.stop());
  const probe = (path: string) => probeEndpoint(store, `http://127.0.0.1:${site.port}${path}`);
  expect(await Promise.all(['/moved', '/elsewhere', '/parked'].map(probe))).toEqual([true, false, false]);
});

// `downloads` counts the subscription requests at the panel and at the mirror. With the same list,
// a first sync that succeeds is enough, [1, 0], and one that fails is repeated at the panel, [2,
// 0]. A new list adds one download from the mirror, [1, 1], even after a success.
test.each([
  { first: 'has succeeded', isNewList: false, downloads: [1, 0] },
  { first: 'is succeeding', isNewList: false, downloads: [1, 0] },
  { first: 'has failed', isNewList: false, downloads: [2, 0] },
  { first: 'is failing', isNewList: false, downloads: [2, 0] },
  { first: 'has succeeded', isNewList: true, downloads: [1, 1] },
  { first: 'is succeeding', isNewList: true, downloads: [1, 1] },
])(
  'the endpoint in use wins while the first sync $first, new subscription endpoints $isNewList: $downloads downloads',
  async ({ first, isNewList, downloads }) => {
    const { panel, store: previous } = await startPanelApp({ email });
    await previous.get(subscriptionServiceProvider).sync();
    stopModule(previous);
    const mirror = await startMirror(panel);
    const path = subscriptionPath(panel);
    // The count at the end must not include the sync of the previous run.
    panel.requests.length = 0;
    // Holds back the first request only, so the test decides when the first sync ends. A repeat is
    // answered at once.
    panel.fail(path, 'silent', 1);
    // Stays in force for the repeat too, so that fails as well, and the expected count of 2 shows
    // that no third attempt follows.
    if (first.includes('fail')) panel.respond(path, 200, 'garbage');

    disableTimeouts();
    const store = await startUntilFirstScreen();
    const firstSync = store.get(subscriptionServiceProvider).sync();
    await panel.arrival(path);
    // May be called twice: both calls wait for the same sync. In the "has" cases it ends before
    // the network phase starts, in the "is" cases only after that phase.
    const finish = () => (panel.release(), firstSync);
    if (first.startsWith('has')) await finish();
    // The API endpoint stays the same, so the new subscription list is the one thing that can
    // cause another download.
    if (isNewList) announce(panel, { api: [panel.url], subscription: [mirror.url] });
    await XboardModule.bootstrapAsync?.(store);
    await finish();
    // Gives a repeated sync the chance to begin. Without it the poll could pass in the gap between
    // two syncs and the count would come too early.
    await pause();
    await expect.poll(() => store.get(isSyncingProvider)).toBe(false);
    expect([panel, mirror].map((each) => each.received(path).length)).toEqual(downloads);
  },
);

test('before any download, the shipped document names the endpoints', async () => {
  // Connects a host but starts no panel, and the network phase is not run, so the endpoint can
  // come only from what the brand ships.
  const host = await connectHost({ brand: 'sample' });
  onTestFinished(() => host.stop());
  const store = await startUntilFirstScreen();
  const endpoints = store.get(injectedRaceControllerProvider)?.orderedSubscriptionEndpoints();
  expect(endpoints).toEqual([{ url: host.facts.brand?.API_URL, region: 'unknown' }]);
});

test("without a key the module runs on the brand's default endpoint, and start-up still ends", async () => {
  const { store } = await startPanelApp({ brand: { ...unreachable, BOOTSTRAP_KEY: '' } });
  await store.get(injectedRaceControllerProvider)!.ready;
  expect(store.get(bootstrapReadyProvider)).toBe(true);
  // The API falls back to the brand's address although nothing answers there. The subscription
  // list is empty, hence undefined.
  expect(endpointsOf(store)).toEqual([unreachable.API_URL, undefined]);
});

test('connecting and disconnecting each move the app to an endpoint that it can reach then', async () => {
  const panel = await startPanel();
  const mirror = await startMirror(panel);
  // The same mirror under another name, which this computer reaches without the line.
  const near = mirror.url.replace('127.0.0.1', 'localhost');
  // Only the line knows this name: it resolves all names to this computer.
  const overseas = panel.url.replace('127.0.0.1', 'overseas.test');
  const line = await startSocks5();
  onTestFinished(() => line.stop());
  announce(panel, { api: [near, { url: overseas, region: 'overseas' }] });
  // The `MATCH` rule catches all traffic, so once the core runs, whatever goes through it leaves
  // by the SOCKS server.
  const profile = `
proxies: [{ name: Line, type: socks5, server: 127.0.0.1, port: ${line.port} }]
rules: ["MATCH,Line"]`;
  // Both servers offer this profile, so it does not matter which of them the sync asks.
  for (const each of [panel, mirror])
    each.respond(subscriptionPath(panel), 200, subscriptionDocument(panel.data.key, profile));
  const { store } = await startPanelApp({ panel, email });
  expect(await store.get(subscriptionServiceProvider).sync()).toBe('ok');
  // A free port keeps the core from colliding with another program or another test.
  const mixedPort = await freePort();
  store.set(patchBraskConfigProvider, (config) => ({ ...config, mixedPort }));

  const setup = store.get(setupActionProvider);
  await setup.updateStatus(true);
  await expect.poll(() => endpointsOf(store)).toEqual([overseas, overseas]);
  // Spied on only after the connection is up, so the probes sent through the proxy while
  // connecting are not recorded.
  const sending = vi.spyOn(bridge, 'fetch');
  onTestFinished(() => sending.mockRestore());
  await setup.updateStatus(false);
  await expect.poll(() => endpointsOf(store)).toEqual([near, near]);
  // Once disconnected, the app must probe directly, since a probe through the core's proxy would
  // not show what can be reached now. Comparing the URLs and not their number makes a failure name
  // the request.
  const proxied = sending.mock.calls.filter(([{ proxy, url }]) => proxy && url.endsWith(probePath));
  expect(proxied.map(([{ url }]) => url)).toEqual([]);
});

test('the geo data is refreshed after the VPN has started, unless it stops again', async () => {
  const { store } = await startPanelApp();
  const geo = store.get(geoUpdateServiceProvider);
  // The empty implementation keeps a real update from being scheduled. `cancelScheduled` is only
  // watched and still runs.
  const schedule = vi.spyOn(geo, 'scheduleAfterVpnStart').mockImplementation(() => {});
  const cancel = vi.spyOn(geo, 'cancelScheduled');
  // 0 is a start, 1000 a later tick of the same run and null the stop. Only the first may
  // schedule, so 0 must count as running although it is falsy.
  for (const time of [0, 1000, null]) store.set(runTimeProvider, time);
  expect([schedule.mock.calls.length, cancel.mock.calls.length]).toEqual([1, 1]);
});

test('a resume finds another endpoint, which is then synced from', async () => {
  // Carries just the events and the visibility that a resume needs, and has to be in place before
  // the app starts listening.
  const page = Object.assign(new EventTarget(), { visibilityState: 'visible' });
  vi.stubGlobal('document', page);
  onTestFinished(() => void vi.unstubAllGlobals());
  const panel = await startPanel();
  const mirror = await startMirror(panel);
  // The mirror fails its first two probes, so the panel wins the race at the start.
  mirror.fail(probePath, 'server-error', 2);
  announce(panel, { api: [panel.url, mirror.url] });
  const { store } = await startPanelApp({ panel });
  // Waits until both failures are used up. Otherwise the probe after the resume could meet one of
  // them, and no endpoint would be left.
  await mirror.arrival(probePath, 2);
  const sync = vi.spyOn(store.get(subscriptionServiceProvider), 'sync');
  await signIn(store, email);

  panel.fail(probePath, 'server-error');
  page.dispatchEvent(new Event('visibilitychange'));
  await expect.poll(() => endpointsOf(store)).toEqual([mirror.url, mirror.url]);
  // Read once and without polling, so the last, forced sync must already have been asked for when
  // the new endpoints show.
  expect(sync.mock.calls).toEqual([[{ force: true }], [{ force: false }], [{ force: true }]]);
});

test('a sync that fails because the host was lost is repeated when the host is back', async () => {
  // Set before the app starts, so that the listeners registered during the start are recorded and
  // can be called below.
  const watch = vi.spyOn(bridge, 'onState');
  const { store } = await startPanelApp();
  // Each attempt to save the owner of a profile is rejected as if the host had gone, so the sync
  // fails and no profile is left behind.
  const saving = vi.spyOn(profileOwners, 'put').mockRejectedValue(new BridgeError('lost', 'No host'));
  onTestFinished(() => void vi.restoreAllMocks());
  await signIn(store, email);
  expect(await store.get(subscriptionServiceProvider).sync()).toBe('failed');
  expect(profileLabels(store)).toEqual([]);

  // Must come before the state change, as the repeated sync would otherwise fail in the same way.
  saving.mockRestore();
  // Plays the return of the host by calling the recorded listeners directly. The real connection
  // is not touched.
  for (const [listener] of watch.mock.calls)
    for (const state of ['connecting', 'connected'] as const) listener(state);
  await expect.poll(() => profileLabels(store)).toEqual(['我的套餐']);
});

test('the support chat is reset at sign-in and at sign-out', async () => {
  const { store } = await startPanelApp();
  const reset = vi.spyOn(store.get(supportChatProvider), 'resetSession');
  await signIn(store, email);
  // Waits for the first reset before signing out, so the second one can be put down to the
  // sign-out.
  await expect.poll(() => reset.mock.calls.length).toBe(1);
  await store.get(authStateNotifierProvider).signOut();
  await expect.poll(() => reset.mock.calls.length).toBe(2);
});

test('IPv6 is turned on once per installation, after the app is initialized', async () => {
  const ipv6 = (store: Store) => store.get(patchBraskConfigProvider).ipv6;
  const { store } = await startPanelApp();
  expect(ipv6(store)).toBe(false);
  store.set(initProvider, true);
  // The stored marker is what limits this to once. Waiting for it also shows that the setting has
  // been changed by the time the marker can be read.
  await expect.poll(() => preferences.get('xb_ipv6_default_applied_v1')).toBe(true);
  expect(ipv6(store)).toBe(true);
  stopModule(store);

  const restarted = await startModule();
  // Stands for a user who has turned IPv6 off. The marker from the first run must keep the second
  // initialization from turning it on again.
  restarted.set(patchBraskConfigProvider, (config) => ({ ...config, ipv6: false }));
  restarted.set(initProvider, true);
  await preferences.isInit();
  expect(ipv6(restarted)).toBe(false);
});

// With the switch on, the app is set to Chinese whatever the device says. With it off, no locale
// is stored and the header follows the device: `ru-KZ` becomes `ru-RU`, `zh-Hant-TW` becomes
// `zh-CN`, and `fr`, which has no match, becomes `en-US`.
test.each([
  ['true', 'ru-KZ', 'zh-CN', 'zh_CN'],
  ['false', 'ru-KZ', 'ru-RU', null],
  ['false', 'zh-Hant-TW', 'zh-CN', null],
  ['false', 'fr', 'en-US', null],
])(
  'with the shell switch %s, a device in %s asks the panel for %s',
  async (shell, language, header, locale) => {
    // Stubbed before the app starts, because the login request that is checked below is sent
    // during the start.
    vi.stubGlobal('navigator', { language });
    onTestFinished(() => void vi.unstubAllGlobals());
    const { panel, store } = await startPanelApp({ email, brand: { SHELL_ENABLED: shell } });
    expect(panel.received('/api/v1/passport/auth/login')[0]?.headers['content-language']).toBe(header);
    expect(store.get(appSettingProvider).locale).toBe(locale);
  },
);
