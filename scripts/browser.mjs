/** Finds Chromium for tests and screenshots: the one named in CHROMIUM, else the first on PATH, else Playwright's. */
import { accessSync, constants } from 'node:fs';
import { createRequire } from 'node:module';
import { delimiter, join } from 'node:path';

const names = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'];

export function findBrowser() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  const folders = (process.env.PATH ?? '').split(delimiter);
  const installed = names.flatMap((name) => folders.map((folder) => join(folder, name))).find(isExecutable);
  if (installed) return installed;
  const downloaded = createRequire(import.meta.url)('playwright-core').chromium.executablePath();
  return isExecutable(downloaded) ? downloaded : undefined;
}

/**
 * Each window would load two hidden pages for suggestions in the address bar, which costs as much as the app itself. This
 * flag replaces Playwright's own, so it repeats the features that Playwright disables.
 */
const disabledFeatures = [
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsUpgrades',
  'HttpsFirstBalancedModeAutoEnable',
  'LensOverlay',
  'MediaRouter',
  'PaintHolding',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'OptimizationHints',
  'NetworkTimeServiceQuerying',
  'AimEnabled',
  'PreconnectToSearch',
];

/** Launch options for all tests and benchmarks. The flags stop the browser's background network requests. */
export const launchOptions = () => ({
  // Read when a browser starts: builds load these options, too, and Playwright takes half a second to load.
  get executablePath() {
    return findBrowser() ?? 'chromium';
  },
  args: [
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--disable-quic',
    '--disable-gpu',
    `--disable-features=${disabledFeatures.join()}`,
  ],
});

function isExecutable(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
