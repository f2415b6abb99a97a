/** Tracks page visibility, window size, dark mode and language. Saves changed settings and re-sorts the groups. */
import { coreActionProvider } from '../actions/core-action.ts';
import { permissionsProvider } from '../actions/permissions.ts';
import { proxiesActionProvider } from '../actions/proxies-action.ts';
import { setupActionProvider } from '../actions/setup-action.ts';
import { storeActionProvider } from '../actions/store-action.ts';
import { commonPrint } from '../common/app-log.ts';
import { derived, listen, type Store } from '../common/atoms.ts';
import { appLocalizationsProvider, loadAppLocalizations, resolveLocale } from '../l10n/localizations.ts';
import { onVisibilityChange } from '../native/lifecycle.ts';
import { systemBrightnessProvider, systemTextScaleProvider } from '../providers/device.ts';
import { currentPageLabelProvider } from '../providers/navigation.ts';
import { sortNumProvider } from '../providers/proxies-view.ts';
import { initProvider } from '../providers/running.ts';
import { appSettingProvider, configProvider, proxiesStyleSettingProvider } from '../providers/settings.ts';
import { viewSizeProvider } from '../providers/view.ts';

/** The groups are loaded again whenever this changes. */
const needUpdateGroupsProvider = derived((get) => ({
  isProxiesPage: get(currentPageLabelProvider) === 'proxies',
  sortNum: get(sortNumProvider),
  sortType: get(proxiesStyleSettingProvider).sortType,
}));

const localeProvider = derived((get) => get(appSettingProvider).locale);

/**
 * Connects settings, window and visibility to the actions that depend on them, and returns the
 * function that undoes it. The locale listener also runs at once, which sets the `lang` attribute
 * at start-up.
 */
export function appStateManager(store: Store): () => void {
  const proxies = store.get(proxiesActionProvider);
  const settings = store.get(storeActionProvider);
  const stops = [
    listen(store, configProvider, () => settings.savePreferencesDebounce()),
    listen(store, needUpdateGroupsProvider, () => proxies.updateGroupsDebounce()),
    listen(store, localeProvider, (locale) => void changeLanguage(store, locale), { now: true }),
    followWindow(store),
    followVisibility(store),
  ];
  return () => stops.forEach((stop) => stop());
}

async function changeLanguage(store: Store, locale: string | null): Promise<void> {
  const texts = await loadAppLocalizations(locale);
  // The setting may have changed during loading. If the user picks ja and then ru, and ja arrives
  // last, it is dropped because the setting already says ru.
  if (store.get(localeProvider) !== locale) return;
  store.set(appLocalizationsProvider, texts);
  // Turns zh_CN into zh-CN, the form that `lang` needs. `signNames` picks its language from the
  // first two letters of this attribute.
  document.documentElement.lang = resolveLocale(locale).replace('_', '-');
}

const defaultFontSize = 16;

/** Tracks the window size and dark mode; reads the text scale once. */
export function followWindow(store: Store): () => void {
  const dark = matchMedia('(prefers-color-scheme: dark)');
  const readSize = () => store.set(viewSizeProvider, { width: innerWidth, height: innerHeight });
  const readBrightness = () => store.set(systemBrightnessProvider, dark.matches ? 'dark' : 'light');
  // Both values are read before any event arrives, because `main.tsx` relies on them for the first
  // frame.
  readSize();
  readBrightness();
  // A root font size of 20px gives a scale of 1.25.
  store.set(
    systemTextScaleProvider,
    parseFloat(getComputedStyle(document.documentElement).fontSize) / defaultFontSize,
  );
  addEventListener('resize', readSize);
  dark.addEventListener('change', readBrightness);
  // Removal works only with the same function objects that were added, hence the named constants.
  return () => {
    removeEventListener('resize', readSize);
    dark.removeEventListener('change', readBrightness);
  };
}

/**
 * A hidden page may be ended without further notice, so the settings are saved at once instead of
 * after the debounce. On return, nothing is resumed until `initProvider` is set.
 */
function followVisibility(store: Store): () => void {
  return onVisibilityChange((isVisible) => {
    commonPrint.log(`The app is ${document.visibilityState}`);
    if (!isVisible) void store.get(storeActionProvider).savePreferencesNow();
    else if (store.get(initProvider)) resume(store);
  });
}

/**
 * The calls are not awaited, so none of them may depend on another having finished.
 */
function resume(store: Store): void {
  void store.get(permissionsProvider).refresh();
  store.get(setupActionProvider).retryIpCheck();
  void store.get(coreActionProvider).tryInitCore();
}
