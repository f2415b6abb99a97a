/** Makes a backup archive of all data and settings, and restores one. */
import { bridge } from '../../../bridge/client.ts';
import { writeJson } from '../../../values/exact-json.ts';
import { appPath } from '../../common/app-path.ts';
import { action, Action } from '../../common/atoms.ts';
import { profilesDao } from '../../database/profiles-dao.ts';
import { appLocalizationsProvider } from '../../l10n/localizations.ts';
import { Config, type RestoreOption } from '../../models/settings.ts';
import { withDavPassword } from '../../native/dav-password.ts';
import { dataVersion } from '../../native/preferences.ts';
import { profilesProvider } from '../../providers/database/profiles.ts';
import {
  appSettingProvider,
  applyConfig,
  configProvider,
  excludeSSIDsProvider,
} from '../../providers/settings.ts';
import { putInPlace, RestorePlan } from '../../tasks/backup/put-in-place.ts';
import { runTask } from '../../tasks/run-task.ts';

class BackupAction extends Action {
  /** Answers the path of the archive, which the caller moves or deletes. */
  backup(): Promise<string> {
    const settings = Config.write(this.get(configProvider)) as object;
    return runTask('backup', writeJson({ ...settings, version: dataVersion }));
  }

  /** Restores the archive that lies at `appPath.backup`: all of it, or after a failure nothing. */
  async restore(option: RestoreOption): Promise<void> {
    const isOverride = this.get(appSettingProvider).restoreStrategy === 'override';
    try {
      const unpacked = await runTask('restore', undefined);
      if (!unpacked.ok) throw this.#invalid(unpacked.message);
      const { configMap, ...data } = unpacked.value;
      const config = option === 'all' && configMap ? await this.#readSettings(configMap) : null;
      await putInPlace(RestorePlan({ data: { ...data, configMap: null }, isOverride, config }));
      this.set(profilesProvider, await profilesDao.all());
      if (config) applyConfig(this, config);
    } finally {
      await bridge.call('file.delete', appPath.restore);
    }
  }

  /** The Wi-Fi networks on which the proxy pauses belong to this phone, and stay. */
  async #readSettings(settings: object): Promise<Config> {
    try {
      const config = Config.read(settings);
      return await withDavPassword({ ...config, excludeSSIDs: this.get(excludeSSIDsProvider) });
    } catch {
      throw this.#invalid('its settings cannot be read');
    }
  }

  #invalid(reason: string): Error {
    return new Error(`${this.get(appLocalizationsProvider).invalidBackupFile}: ${reason}`);
  }
}

export const backupActionProvider = action(BackupAction);
