import { expect, onTestFinished, test, vi } from 'vitest';
import { bootstrapDocument, bootstrapPath } from '../../sample/documents.ts';
import { startPanelApp } from '../../testing/panel/panel-app.ts';
import { signIn, startModule, stopModule } from '../../testing/panel/start-module.ts';
import { startPanel, type Panel } from '../../testing/panel/start-panel.ts';
import { subscriptionPath } from '../../testing/panel/synced-profiles.ts';
import { freePort, startSite } from '../../testing/servers.ts';
import { connectHost } from '../../testing/start-host.ts';
import type { Store } from '../common/atoms.ts';
import { pause } from '../common/timing.ts';
import { preferences } from '../native/preferences.ts';
import { profilesProvider } from '../providers/database/profiles.ts';
import { initProvider, isListeningProvider, runTimeProvider } from '../providers/running.ts';
import { appSettingProvider, patchBraskConfigProvider } from '../providers/settings.ts';
import { loadState } from '../state.ts';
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
import { isSyncingProvider, subscriptionServiceProvider } from './subscription/sync.ts';
import { supportChatProvider } from './support-chat.ts';
import { geoUpdateServiceProvider } from './updates/geo-data.ts';

const email = 'anna@example.com';
const probePath = '/api/v1/guest/comm/config';
const unreachable = { API_URL: 'https://api.test', SUBSCRIPTION_URL: 'https://subscription.test' };

const endpointsOf = (store: Store) => [
  store.get(apiEndpointProvider),
  store.get(injectedRaceControllerProvider)?.orderedSubscriptionEndpoints()[0]?.url,
];
const profileLabels = (store: Store) => store.get(profilesProvider).map(({ label }) => label);

/** Another endpoint of the same provider. */
async function startMirror({ data }: Panel): Promise<Panel> {
  const mirror = await startPanel({ data });
  onTestFinished(() => mirror.stop());
  return mirror;
}

const announce = (panel: Panel, endpoints: Parameters<typeof bootstrapDocument>[1]) =>
  panel.respond(bootstrapPath, 200, bootstrapDocument(panel.data.key, endpoints));

/** Only the phase that the first screen waits for. */
async function startUntilFirstScreen(): Promise<Store> {
  const store = await loadState();
  onTestFinished(() => stopModule(store));
  await XboardModule.bootstrap?.(store);
  return store;
}

test('a user gets lines although the first bootstrap URL is dead and the first endpoint is silent', async () => {
  const panel = await startPanel();
  const silent = await startMirror(panel);
  silent.fail('*', 'silent');
  announce(panel, { api: [silent.url, panel.url] });
  const BOOTSTRAP_URLS = `http://127.0.0.1:${await freePort()}/, ${panel.url}${bootstrapPath}`;

  const { store } = await startPanelApp({ panel, email, brand: { ...unreachable, BOOTSTRAP_URLS } });
  expect(endpointsOf(store)).toEqual([panel.url, panel.url]);
  await expect.poll(() => profileLabels(store)).toEqual(['我的套餐']);
});

test('with every server silent, a restart opens from the cache with its login and profile', async () => {
  const { panel, store } = await startPanelApp({ email, brand: unreachable });
  await expect.poll(() => profileLabels(store)).toEqual(['我的套餐']);
  stopModule(store);
  panel.fail('*', 'silent');

  const restarted = await startUntilFirstScreen();
  expect(restarted.get(bootstrapReadyProvider)).toBe(true);
  expect(restarted.get(authStateProvider)).toBe('authenticated');
  expect(endpointsOf(restarted)).toEqual([panel.url, panel.url]);
  expect(restarted.get(xboardSdkProvider)?.httpService.baseUrl).toBe(panel.url);
  expect(profileLabels(restarted)).toEqual(['我的套餐']);
  expect(restarted.get(isSyncingProvider)).toBe(true);
});

test('when no document can be downloaded, the endpoints of the cached one are raced', async () => {
  const panel = await startPanel();
  const mirror = await startMirror(panel);
  announce(panel, { api: [panel.url, mirror.url] });
  stopModule((await startPanelApp({ panel })).store);
  await panel.stop();
  expect(endpointsOf(await startModule())).toEqual([mirror.url, mirror.url]);
});

