/** Starts the panel module: crash reports first, then what is on the device, then what the network adds. */
import { noProfileTextProvider } from '../actions/setup-action.ts';
import { commonPrint } from '../common/app-log.ts';
import type { Store } from '../common/atoms.ts';
import { showDisclaimer } from '../navigation/messages.ts';
import { rootNavigator } from '../navigation/navigator.ts';
import { logOnDevice } from '../native/device-log.ts';
import { preferences } from '../native/preferences.ts';
import type { PanelModule } from '../panel-module.ts';
import type { SdkLogging } from '../panelkit/logger.ts';
import { XBoardSDK } from '../panelkit/sdk.ts';
import { httpProvider, providerHttpProvider } from '../providers/http-access.ts';
import { applyDefaults } from './app-defaults.ts';
import { createAppRace } from './app-race.ts';
import { xboardConfig } from './config.ts';
import { startCrashReports } from './crash-reports/early-start.ts';
import { logFailure, SentryBootstrap } from './crash-reports/reporter.ts';
import type { BootstrapPayload } from './endpoints/bootstrap-document.ts';
import { fetchBootstrap, loadLocalBootstrap } from './endpoints/bootstrap-sources.ts';
import { panelManager } from './panel-manager.ts';
import { openOrderPrefix } from './session/account-preferences.ts';
import { authStateNotifierProvider } from './session/session.ts';
import { createTokenStorage } from './session/token-storage.ts';
import { noProfileReasonProvider } from './shell/home/connect-gate.ts';
import {
  apiEndpointProvider,
  bootstrapReadyProvider,
  injectedRaceControllerProvider,
  moduleLifetimeProvider,
  ownerKeyProvider,
  xboardSdkProvider,
} from './state.ts';
import { SubscriptionTriggers } from './subscription/triggers.ts';
import { updateServiceProvider } from './updates/update-check.ts';
import { prepareXbTheme } from './widgets/XbBrandTheme.tsx';
import { XbToastLayer } from './widgets/XbCenterToast.tsx';

export const XboardModule: PanelModule = {
  startCrashReports: async () => startCrashReports(),
  bootstrap,
  Overlay: XbToastLayer,
  bootstrapAsync,
  finishStartup: (store) => store.get(injectedRaceControllerProvider)?.finishStartup(),
  showWelcome,
  reportFailure: (stage, error) => SentryBootstrap.reportSwallowed(error, stage),
};

/** The first screen waits for this, so it reads only what is on the device, and all of that at once. */
async function bootstrap(store: Store): Promise<void> {
  SentryBootstrap.setTag('bootstrap.stage', 'sync_start');
  store.get(moduleLifetimeProvider).signal.addEventListener('abort', () => SentryBootstrap.stop());
  const [sdk, payload] = await Promise.all([
    startSdk(store),
    loadLocalBootstrap(),
    guarded('brand theme failed', prepareXbTheme),
  ]);
  publish(store, sdk, payload);

  const race = createAppRace(store);
  race.setCandidates(payload?.apiEndpoints ?? [], payload?.subscriptionEndpoints ?? []);
  store.set(injectedRaceControllerProvider, race);
  store.set(bootstrapReadyProvider, true);
  await guarded('auth restore failed', () => store.get(authStateNotifierProvider).restore());
  await SubscriptionTriggers.start(store);
  panelManager(store, race);
  if (xboardConfig().shellEnabled) store.set(noProfileTextProvider, noProfileReasonProvider);
  applyDefaults(store);
  SentryBootstrap.setTag('bootstrap.stage', 'sync_done');
}

/** Milliseconds that the bootstrap document has before the race starts without it. */
const documentHeadStart = 2000;

