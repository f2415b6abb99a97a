/** What the user does with one profile's own file and fields: read, check, change, export. */
import { bridge } from '../../../bridge/client.ts';
import { appPath } from '../../common/app-path.ts';
import { action, Action } from '../../common/atoms.ts';
import { coreController, NoAnswer } from '../../core/core-controller.ts';
import { displayLabel, type Profile } from '../../models/profile.ts';
import { picker } from '../../native/picker.ts';
import { profileProvider } from '../../providers/current-profile.ts';
import { Profiles, profilesProvider, withUniqueLabel } from '../../providers/database/profiles.ts';
import { clearProfileFiles, saveConfigBytes } from './profile-download.ts';
import { profilesActionProvider } from './profiles-action.ts';
import { safeRun } from '../safe-run.ts';

/** The fields that the user can change. */
export type ProfileFields = Pick<Profile, 'label' | 'url' | 'autoUpdate' | 'autoUpdateDuration'>;

/** A sheet that closes does so without a jerk when the download begins after it. */
const downloadDelay = 300;

class ProfileFileAction extends Action {
  /** Size and age; nothing when the file is missing. */
  stat(id: bigint) {
    return bridge.call('file.stat', appPath.profile(id));
  }

  /** Nothing when the file is missing. */
  read(id: bigint): Promise<Uint8Array | null> {
    return bridge.call('file.read', appPath.profile(id));
  }

  /** Why the core refuses the text; empty for a valid one. Fails when the core does not answer. */
  async problemOf(text: string): Promise<string> {
    const problem = await coreController.validateConfigContent(text);
    if (problem === null) throw new NoAnswer();
    return problem;
  }

  /**
   * Changes these fields of the profile as it is stored by then, and its file when there is a new one. A new address
   * without a new file is downloaded soon after. After a failure, of which the user is told, it answers false.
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
    if (outcome === 'refused') await clearProfileFiles(id);
    const profiles = this.get(profilesActionProvider);
    if (outcome === 'written' && !file && fields.url !== before.url)
      setTimeout(() => void safeRun(() => profiles.updateProfile(id, { showLoading: true })), downloadDelay);
    return outcome !== 'failed';
  }

  /** Answers whether the user now has a copy of the file. */
  async export(profile: Profile): Promise<boolean> {
    const path = await safeRun(async () =>
      picker.saveFile(displayLabel(profile), (await this.read(profile.id)) ?? ''),
    );
    return typeof path === 'string';
  }
}

export const profileFileActionProvider = action(ProfileFileAction);
