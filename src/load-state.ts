/** Loads settings, profiles and language, migrates old data, and creates the store that holds all state. */
import { host } from '../bridge/client.ts';
import { runClockProvider } from './actions/connect/run-clock.ts';
import { newStore, type Store } from './common/atoms.ts';
import { isShellEnabled } from './common/brand.ts';
import { service } from './core/service.ts';
import { database } from './database/database.ts';
import { profilesDao } from './database/profiles-dao.ts';
import { appLocalizationsProvider, loadAppLocalizations } from './l10n/localizations.ts';
import { versionProvider } from './providers/device.ts';
import { Profiles, profilesProvider } from './providers/database/profiles.ts';
import { isListeningProvider } from './providers/running.ts';
import { applyConfig } from './providers/settings.ts';
import { migrationIfNeeded } from './tasks/migration/migration.ts';

export async function loadState(): Promise<Store> {
  const store = newStore();
  // Open in parallel with reading the settings. If it fails, the first statement reports the error.
  database()
    .open()
    .catch(() => {});
  const [config, since] = await Promise.all([migrationIfNeeded(), service.runningSince()]);
  const [profiles, texts] = await Promise.all([
    profilesDao.all(),
    // The shell is Chinese only, and so are the base pages it opens.
    loadAppLocalizations(isShellEnabled() ? 'zh_CN' : config.appSettingProps.locale),
  ]);
  applyConfig(store, config);
  store.set(versionProvider, host.facts.sdk);
  // Permanent subscription: actions need a current list even when no screen shows it.
  store.sub(profilesProvider, () => {});
  store.set(profilesProvider, profiles);
  if (profiles.some(({ order }, place) => order !== place)) void store.set(Profiles.reorderAll, profiles);
  store.set(appLocalizationsProvider, texts);
  // The VPN keeps running across page reloads.
  if (since) store.get(runClockProvider).start(since);
  store.set(isListeningProvider, since !== null);
  return store;
}
