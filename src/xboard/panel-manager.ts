/** What the module does when the VPN starts or stops, a user signs in or out, the app resumes, or the host is back. */
import { commonPrint } from '../common/app-log.ts';
import { derived, listen, type Store } from '../common/atoms.ts';
import { onReconnect, onVisibilityChange } from '../native/lifecycle.ts';
import { httpProvider } from '../providers/http-access.ts';
import { isStartProvider } from '../providers/running.ts';
import { logFailure, SentryBootstrap } from './crash-reports/reporter.ts';
import type { EndpointRaceController } from './endpoints/race.ts';
import { authStateProvider, moduleLifetimeProvider, type AuthState } from './state.ts';
import { subscriptionServiceProvider } from './subscription/sync.ts';
import { SubscriptionTriggers } from './subscription/triggers.ts';
import { geoUpdateServiceProvider } from './updates/geo-data.ts';
import { updateServiceProvider } from './updates/update-check.ts';

/** Lasts as long as the module. */
export function panelManager(store: Store, race: EndpointRaceController): void {
  const stops = [
    listen(store, authStateProvider, (state, previous) => sessionChanged(store, state, previous), {
      now: true,
    }),
    ...followVpn(store, race),
    onVisibilityChange((isVisible) => visibilityChanged(store, race, isVisible)),
    // A sync that the host did not survive has failed.
    onReconnect(() => void store.get(subscriptionServiceProvider).repeatIfNeeded()),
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

/** Whether the app's own requests go through the VPN. `isStartProvider` changes before they do. */
const isVpnInUseProvider = derived((get) => Boolean(get(httpProvider).options.proxy));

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
    listen(store, isVpnInUseProvider, routeChanged, { now: true }),
    listen(store, isStartProvider, startChanged, { now: true }),
  ];
}

function visibilityChanged(store: Store, race: EndpointRaceController, isVisible: boolean): void {
  if (!isVisible) return commonPrint.log('[XboardLifecycle] paused (mobile) → 暂停 Timer');
  commonPrint.log('[XboardLifecycle] resumed (mobile) → 重启 Timer');
  store.get(subscriptionServiceProvider).retryNow();
  SubscriptionTriggers.onResume(store);
  checkForUpdate(store);
  race.raceAgain();
}

const checkForUpdate = (store: Store) =>
  void store.get(updateServiceProvider).automaticCheck({ automatic: true });
