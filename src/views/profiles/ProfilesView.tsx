/** The page of all profiles: cards in a grid, sync all, sort, add. */
import addIcon from '@material-design-icons/svg/filled/add.svg?raw';
import sortIcon from '@material-design-icons/svg/filled/sort.svg?raw';
import syncIcon from '@material-design-icons/svg/filled/sync.svg?raw';
import { useAtomValue, useSetAtom } from 'jotai';
import { useMemo, useRef } from 'react';
import { profilesActionProvider } from '../../actions/profiles/profiles-action.ts';
import { errorText } from '../../actions/safe-run.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { displayLabel, type Profile } from '../../models/profile.ts';
import { showAllUpdatingMessagesDialog, type UpdatingMessage } from '../../navigation/messages.ts';
import { useShow } from '../../navigation/NavigatorView.tsx';
import { isMobileView } from '../../navigation/transitions.ts';
import { profilesStateProvider } from '../../providers/current-profile.ts';
import { loadingProvider } from '../../providers/screen-state.ts';
import { currentProfileIdProvider } from '../../providers/settings.ts';
import { useTheme } from '../../theme/Theme.tsx';
import { textScaled } from '../../theme/typography.ts';
import { IconButton } from '../../widgets/control/Button.tsx';
import { CommonFloatingActionButton } from '../../widgets/control/CommonFloatingActionButton.tsx';
import { Grid } from '../../widgets/grid/Grid.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { useShowSheet } from '../../widgets/page/sheets.tsx';
import { NullStatus } from '../../widgets/status/NullStatus.tsx';
import { AddProfileView } from './AddProfileView.tsx';
import { ProfileItem } from './ProfileItem.tsx';
import css from './ProfilesView.module.css';
import { ReorderableProfilesSheet } from './ReorderableProfilesSheet.tsx';

/**
 * An empty profile list changes two things together: the sync and sort actions are left out, and a
 * placeholder stands in for the cards. The button for adding a profile stays in both cases.
 */
export function ProfilesView() {
  const texts = useAppLocalizations();
  const show = useShow();
  const isLoading = useAtomValue(loadingProvider('profiles'));
  const { profiles } = useAtomValue(profilesStateProvider);
  /** Opens on the root navigator, because adding a profile closes all of that navigator's routes. */
  const add = () =>
    show({ surface: isMobileView() ? 'page' : 'sideSheet', content: <AddProfileView />, isGlobal: true });
  return (
    <CommonScaffold
      title={texts.profiles}
      isLoading={isLoading}
      actions={profiles.length > 0 && <Actions profiles={profiles} />}
      floatingActionButton={
        <CommonFloatingActionButton icon={addIcon} label={texts.addProfile} onPressed={() => void add()} />
      }
    >
      {profiles.length > 0 ? <Cards /> : <NullStatus label={texts.nullProfileDesc} picture="profile" />}
    </CommonScaffold>
  );
}

/**
 * Mounted only while there are profiles. The list is passed in, so syncing and sorting both start
 * from the profiles that the page shows at that moment.
 */
function Actions({ profiles }: { profiles: readonly Profile[] }) {
  const texts = useAppLocalizations();
  const showSheet = useShowSheet();
  const syncAll = useSyncAll();
  return (
    <>
      <IconButton icon={syncIcon} label={texts.sync} onPressed={() => void syncAll(profiles)} />
      <IconButton
        icon={sortIcon}
        label={texts.profilesSort}
        onPressed={() => void showSheet(<ReorderableProfilesSheet profiles={profiles} />)}
      />
    </>
  );
}

/** Syncs all profiles in parallel, ignores calls while that is in flight, and reports all failures at the end. */
function useSyncAll() {
  const action = useAtomValue(profilesActionProvider);
  // A ref changes at once, whereas state would change only with the next render, so a second tap
  // right after the first is already turned away.
  const isRunning = useRef(false);
  return async (profiles: readonly Profile[]) => {
    if (isRunning.current) return;
    isRunning.current = true;
    const failures: UpdatingMessage[] = [];
    // Each update catches its own error. One failing profile therefore neither stops the others
    // nor makes Promise.all reject, and the line that clears isRunning is still reached.
    const sync = (profile: Profile) =>
      action.updateProfile(profile.id, { showLoading: true }).catch((error: unknown) => {
        // Failures are added as they happen, so the dialog lists them in the order of failing, not
        // in that of the profiles.
        failures.push({ label: displayLabel(profile), text: errorText(error) });
      });
    // Profiles with an empty URL have nothing to sync. Of three profiles where two have an
    // unreachable URL and one came from a file, two are updated, and both failures appear in one
    // dialog.
    await Promise.all(profiles.filter(({ url }) => url).map(sync));
    isRunning.current = false;
    // The dialog is not awaited and comes after isRunning is cleared, so an open report does not
    // block the next sync.
    if (failures.length > 0) void showAllUpdatingMessagesDialog(failures);
  };
}

/**
 * Connects the cards to the current profile: a press on one passes its id to choose, which writes
 * it to currentProfileIdProvider.
 */
function Cards() {
  const { profiles, currentProfileId, columns } = useAtomValue(profilesStateProvider);
  const choose = useSetAtom(currentProfileIdProvider);
  const { textScale } = useTheme();
  // The array is rebuilt only when the profiles, the current id or the setter change. A new column
  // count or text scale reuses the same items and changes just the grid's layout.
  const items = useMemo(
    () =>
      profiles.map((profile) => ({
        key: String(profile.id),
        child: <ProfileItem profile={profile} groupValue={currentProfileId} onChanged={choose} />,
      })),
    [profiles, currentProfileId, choose],
  );
  return (
    <div className={css.page}>
      <Grid items={items} columns={columns} gap={textScaled(14, textScale)} />
    </div>
  );
}
