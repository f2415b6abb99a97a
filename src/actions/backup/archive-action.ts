/** Backs up to and restores from a user's file or the WebDAV server, and shows the outcome. */
import { bridge } from '../../../bridge/client.ts';
import { isoText, now } from '../../../values/time.ts';
import { appPath } from '../../common/app-path.ts';
import { action, Action } from '../../common/atoms.ts';
import { appLocalizationsProvider } from '../../l10n/localizations.ts';
import type { RestoreOption } from '../../models/settings.ts';
import { picker } from '../../native/picker.ts';
import { showMessage } from '../../navigation/messages.ts';
import { httpProvider } from '../../providers/http-access.ts';
import { davSettingProvider } from '../../providers/settings.ts';
import { loadingRun, safeRun } from '../safe-run.ts';
import { backupActionProvider } from './backup-action.ts';
import { DAVClient } from './dav-client.ts';

const fileName = () => `Lumvane_backup_${isoText(now()).slice(0, 10)}.zip`;

class ArchiveAction extends Action {
  #isBusy = false;

  /** Whether a backup or restore is running. The loading indicator stays on longer, to avoid flicker. */
  get isBusy(): boolean {
    return this.#isBusy;
  }

  /** Whether the WebDAV server responds. Without a password, as after a restore, no request is sent. */
  async isServerReachable(): Promise<boolean> {
    return this.get(davSettingProvider)?.password ? this.#server().ping() : false;
  }

  backupToServer(): Promise<void> {
    return this.#run('backup', async () => {
      const server = this.#server();
      const archive = await this.get(backupActionProvider).backup();
      try {
        await server.uploadBackup(archive);
      } finally {
        await bridge.call('file.delete', archive);
      }
      return true;
    });
  }

  backupToFile(): Promise<void> {
    return this.#run('backup', async () => {
      const archive = await this.get(backupActionProvider).backup();
      return (await picker.saveFileWithPath(fileName(), archive)) !== null;
    });
  }

  restoreFromServer(option: RestoreOption): Promise<void> {
    return this.#restore(option, () => this.#server().downloadBackup());
  }

  async restoreFromFile(option: RestoreOption): Promise<void> {
    const title = this.get(appLocalizationsProvider).restore;
    const file = await safeRun(() => picker.pickFile(), { title, silence: false });
    if (file) await this.#restore(option, () => bridge.call('file.move', file.path, appPath.backup));
  }

  /** `fetchArchive` puts the archive at `appPath.backup`. */
  #restore(option: RestoreOption, fetchArchive: () => Promise<unknown>): Promise<void> {
    return this.#run('restore', async () => {
      try {
        await fetchArchive();
        await this.get(backupActionProvider).restore(option);
        return true;
      } finally {
        await bridge.call('file.delete', appPath.backup);
      }
    });
  }

  /** One at a time, since all restores use the same files. The task returns whether to show a success message. */
  async #run(kind: 'backup' | 'restore', task: () => Promise<boolean>): Promise<void> {
    if (this.#isBusy) return;
    this.#isBusy = true;
    const texts = this.get(appLocalizationsProvider);
    const title = texts[kind];
    const isDone = await loadingRun(this, 'backup_restore', task, { title, silence: false });
    this.#isBusy = false;
    if (isDone) void showMessage(texts[`${kind}Success`], { title });
  }

  #server(): DAVClient {
    const props = this.get(davSettingProvider);
    if (!props) throw new Error(this.get(appLocalizationsProvider).pleaseBindWebDAV);
    return new DAVClient(props, this.get(httpProvider));
  }
}

export const archiveActionProvider = action(ArchiveAction);
