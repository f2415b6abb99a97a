/** Operations on one profile's file and fields: read, validate, save, export. */
import { bridge } from '../../../bridge/client.ts';
import { appPath } from '../../common/app-path.ts';
import { action, Action } from '../../common/atoms.ts';
import { coreController, NoResponse } from '../../core/core-controller.ts';
import { currentAppLocalizations } from '../../l10n/localizations.ts';
import { displayLabel, type Profile } from '../../models/profile.ts';
import { picker } from '../../native/picker.ts';
import { profileProvider } from '../../providers/current-profile.ts';
import { Profiles, profilesProvider, withUniqueLabel } from '../../providers/database/profiles.ts';
import { clearProfileFiles, saveConfigBytes } from './profile-download.ts';
import { profilesActionProvider } from './profiles-action.ts';
import { safeRun } from '../safe-run.ts';

/** The fields that the user can change. */
export type ProfileFields = Pick<Profile, 'label' | 'url' | 'autoUpdate' | 'autoUpdateDuration'>;

/** Delays the download so that the sheet closes smoothly first. */
const downloadDelay = 300;

class ProfileFileAction extends Action {
  /** Size and modification time; null if the file is missing. */
  stat(id: bigint) {
    return bridge.call('file.stat', appPath.profile(id));
  }

  /** Returns null if the file is missing. */
  read(id: bigint): Promise<Uint8Array | null> {
    return bridge.call('file.read', appPath.profile(id));
  }

  /** Returns the core's validation error, or an empty string if valid. Throws if the core does not respond. */
  async problemOf(text: string): Promise<string> {
    const problem = await coreController.validateConfigContent(text);
    if (problem === null) throw new NoResponse();
    return problem;
  }

  /**
   * Applies these fields to the latest stored profile, and replaces its file if one is given. A new URL without a new
   * file is downloaded shortly afterwards. On failure it shows the error and returns false.
   */
  async save(id: bigint, fields: ProfileFields, file: Uint8Array | null): Promise<boolean> {
    return (await safeRun(() => this.#save(id, fields, file), { silence: false })) ?? false;
  }

  async #save(id: bigint, fields: ProfileFields, file: Uint8Array | null): Promise<boolean> {
    const before = this.get(profileProvider(id));
    if (!before) return true;
    const update = file && { lastUpdateDate: await saveConfigBytes(id, file) };
    const outcome = await this.set(Profiles.updateProfile, id, (profile) =>
      withUniqueLabel(this.get(profilesProvider), { ...profile, ...fields, ...update }),
    );
    if (outcome === 'rejected') await clearProfileFiles(id);
    const profiles = this.get(profilesActionProvider);
    if (outcome === 'written' && !file && fields.url !== before.url)
      setTimeout(() => void safeRun(() => profiles.updateProfile(id, { showLoading: true })), downloadDelay);
    return outcome !== 'failed';
  }

  /** Returns whether the file was saved. */
  async export(profile: Profile): Promise<boolean> {
    const path = await safeRun(async () => {
      const file = await this.read(profile.id);
      if (!file) throw new Error(currentAppLocalizations().profileFileMissing);
      return picker.saveFile(displayLabel(profile), file);
    });
    return typeof path === 'string';
  }
}

export const profileFileActionProvider = action(ProfileFileAction);
