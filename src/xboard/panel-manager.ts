/** What the module does when the VPN starts or stops, a user signs in or out, an endpoint wins, or the app resumes. */
import { commonPrint } from '../common/app-log.ts';
import { derived, listen, type Store } from '../common/atoms.ts';
import { onVisibilityChange } from '../native/lifecycle.ts';
import { preferences } from '../native/preferences.ts';
import { initProvider, isListeningProvider, isStartProvider } from '../providers/running.ts';
import { appSettingProvider, patchBraskConfigProvider } from '../providers/settings.ts';
import { xboardConfig } from './config.ts';
import { logFailure, SentryBootstrap } from './crash-reports/reporter.ts';
import { probeEndpoint } from './endpoints/probe.ts';
import { EndpointRaceController } from './endpoints/race.ts';
import {
  apiEndpointProvider,
  authStateProvider,
  moduleLifetimeProvider,
  xboardSdkProvider,
  type AuthState,
} from './state.ts';
import { subscriptionServiceProvider } from './subscription/sync.ts';
import { SubscriptionTriggers } from './subscription/triggers.ts';
import { geoUpdateServiceProvider } from './updates/geo-data.ts';
import { updateServiceProvider } from './updates/update-check.ts';

export const createRaceController = (store: Store) =>
  new EndpointRaceController({
    probe: (url) => probeEndpoint(store, url),
    onApiWinner(url) {
      const wasInUse = url === store.get(apiEndpointProvider);
      store.get(xboardSdkProvider)?.updateBaseUrl(url);
      store.set(apiEndpointProvider, url);
      SentryBootstrap.setTag('endpoint.current', url);
      store.get(updateServiceProvider).apiChanged();
      if (wasInUse) SubscriptionTriggers.afterEndpointConfirmed(store);
      else SubscriptionTriggers.afterEndpointChange(store);
    },
    afterSubscriptionWinner: () => retrySync(store),
  });

/** Lasts as long as the module. */
export function reactToApp(store: Store, race: EndpointRaceController): void {
  const stops = [
    listen(store, authStateProvider, (state, previous) => sessionChanged(store, state, previous), {
      now: true,
    }),
    ...followVpn(store, race),
    onVisibilityChange((isVisible) => visibilityChanged(store, race, isVisible)),
    applyDefaults(store),
  ];
  store.get(moduleLifetimeProvider).signal.addEventListener('abort', () => stops.forEach((stop) => stop()));
}

/** `previous` is undefined for the state found at start-up. */
function sessionChanged(store: Store, state: AuthState, previous?: AuthState): void {
  SentryBootstrap.setTag('auth.state', state);
  if (state === 'authenticated') SubscriptionTriggers.afterLogin(store);
  if (previous && [state, previous].includes('authenticated'))
    resetSupportChat(store).catch((error: unknown) => logFailure('support chat reset failed', error));
}

/** The next user must not see the conversation of the last. */
async function resetSupportChat(store: Store): Promise<void> {
  const { supportChatProvider } = await import('./support-chat.ts');
  if (!store.get(moduleLifetimeProvider).signal.aborted) await store.get(supportChatProvider).resetSession();
}

/** A started VPN carries requests only once the core listens. A race before that would measure the direct route. */
const isVpnCarryingProvider = derived((get) => get(isStartProvider) && get(isListeningProvider));

function followVpn(store: Store, race: EndpointRaceController): (() => void)[] {
  const routeChanged = (isVpn: boolean) => {
    race.setVpnActive(isVpn);
    if (isVpn) checkForUpdate(store);
  };
  const geoData = store.get(geoUpdateServiceProvider);
  const startChanged = (isStart: boolean, wasStart = false) => {
    if (isStart) geoData.scheduleAfterVpnStart();
    else if (wasStart) geoData.cancelScheduled();
  };
  return [
    listen(store, isVpnCarryingProvider, routeChanged, { now: true }),
    listen(store, isStartProvider, startChanged, { now: true }),
  ];
}

function visibilityChanged(store: Store, race: EndpointRaceController, isVisible: boolean): void {
  if (!isVisible) return commonPrint.log('[XboardLifecycle] paused (mobile) → 暂停 Timer');
  commonPrint.log('[XboardLifecycle] resumed (mobile) → 重启 Timer');
  retrySync(store);
  SubscriptionTriggers.onResume(store);
  checkForUpdate(store);
  race.raceAgain();
}

/** A sync that waits for its retry timer runs now. */
function retrySync(store: Store): void {
  if (store.get(authStateProvider) === 'authenticated') store.get(subscriptionServiceProvider).retryNow();
}

const checkForUpdate = (store: Store) =>
  void store.get(updateServiceProvider).automaticCheck({ automatic: true });

function applyDefaults(store: Store): () => void {
  if (xboardConfig().shellEnabled)
    store.set(appSettingProvider, (setting) => ({ ...setting, locale: 'zh_CN' }));
  const whenInitialized = (isInitialized: boolean) => {
    if (isInitialized)
      enableIpv6Once(store).catch((error: unknown) => logFailure('default-ipv6 apply failed', error));
  };
  return listen(store, initProvider, whenInitialized, { now: true });
}

const ipv6DefaultKey = 'xb_ipv6_default_applied_v1';

/** Once per installation, so that the user can turn it off for good. */
async function enableIpv6Once(store: Store): Promise<void> {
  if ((await preferences.get(ipv6DefaultKey)) === true) return;
  store.set(patchBraskConfigProvider, (config) => ({ ...config, ipv6: true }));
  await preferences.set(ipv6DefaultKey, true);
}
