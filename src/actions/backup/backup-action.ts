/** Makes a backup archive of all data and settings, and restores one. */
import { bridge } from '../../../bridge/client.ts';
import { writeJson } from '../../../values/exact-json.ts';
import { commonPrint } from '../../common/app-log.ts';
import { appPath } from '../../common/app-path.ts';
import { action, Action } from '../../common/atoms.ts';
import { profilesDao } from '../../database/profiles-dao.ts';
import { appLocalizationsProvider } from '../../l10n/localizations.ts';
import { Config, type RestoreOption } from '../../models/settings.ts';
import { withDavPassword } from '../../native/dav-password.ts';
import { dataVersion } from '../../native/preferences.ts';
import { profilesProvider, restoreCountProvider } from '../../providers/database/profiles.ts';
import {
  appSettingProvider,
  applyConfig,
  configProvider,
  excludeSSIDsProvider,
} from '../../providers/settings.ts';
import type { ArchiveProblem } from '../../tasks/backup/archive-format.ts';
import { putInPlace, RestorePlan } from '../../tasks/backup/put-in-place.ts';
import { runTask } from '../../tasks/run-task.ts';
import { profilesActionProvider } from '../profiles/profiles-action.ts';

/**
 * The archive itself is packed and unpacked in tasks. This class hands them the settings from the
 * store, and brings the store up to date after a restore.
 */
class BackupAction extends Action {
  /** Returns the archive's path; the caller moves or deletes the file. */
  backup(): Promise<string> {
    // `version` is written after the settings, so it replaces a field of the same name.
    const settings = Config.write(this.get(configProvider)) as object;
    return runTask('backup', writeJson({ ...settings, version: dataVersion }));
  }

  /** Restores the archive at `appPath.backup`, all or nothing. */
  async restore(option: RestoreOption): Promise<void> {
    // Read first, because the restored settings may bring another strategy.
    const isOverride = this.get(appSettingProvider).restoreStrategy === 'override';
    try {
      const unpacked = await runTask('restore', undefined);
      // The task reports a bad archive as a value, which becomes a translated error here.
      if ('problem' in unpacked) throw this.#invalid(unpacked.problem);
      const { configMap, ...data } = unpacked.data;
      // Settings that cannot be read must reject the archive before anything is put in place. With
      // `onlyProfiles`, or without settings in the archive, the present ones stay.
      const config = option === 'all' && configMap ? await this.#readSettings(configMap) : null;
      await putInPlace(RestorePlan({ data: { ...data, configMap: null }, isOverride, config }), async () => {
        // The profiles and the settings must both be loaded before `repairCurrentId`, so that it
        // sees the restored profiles and current id. The count is raised last, when the store is
        // complete.
        this.set(profilesProvider, await profilesDao.all());
        if (config) applyConfig(this, config);
        this.get(profilesActionProvider).repairCurrentId();
        this.set(restoreCountProvider, (count) => count + 1);
      });
    } finally {
      // Also runs after a failure, so no unpacked files are left behind.
      await bridge.call('file.delete', appPath.restore);
    }
  }

  /** The excluded Wi-Fi networks are specific to this device, so they are kept. */
  async #readSettings(settings: object): Promise<Config> {
    try {
      const config = Config.read(settings);
      return await withDavPassword({ ...config, excludeSSIDs: this.get(excludeSSIDsProvider) });
    } catch (error) {
      // The log keeps the cause, while the user sees the general reason.
      commonPrint.log(`The settings of the backup cannot be read: ${String(error)}`, 'warning');
      throw this.#invalid('unreadable');
    }
  }

  /**
   * The problem selects the text: `unreadable` gives "Invalid backup file: its content cannot be
   * read" in English.
   */
  #invalid(problem: ArchiveProblem): Error {
    const texts = this.get(appLocalizationsProvider);
    return new Error(`${texts.invalidBackupFile}: ${texts[`invalidBackupFile_${problem}`]}`);
  }
}

export const backupActionProvider = action(BackupAction);
