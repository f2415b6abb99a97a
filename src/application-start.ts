/** Once after the first frame, in order: checks, terms, core, run state, then updates, links and shortcut. */
import { createElement } from 'react';
import { isLost } from '../bridge/contract.ts';
import { permissionsProvider } from './actions/permissions.ts';
import { profilesActionProvider } from './actions/profiles/profiles-action.ts';
import { autoCheckUpdate } from './actions/release.ts';
import { errorText } from './actions/safe-run.ts';
import { setupActionProvider } from './actions/setup-action.ts';
import { systemActionProvider } from './actions/system-action.ts';
import { commonPrint } from './common/app-log.ts';
import type { Store } from './common/atoms.ts';
import { isShellEnabled } from './common/brand.ts';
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
import { appSettingProvider } from './providers/settings.ts';

const updatePause = 20 * 60 * 1000;

/** Answers the function that ends what goes on afterwards. */
export function startApplication(store: Store, panel: PanelModule): () => void {
  const stops = [logFaults()];
  let isOver = false;
  const keep = (stop: () => void) => (isOver ? stop() : void stops.push(stop));
  void run(store, panel, keep);
  return () => {
    isOver = true;
    stops.forEach((stop) => stop());
  };
}

async function run(store: Store, panel: PanelModule, keep: (stop: () => void) => void): Promise<void> {
  // The first frame is not kept waiting.
  await pause();
  // A brand's app looks for its updates at its panel.
  if (!isShellEnabled()) void autoCheckUpdate(store);
  if (!(await hasPreferences()) || !(await hasAgreed(store, panel)))
    return store.get(systemActionProvider).exit();

  const setup = store.get(setupActionProvider);
  await setup.initStatus();
  store.set(initProvider, true);
  // A profile that was chosen meanwhile; an unchanged one sends nothing.
  setup.applyProfileDebounce();
  keep(commonPrint.listen((payload, logLevel) => store.set(Logs.add, Log({ payload, logLevel }))));
  void store.get(permissionsProvider).refresh();
  // Not before: the core has to check what is downloaded.
  keep(repeat(() => store.get(profilesActionProvider).autoUpdateProfiles()));
  keep(listenForAppLinks((url) => void offerProfile(store, url)));
  void app.initShortcuts(currentAppLocalizations().toggle);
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

/** The one place for faults that nobody expected. */
function logFaults(): () => void {
  const log = (event: ErrorEvent | PromiseRejectionEvent) => {
    const fault: unknown = 'reason' in event ? event.reason : event.error;
    // Without one it is a remark of the browser, as on a layout that took two rounds.
    if (!fault) return;
    // No fault of the app: the phone went away under a call that nobody waited for, which the page says by itself.
    if (isLost(fault)) event.preventDefault();
    const stack = fault instanceof Error ? ` stack: ${fault.stack}` : '';
    commonPrint.log(`exception: ${errorText(fault)}${stack}`, 'warning');
  };
  addEventListener('error', log);
  addEventListener('unhandledrejection', log);
  return () => {
    removeEventListener('error', log);
    removeEventListener('unhandledrejection', log);
  };
}

/** The first pass begins at once, each further one a while after the last has ended. */
function repeat(task: () => Promise<void>): () => void {
  let isOver = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const pass = async () => {
    await task();
    if (!isOver) timer = setTimeout(() => void pass(), updatePause);
  };
  void pass();
  return () => {
    isOver = true;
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
    await store.get(profilesActionProvider).addProfileFromUrl(url);
}