async function bootstrapAsync(store: Store): Promise<void> {
  void store.get(updateServiceProvider).automaticCheck({ automatic: false });
  void guarded('open order not followed', () => followOpenOrder(store));
  const race = store.get(injectedRaceControllerProvider);
  if (!race) return log('async: race controller 未就绪，跳过竞速');
  SentryBootstrap.setTag('bootstrap.stage', 'async_start');
  // An unresponsive bootstrap URL must not hide a working endpoint of the local document.
  const timer = setTimeout(() => race.raceAgain(), documentHeadStart);
  const payload = await fetchBootstrap(store);
  clearTimeout(timer);
  // Otherwise the candidates of the local document stay.
  if (payload) race.setCandidates(payload.apiEndpoints, payload.subscriptionEndpoints);
  if (!race.hasCandidates) return SentryBootstrap.setTag('bootstrap.stage', 'async_no_endpoints');
  await race.raceApi();
  await race.raceSubscription();
  SentryBootstrap.setTag('bootstrap.stage', 'async_done');
}

/** An order that the user left open is followed until it is final. */
async function followOpenOrder(store: Store): Promise<void> {
  const order = await preferences.get(openOrderPrefix + store.get(ownerKeyProvider));
  if (typeof order !== 'string') return;
  const { orderFollowerProvider } = await import('./pages/orders/order-follower.ts');
  store.get(orderFollowerProvider).resume(order);
}

/** If the dialog cannot be loaded, the app's disclaimer asks instead: start-up waits for the user's decision. */
async function showWelcome(): Promise<boolean> {
  try {
    const { showXbWelcomeDialog } = await import('./pages/about/XbWelcomeDialog.tsx');
    return await showXbWelcomeDialog(rootNavigator);
  } catch (error) {
    logFailure('welcome dialog failed', error);
    return showDisclaimer();
  }
}

/** Reads the stored token, and sends nothing. */
async function startSdk(store: Store): Promise<XBoardSDK> {
  const { apiBaseUrl, bootstrapKey, shellEnabled } = xboardConfig();
  if (!bootstrapKey) log('no AES key → persistent login unavailable');
  const storage = createTokenStorage(() => log('secure_storage 不可用 → 降级 AES-SharedPrefs（ζ1）'));
  const sdk = new XBoardSDK();
  await sdk.initialize({
    baseUrl: apiBaseUrl,
    http: () => store.get(providerHttpProvider),
    storage,
    logging: sdkLogging,
  });
  // The first screen need not wait for it, and after a failure the next start tries again.
  storage.discardStrayItems().catch(() => {});
  const { headers, secrets } = sdk.httpService;
  headers.set('Content-Language', contentLanguageFor(shellEnabled ? 'zh-CN' : deviceLocale()));
  SentryBootstrap.attach({ http: () => store.get(httpProvider), hideSecrets: (text) => secrets.hide(text) });
  return sdk;
}

const sdkLogging: SdkLogging = {
  onLog(level, message, error) {
    if (xboardConfig().sdkLoggingEnabled) console.log(`XBoardSDK ${level}: ${message}`, error ?? '');
    SentryBootstrap.forwardSdkLog(level, message, error);
  },
  onBusinessRejection: (rejection) => SentryBootstrap.addBusinessRejectionBreadcrumb(rejection),
  onMisfit: logOnDevice,
};

const deviceLocale = () => globalThis.navigator?.language ?? '';

function contentLanguageFor(locale: string): string {
  const [language] = locale.toLowerCase().split(/[-_]/);
  return language === 'zh' ? 'zh-CN' : language === 'ru' ? 'ru-RU' : 'en-US';
}

/** Until a race has been run, the first endpoint is used; without a document, the brand's default. */
function publish(store: Store, sdk: XBoardSDK, payload: BootstrapPayload | null): void {
  const api = payload?.apiEndpoints[0]?.url ?? xboardConfig().apiBaseUrl;
  sdk.updateBaseUrl(api);
  store.set(apiEndpointProvider, api);
  store.set(xboardSdkProvider, sdk);
}

const log = (message: string) => commonPrint.log(`[XboardModule] ${message}`, 'warning');

/** A step whose failure must not keep the later ones from running. */
const guarded = (stage: string, step: () => Promise<unknown>) =>
  step().catch((error: unknown) => logFailure(stage, error));
