/** Once after the first frame, in order: checks, terms, core, run state, then updates, links and shortcut. */
import { connectCore } from './actions/connect/connect-core.ts';
import { permissionsProvider } from './actions/permissions.ts';
import { profilesActionProvider } from './actions/profiles-action.ts';
import { autoCheckUpdate } from './actions/release.ts';
import { setupActionProvider } from './actions/setup-action.ts';
import { errorText, safeRun } from './actions/safe-run.ts';
import { systemActionProvider } from './actions/system-action.ts';
import { commonPrint } from './common/app-log.ts';
import type { Store } from './common/atoms.ts';
import { pause } from './common/timing.ts';
import { currentAppLocalizations } from './l10n/localizations.ts';
import { Log } from './models/log.ts';
import { app } from './native/app.ts';
import { listenForAppLinks } from './native/app-links.ts';
import { preferences } from './native/preferences.ts';
import { showDisclaimer, showMessage } from './navigation/messages.ts';
import { Logs } from './providers/activity.ts';
import { initProvider } from './providers/running.ts';
import { appSettingProvider } from './providers/settings.ts';

const updatePause = 20 * 60 * 1000;

/** Answers the function that ends what goes on afterwards. */
export function startApplication(store: Store): () => void {
  const stops = [logFaults()];
  let isOver = false;
  const keep = (stop: () => void) => (isOver ? stop() : void stops.push(stop));
  void run(store, keep);
  return () => {
    isOver = true;
    stops.forEach((stop) => stop());
  };
}

async function run(store: Store, keep: (stop: () => void) => void): Promise<void> {
  // The first frame is not kept waiting.
  await pause();
  const profiles = store.get(profilesActionProvider);
  void profiles.autoUpdateProfiles();
  void autoCheckUpdate(store);
  if (!(await hasPreferences()) || !(await hasAgreed(store))) return store.get(systemActionProvider).exit();

  const setup = store.get(setupActionProvider);
  // One bad profile must not leave the app half started.
  await safeRun(async () => {
    if (await connectCore(store)) await setup.initStatus();
  });
  store.set(initProvider, true);
  // A profile that was chosen meanwhile; an unchanged one sends nothing.
  setup.applyProfileDebounce();
  keep(commonPrint.listen((payload, logLevel) => store.set(Logs.add, Log({ payload, logLevel }))));
  void store.get(permissionsProvider).refresh();
  keep(repeat(() => profiles.autoUpdateProfiles()));
  keep(listenForAppLinks((url) => void offerProfile(store, url)));
  void app.initShortcuts(currentAppLocalizations().toggle);
}

async function hasPreferences(): Promise<boolean> {
  if (await preferences.isInit()) return true;
  const texts = currentAppLocalizations();
  if (await showMessage(texts.cacheCorrupt, { title: texts.tip })) await preferences.clearPreferences();
  return false;
}

async function hasAgreed(store: Store): Promise<boolean> {
  if (store.get(appSettingProvider).disclaimerAccepted) return true;
  if (!(await showDisclaimer())) return false;
  store.set(appSettingProvider, (setting) => ({ ...setting, disclaimerAccepted: true }));
  return true;
}

/** The one place for faults that nobody expected. */
function logFaults(): () => void {
  const log = (event: ErrorEvent | PromiseRejectionEvent) => {
    const fault: unknown = 'reason' in event ? event.reason : event.error;
    // Without one it is a remark of the browser, as on a layout that took two rounds.
    if (fault) commonPrint.log(`exception: ${errorText(fault)}`, 'warning');
  };
  addEventListener('error', log);
  addEventListener('unhandledrejection', log);
  return () => {
    removeEventListener('error', log);
    removeEventListener('unhandledrejection', log);
  };
}

/** Each pass begins a while after the last one has ended. */
function repeat(task: () => Promise<void>): () => void {
  let timer: ReturnType<typeof setTimeout>;
  const next = () => {
    timer = setTimeout(() => void task().finally(next), updatePause);
  };
  next();
  return () => clearTimeout(timer);
}

async function offerProfile(store: Store, url: string): Promise<void> {
  const texts = currentAppLocalizations();
  const question = `${texts.doYouWantToPass} ${url} ${texts.createProfile}`;
  if (await showMessage(question, { title: texts.addProfile }))
    await store.get(profilesActionProvider).addProfileFromUrl(url);
}
