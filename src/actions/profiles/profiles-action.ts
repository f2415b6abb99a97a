/** Adds profiles by URL, file or QR code, refreshes and deletes them, and stores the current one's selections. */
import { now } from '../../../values/time.ts';
import { commonPrint } from '../../common/app-log.ts';
import { action, Action } from '../../common/atoms.ts';
import { currentAppLocalizations } from '../../l10n/localizations.ts';
import { newProfile, updatingKey, type Profile } from '../../models/profile.ts';
import { picker } from '../../native/picker.ts';
import { rootNavigator } from '../../navigation/navigator.ts';
import { currentProfileProvider, profileProvider } from '../../providers/current-profile.ts';
import { Profiles, profilesProvider } from '../../providers/database/profiles.ts';
import { currentPageLabelProvider } from '../../providers/navigation.ts';
import { isStartProvider } from '../../providers/running.ts';
import { isUpdatingProvider } from '../../providers/screen-state.ts';
import { currentProfileIdProvider } from '../../providers/settings.ts';
import { requestLists } from '../connect/refresh-lists.ts';
import { changeCurrentProfile } from './change-current-profile.ts';
import { pickContent } from '../pick-content.ts';
import {
  clearProfileFiles,
  refreshProfile,
  saveConfigBytes,
  updateProfileFromUrl,
} from './profile-download.ts';
import { errorText, loadingRun, safeRun } from '../safe-run.ts';
import { setupActionProvider } from '../setup-action.ts';

class ProfilesAction extends Action {
  /** Refreshes the profiles that are due, one at a time. */
  async autoUpdateProfiles(): Promise<void> {
    for (const { id } of this.get(profilesProvider)) {
      // Read it again: it may have been changed or deleted since the loop began.
      const profile = this.get(profileProvider(id));
      if (!profile || !isDue(profile)) continue;
      await this.updateProfile(id).catch((error: unknown) => commonPrint.log(errorText(error), 'warning'));
    }
  }

  /**
   * Downloads a profile again from its stored URL. On failure it throws and leaves the file unchanged. Use `showLoading` if
   * the user has asked for it: the lists of its providers are then downloaded again, too.
   */
  async updateProfile(id: bigint, { showLoading = false } = {}): Promise<void> {
    const profile = this.get(profileProvider(id));
    if (!profile) return;
    const isUpdating = isUpdatingProvider(updatingKey(profile));
    if (showLoading) this.set(isUpdating, true);
    try {
      await refreshProfile(this, profile);
    } finally {
      this.set(isUpdating, false);
    }
    if (showLoading) requestLists(this, id);
    if (id === this.get(currentProfileIdProvider)) this.get(setupActionProvider).applyProfileDebounce();
  }

  async addProfileFromUrl(url: string): Promise<void> {
    await this.#add(async () => {
      // Without the line breaks and blanks of a pasted or scanned URL.
      const profile = newProfile({ url: new URL(url).href });
      return (await updateProfileFromUrl(this, profile))(profile);
    });
  }

  async addProfileFromQrCode(): Promise<void> {
    const url = await safeRun(() => picker.pickConfigQrCode());
    if (url) await this.addProfileFromUrl(url);
  }

  async addProfileFromFile(): Promise<void> {
    const file = await safeRun(pickContent);
    if (!file) return;
    await this.#add(async () => {
      const profile = newProfile({ label: file.name });
      return { ...profile, lastUpdateDate: await saveConfigBytes(profile.id, file.bytes) };
    });
  }

  /** Switches to the profiles page, which shows the loading indicator. */
  async #add(load: () => Promise<Profile>): Promise<void> {
    rootNavigator.closeAll();
    this.set(currentPageLabelProvider, 'profiles');
    const title = currentAppLocalizations().addProfile;
    const profile = await loadingRun(this, 'profiles', load, { title, silence: false });
    if (profile) await this.putProfile(profile);
  }

  /** The profile becomes the current one if there is none. The stored ID may belong to a deleted profile. */
  async putProfile(profile: Profile): Promise<void> {
    const outcome = await this.set(Profiles.putProfile, profile);
    if (outcome === 'written' && !this.get(currentProfileProvider))
      this.set(currentProfileIdProvider, profile.id);
  }

  async deleteProfile(id: bigint): Promise<void> {
    if ((await this.set(Profiles.deleteProfile, id)) !== 'written') return;
    void safeRun(() => clearProfileFiles(id));
    if (id === this.get(currentProfileIdProvider)) this.repairCurrentId();
  }

  /** If the current profile is gone, selects the first one. If there is none, stops the proxy. */
  repairCurrentId(): void {
    if (this.get(currentProfileProvider)) return;
    const next = this.get(profilesProvider)[0]?.id ?? null;
    this.set(currentProfileIdProvider, next);
    if (next === null && this.get(isStartProvider)) void this.get(setupActionProvider).updateStatus(false);
  }

  /** Stores a group's selection. An empty proxy name leaves the choice to the group. */
  updateCurrentSelectedMap(group: string, proxy: string): void {
    changeCurrentProfile(this, (profile) =>
      profile.selectedMap.get(group) === proxy
        ? profile
        : { ...profile, selectedMap: new Map([...profile.selectedMap, [group, proxy]]) },
    );
  }
}

function isDue({ autoUpdate, url, lastUpdateDate, autoUpdateDuration }: Profile): boolean {
  if (!autoUpdate || !url) return false;
  return !lastUpdateDate || lastUpdateDate.us + autoUpdateDuration < now().us;
}

export const profilesActionProvider = action(ProfilesAction);