test('an endpoint that redirects to another origin fails its probe', async () => {
  const { panel, store } = await startPanelApp();
  const moved = await startSite(({ url = '' }, response) => {
    const location = url.startsWith('/away') ? panel.url + probePath : '/config';
    response.writeHead(url === '/config' ? 200 : 301, { location }).end();
  });
  onTestFinished(() => moved.stop());
  expect(await probeEndpoint(store, `http://127.0.0.1:${moved.port}/away`)).toBe(false);
  expect(await probeEndpoint(store, `http://127.0.0.1:${moved.port}/here`)).toBe(true);
});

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
    panel.requests.length = 0;
    panel.fail(path, 'silent', 1);
    if (first.includes('fail')) panel.respond(path, 200, 'garbage');

    // The download is held back, and must not run into its timeout on a busy machine.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    const store = await startUntilFirstScreen();
    const firstSync = store.get(subscriptionServiceProvider).sync();
    await panel.arrival(path);
    const finish = () => (panel.release(), firstSync);
    if (first.startsWith('has')) await finish();
    if (isNewList) announce(panel, { api: [panel.url], subscription: [mirror.url] });
    await XboardModule.bootstrapAsync?.(store);
    await finish();
    vi.useRealTimers();
    await pause();
    await expect.poll(() => store.get(isSyncingProvider)).toBe(false);
    expect([panel, mirror].map((each) => each.received(path).length)).toEqual(downloads);
  },
);

test('before any download, the shipped document names the endpoints', async () => {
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
  expect(endpointsOf(store)).toEqual([unreachable.API_URL, undefined]);
});

test('overseas endpoints take over once the VPN carries traffic, and a stop cancels the geo refresh', async () => {
  const panel = await startPanel();
  const overseas = await startMirror(panel);
  overseas.fail(probePath, 'server-error', 2);
  announce(panel, { api: [panel.url, { url: overseas.url, region: 'overseas' }] });
  const { store } = await startPanelApp({ panel });
  await overseas.arrival(probePath, 2);
  const geo = store.get(geoUpdateServiceProvider);
  const schedule = vi.spyOn(geo, 'scheduleAfterVpnStart').mockImplementation(() => {});
  const cancel = vi.spyOn(geo, 'cancelScheduled');

  store.set(runTimeProvider, 0);
  expect(store.get(injectedRaceControllerProvider)?.vpnActive).toBe(false);
  store.set(isListeningProvider, true);
  await expect.poll(() => endpointsOf(store)).toEqual([overseas.url, overseas.url]);
  store.set(runTimeProvider, 1000);
  store.set(runTimeProvider, null);
  expect([schedule.mock.calls.length, cancel.mock.calls.length]).toEqual([1, 1]);
});

test('a resume finds another endpoint, which is then synced from', async () => {
  const page = Object.assign(new EventTarget(), { visibilityState: 'visible' });
  vi.stubGlobal('document', page);
  onTestFinished(() => void vi.unstubAllGlobals());
  const panel = await startPanel();
  const mirror = await startMirror(panel);
  mirror.fail(probePath, 'server-error', 2);
  announce(panel, { api: [panel.url, mirror.url] });
  const { store } = await startPanelApp({ panel });
  await mirror.arrival(probePath, 2);
  const sync = vi.spyOn(store.get(subscriptionServiceProvider), 'sync');
  await signIn(store, email);

  panel.fail(probePath, 'server-error');
  page.dispatchEvent(new Event('visibilitychange'));
  await expect.poll(() => endpointsOf(store)).toEqual([mirror.url, mirror.url]);
  expect(sync.mock.calls).toEqual([[{ force: true }], [{ force: false }], [{ force: true }]]);
});

test('the support chat is reset at sign-in and at sign-out', async () => {
  const { store } = await startPanelApp();
  const reset = vi.spyOn(store.get(supportChatProvider), 'resetSession');
  await signIn(store, email);
  await expect.poll(() => reset.mock.calls.length).toBe(1);
  await store.get(authStateNotifierProvider).signOut();
  await expect.poll(() => reset.mock.calls.length).toBe(2);
});

test('IPv6 is turned on once per installation, after the app is initialized', async () => {
  const ipv6 = (store: Store) => store.get(patchBraskConfigProvider).ipv6;
  const { store } = await startPanelApp();
  expect(ipv6(store)).toBe(false);
  store.set(initProvider, true);
  await expect.poll(() => preferences.get('xb_ipv6_default_applied_v1')).toBe(true);
  expect(ipv6(store)).toBe(true);
  stopModule(store);

  const restarted = await startModule();
  restarted.set(patchBraskConfigProvider, (config) => ({ ...config, ipv6: false }));
  restarted.set(initProvider, true);
  await preferences.isInit();
  expect(ipv6(restarted)).toBe(false);
});

test.each([
  ['true', 'ru-KZ', 'zh-CN', 'zh_CN'],
  ['false', 'ru-KZ', 'ru-RU', null],
  ['false', 'zh-Hant-TW', 'zh-CN', null],
  ['false', 'fr', 'en-US', null],
])(
  'with the shell switch %s, a device in %s asks the panel for %s',
  async (shell, language, header, locale) => {
    vi.stubGlobal('navigator', { language });
    onTestFinished(() => void vi.unstubAllGlobals());
    const { panel, store } = await startPanelApp({ email, brand: { SHELL_ENABLED: shell } });
    expect(panel.received('/api/v1/passport/auth/login')[0]?.headers['content-language']).toBe(header);
    expect(store.get(appSettingProvider).locale).toBe(locale);
  },
);
