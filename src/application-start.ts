/** Runs once after the first frame, in order: checks, terms, core, run state, then updates, links and shortcut. */
import { createElement } from 'react';
import { bridge } from '../bridge/client.ts';
import { isLost } from '../bridge/contract.ts';
import { permissionsProvider } from './actions/permissions.ts';
import { profilesActionProvider } from './actions/profiles/profiles-action.ts';
import { errorText } from './actions/safe-run.ts';
import { setupActionProvider } from './actions/setup-action.ts';
import { systemActionProvider } from './actions/system-action.ts';
import { commonPrint } from './common/app-log.ts';
import type { Store } from './common/atoms.ts';
import { isShellEnabled } from './common/brand.ts';
import { serialQueue } from './common/queue.ts';
import { pause } from './common/timing.ts';
import { currentAppLocalizations } from './l10n/localizations.ts';
import { Log } from './models/log.ts';
import { app } from './native/app.ts';
import { listenForAppLinks } from './native/app-links.ts';
import { preferences } from './native/preferences.ts';
import { showDisclaimer, showMessage } from './navigation/messages.ts';
import type { PanelModule } from './panel-module.ts';
import { Logs } from './providers/activity.ts';
import { initProvider } from './providers/running.ts';
import { appSettingProvider, currentProfileIdProvider } from './providers/settings.ts';

const updatePause = 20 * 60 * 1000;

/** Returns a function that stops the timers and listeners started here. */
export function startApplication(store: Store, panel: PanelModule): () => void {
  const stops = [logUncaughtErrors()];
  let isStopped = false;
  const keep = (stop: () => void) => (isStopped ? stop() : void stops.push(stop));
  void run(store, panel, keep);
  return () => {
    isStopped = true;
    stops.forEach((stop) => stop());
  };
}

async function run(store: Store, panel: PanelModule, keep: (stop: () => void) => void): Promise<void> {
  // Let the first frame render.
  await pause();
  // A branded app checks its panel for updates instead.
  if (!isShellEnabled())
    void import('./actions/release.ts').then(({ autoCheckUpdate }) => autoCheckUpdate(store));
  if (!(await hasPreferences()) || !(await hasAgreed(store, panel)))
    return store.get(systemActionProvider).exit();

  await restoreRunState(store);
  keep(commonPrint.listen((payload, logLevel) => store.set(Logs.add, Log({ payload, logLevel }))));
  void store.get(permissionsProvider).refresh();
  // Must start after the core, which validates the downloads.
  keep(repeat(() => store.get(profilesActionProvider).autoUpdateProfiles()));
  // One offer at a time: adding a profile closes all dialogs, and would dismiss the next one.
  const offers = serialQueue();
  keep(listenForAppLinks((url) => void offers(() => offerProfile(store, url))));
  // Register the shortcut again after a host restart.
  keep(
    bridge.onState(
      (state) => state === 'connected' && void app.initShortcuts(currentAppLocalizations().toggle),
    ),
  );
}

/** Connects the core, and starts the proxy if it should run. */
export async function restoreRunState(store: Store): Promise<void> {
  const setup = store.get(setupActionProvider);
  const profileId = store.get(currentProfileIdProvider);
  await setup.initStatus();
  store.set(initProvider, true);
  // Profile switches and edits were ignored until now. An unchanged profile sends nothing to the core.
  if (profileId === store.get(currentProfileIdProvider)) setup.applyProfileDebounce();
  else void setup.switchProfile();
}

async function hasPreferences(): Promise<boolean> {
  if (await preferences.isInit()) return true;
  const texts = currentAppLocalizations();
  if (await showMessage(texts.cacheCorrupt, { title: texts.tip })) await preferences.clearPreferences();
  return false;
}

async function hasAgreed(store: Store, panel: PanelModule): Promise<boolean> {
  if (store.get(appSettingProvider).disclaimerAccepted) return true;
  if (!(await (panel.showWelcome?.(store) ?? showDisclaimer()))) return false;
  store.set(appSettingProvider, (setting) => ({ ...setting, disclaimerAccepted: true }));
  return true;
}

/** Logs uncaught errors and unhandled rejections. */
function logUncaughtErrors(): () => void {
  const log = (event: ErrorEvent | PromiseRejectionEvent) => {
    const error: unknown = 'reason' in event ? event.reason : event.error;
    // Events without an error are browser warnings, such as "ResizeObserver loop".
    if (!error) return;
    // Not a bug: the host disconnected during a call that nobody awaited. The page already shows that.
    if (isLost(error)) event.preventDefault();
    const stack = error instanceof Error ? ` stack: ${error.stack}` : '';
    commonPrint.log(`exception: ${errorText(error)}${stack}`, 'warning');
  };
  addEventListener('error', log);
  addEventListener('unhandledrejection', log);
  return () => {
    removeEventListener('error', log);
    removeEventListener('unhandledrejection', log);
  };
}

/** Runs the task now, then again `updatePause` after each run ends. */
function repeat(task: () => Promise<void>): () => void {
  let isStopped = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const pass = async () => {
    await task();
    if (!isStopped) timer = setTimeout(() => void pass(), updatePause);
  };
  void pass();
  return () => {
    isStopped = true;
    clearTimeout(timer);
  };
}

async function offerProfile(store: Store, url: string): Promise<void> {
  const texts = currentAppLocalizations();
  const address = createElement('u', { style: { color: 'var(--primary)' } }, url);
  const question = createElement(
    'span',
    null,
    `${texts.doYouWantToPass} `,
    address,
    ` ${texts.createProfile}`,
  );
  if (await showMessage(question, { title: texts.addProfile }))
    void store.get(profilesActionProvider).addProfileFromUrl(url);
}
