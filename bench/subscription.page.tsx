/** The page for `subscription.ts`: the signed-in app, with access to its store. */
import '../bridge/connect.ts';
import { Provider } from 'jotai';
import { createRoot } from 'react-dom/client';
import { profilesActionProvider } from '../src/actions/profiles/profiles-action.ts';
import { Application } from '../src/Application.tsx';
import { followWindow } from '../src/manager/app-state-manager.ts';
import { loadHomeScreen, loadPanelModule, runPanelPhase } from '../src/panel-module.ts';
import { groupsProvider } from '../src/providers/proxies.ts';
import { initProvider } from '../src/providers/running.ts';
import { appSettingProvider, currentProfileIdProvider } from '../src/providers/settings.ts';
import { loadState } from '../src/load-state.ts';
import { prepareAppTheme } from '../src/views/home/AppTheme.tsx';
import { authStateNotifierProvider } from '../src/xboard/session/session.ts';
import { subscriptionServiceProvider } from '../src/xboard/subscription/sync.ts';
import { XbApkDownloader } from '../src/xboard/updates/apk-download.ts';

/**
 * Starts the app by hand instead of through its own entry script, so that the store stays within
 * reach of the measuring functions. It then signs in and waits for the first lines before it
 * publishes those functions.
 */
const [panel, store, Home] = await Promise.all([loadPanelModule(), loadState(), loadHomeScreen()]);
store.set(appSettingProvider, (setting) => ({ ...setting, disclaimerAccepted: true }));
await Promise.all([runPanelPhase(panel, 'bootstrap', store), prepareAppTheme(store)]);
followWindow(store)();
createRoot(document.getElementById('root')!).render(
  <Provider store={store}>
    <Application Home={Home} panel={panel} />
  </Provider>,
);
await runPanelPhase(panel, 'bootstrapAsync', store);

/** Returns the longest frame of the wait, in milliseconds. */
async function until(isDone: () => boolean): Promise<number> {
  let longest = 0;
  for (let last = performance.now(); !isDone();) {
    await new Promise(requestAnimationFrame);
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  }
  return longest;
}

const profiles = store.get(profilesActionProvider);
const hasLines = () => store.get(groupsProvider).length > 0;

/**
 * An outcome other than `ok` becomes an error, so a failed sync cannot pass for a fast one.
 */
async function sync() {
  const outcome = await store.get(subscriptionServiceProvider).sync();
  if (outcome !== 'ok') throw new Error(`The sync ended as ${outcome}`);
}

/** Deletes the profile, then adds the one at `url`, or syncs if `url` is null. Times are in milliseconds. */
async function getLines(url: string | null) {
  // Needs a current profile, which the last lines of this module and each earlier call leave
  // behind.
  await profiles.deleteProfile(store.get(currentProfileIdProvider)!);
  // Without this wait the old groups would still count as lines, and the new wait would end at
  // once.
  await until(() => !hasLines());
  const start = performance.now();
  // Both waits start together. `stored` is taken when the action resolves, but `usable` only after
  // both have ended, so it is not smaller than `stored`. The longest frame covers the time until
  // the lines appear.
  const [stored, longestFrame] = await Promise.all([
    (url ? profiles.addProfileFromUrl(url) : sync()).then(() => performance.now() - start),
    until(hasLines),
  ]);
  return { stored, usable: performance.now() - start, longestFrame };
}

const downloadPackage = (url: string, sha256: string) =>
  XbApkDownloader.download(store, {
    urls: [url],
    sha256,
    signal: new AbortController().signal,
    onProgress() {},
  });

// The order matters: initialisation, then the sign-in, then the lines that it brings. `getLines`
// could not delete a current profile before that.
await until(() => store.get(initProvider));
await store.get(authStateNotifierProvider).signIn('anna@example.com', 'password');
await until(hasLines);

const parts = { getLines, downloadPackage };
export type Parts = typeof parts;
Object.assign(globalThis, parts);
