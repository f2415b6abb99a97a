/** Maintains the stored data: saves changed settings, deletes unused files, and wipes everything on request. */
import { bridge } from '../../bridge/client.ts';
import { isLost } from '../../bridge/contract.ts';
import { commonPrint } from '../common/app-log.ts';
import { appPath } from '../common/app-path.ts';
import { action, Action } from '../common/atoms.ts';
import { debouncer } from '../common/timing.ts';
import { service } from '../core/service.ts';
import { database } from '../database/database.ts';
import { deleteSqliteFile } from '../database/delete-sqlite-file.ts';
import { profilesDao } from '../database/profiles-dao.ts';
import { scriptsDao } from '../database/scripts-dao.ts';
import { appLocalizationsProvider } from '../l10n/localizations.ts';
import { preferences } from '../native/preferences.ts';
import { configProvider } from '../providers/settings.ts';
import { findUnusedFiles } from '../tasks/unused-files.ts';
import { errorText, showError } from './safe-run.ts';
import { systemActionProvider } from './system-action.ts';

const deleteAll = (paths: readonly string[]) =>
  Promise.all(paths.map((path) => bridge.call('file.delete', path)));

class StoreAction extends Action {
  readonly #save = debouncer();

  savePreferencesDebounce(): void {
    this.#save.call(() =>
      preferences.saveConfig(this.get(configProvider)).catch((error: unknown) => {
        // The next attempt waits until the host is back.
        if (isLost(error)) this.savePreferencesDebounce();
        else showError(`${this.get(appLocalizationsProvider).saveFailed}: ${errorText(error)}`);
      }),
    );
  }

  /** Flushes the pending save: a hidden page may never be shown again. */
  async savePreferencesNow(): Promise<void> {
    await this.#save.flush();
  }

  /** Deletes the files of profiles and scripts that are gone. */
  async shakingStore(): Promise<void> {
    const [profiles, scripts] = await Promise.all([profilesDao.all(), scriptsDao.all()]);
    const idsOf = (rows: readonly { id: bigint }[]) => rows.map(({ id }) => id);
    await deleteAll(await findUnusedFiles(idsOf(profiles), idsOf(scripts)));
  }

  /** Deletes all user data and exits the app. */
  async clearData(): Promise<void> {
    // Otherwise the proxy would keep running with a deleted profile.
    await service.shutdown();
    await preferences.clearPreferences();
    commonPrint.log('clear preferences');
    await database().close();
    await Promise.all([appPath.database, appPath.profileIndex].map(deleteSqliteFile));
    const { profiles, scripts, config, backup, restore, temporary, icons } = appPath;
    await deleteAll([profiles, scripts, config, backup, restore, temporary, icons]);
    await bridge.call('secret.clear');
    // A settings change may have been saved in the meantime.
    this.#save.cancel();
    await preferences.clearPreferences();
    this.get(systemActionProvider).exit();
  }
}

export const storeActionProvider = action(StoreAction);
