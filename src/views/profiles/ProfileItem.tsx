/** The card of one profile and its menu: edit, preview, sync, override, copy link, export, delete. */
import copyIcon from '@material-design-icons/svg/filled/content_copy.svg?raw';
import deleteIcon from '@material-design-icons/svg/outlined/delete.svg?raw';
import editIcon from '@material-design-icons/svg/outlined/edit.svg?raw';
import moreIcon from '@material-design-icons/svg/outlined/emergency.svg?raw';
import overrideIcon from '@material-design-icons/svg/outlined/extension.svg?raw';
import exportIcon from '@material-design-icons/svg/outlined/file_copy.svg?raw';
import previewIcon from '@material-design-icons/svg/outlined/visibility.svg?raw';
import syncIcon from '@material-design-icons/svg/sharp/sync_alt.svg?raw';
import { useAtomValue, useStore } from 'jotai';
import { Suspense } from 'react';
import { onDemand } from '../../common/on-demand.ts';
import { profileFileActionProvider } from '../../actions/profiles/profile-file-action.ts';
import { profilesActionProvider } from '../../actions/profiles/profiles-action.ts';
import { loadingRun, safeRun } from '../../actions/safe-run.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { displayLabel, updatingKey, type Profile } from '../../models/profile.ts';
import { showMessage, showNotifier } from '../../navigation/messages.ts';
import { useShow } from '../../navigation/NavigatorView.tsx';
import { isUpdatingProvider } from '../../providers/screen-state.ts';
import { CommonCard } from '../../widgets/card/CommonCard.tsx';
import { CommonPopupMenu, type PopupMenuItemData } from '../../widgets/control/CommonPopupMenu.tsx';
import { FadeBox } from '../../widgets/FadeBox.tsx';
import { useShowSheet } from '../../widgets/page/sheets.tsx';
import { ProgressRing } from '../../widgets/status/CommonCircleLoading.tsx';
import { LastUpdateTimeText, SubscriptionInfoView } from '../../widgets/status/SubscriptionInfoView.tsx';
import { EditProfileView } from './EditProfileView.tsx';
import { PreviewProfileView } from './PreviewProfileView.tsx';
import css from './ProfileItem.module.css';

/**
 * Imported on demand because the page is needed only after a tap on Override; the Suspense around
 * it in Menu covers the wait.
 */
const OverwriteView = onDemand(async () => (await import('../overwrite/OverwriteView.tsx')).OverwriteView);

interface ProfileItemProps {
  profile: Profile;
  /** The id of the current profile. */
  groupValue: bigint | null;
  /**
   * Receives the id of this card's profile on each press, also when that profile is already the
   * current one.
   */
  onChanged: (id: bigint) => void;
}

/**
 * The card holds no selection state of its own. It is drawn as selected when its id equals
 * groupValue, so a null groupValue selects no card, and a press only reports the id to the parent.
 */
export function ProfileItem({ profile, groupValue, onChanged }: ProfileItemProps) {
  const { id, url, lastUpdateDate, subscriptionInfo } = profile;
  // While this profile is being updated, the progress ring takes the place of the menu, so the
  // card offers no edit, sync or delete until the update ends.
  const isUpdating = useAtomValue(isUpdatingProvider(updatingKey(profile)));
  const label = displayLabel(profile);
  return (
    <CommonCard isSelected={id === groupValue} label={label} onPressed={() => onChanged(id)}>
      <div className={css.profile}>
        <div className={css.texts}>
          <h2 className={css.label}>{label}</h2>
          {url && <SubscriptionInfoView info={subscriptionInfo} />}
          <p className={css.time}>
            <LastUpdateTimeText time={lastUpdateDate} />
          </p>
        </div>
        <div className={css.trailing}>
          <FadeBox id={isUpdating} kind="through">
            {isUpdating ? <ProgressRing /> : <Menu profile={profile} />}
          </FadeBox>
        </div>
      </div>
    </CommonCard>
  );
}

function Menu({ profile }: { profile: Profile }) {
  const texts = useAppLocalizations();
  const show = useShow();
  const showSheet = useShowSheet();
  const { sync, remove, copyLink, exportFile } = useProfileActions(profile);
  // Sync and copy link both need a URL. For a profile with an empty one, the two entries below
  // become false and are filtered out, which leaves Edit, Preview, More and Delete, with Override
  // and Export file under More.
  const hasUrl = profile.url !== '';

  const edit = () => void showSheet(<EditProfileView profile={profile} />, { isPage: true });
  const preview = () => void show({ surface: 'page', content: <PreviewProfileView profile={profile} /> });
  // The Suspense boundary is part of the new page's content, so waiting for OverwriteView affects
  // that page and not the list beneath it.
  const override = () =>
    void show({
      surface: 'page',
      content: (
        <Suspense>
          <OverwriteView profileId={profile.id} />
        </Suspense>
      ),
    });
  // Entries may be false, so this list has to pass through isItem before it is used as subItems.
  const more: (PopupMenuItemData | false)[] = [
    { label: texts.override, icon: overrideIcon, onPressed: override },
    hasUrl && { label: texts.copyLink, icon: copyIcon, onPressed: () => void copyLink() },
    { label: texts.exportFile, icon: exportIcon, onPressed: () => void exportFile() },
  ];
  const items: (PopupMenuItemData | false)[] = [
    { label: texts.edit, icon: editIcon, onPressed: edit },
    { label: texts.preview, icon: previewIcon, onPressed: preview },
    hasUrl && { label: texts.sync, icon: syncIcon, onPressed: () => void sync() },
    { label: texts.more, icon: moreIcon, subItems: more.filter(isItem) },
    { label: texts.delete, icon: deleteIcon, onPressed: () => void remove(), isDanger: true },
  ];
  return <CommonPopupMenu items={items.filter(isItem)} />;
}

/**
 * The type predicate matters as much as the test: it lets filter return PopupMenuItemData[]
 * without false, which is what the menu takes.
 */
const isItem = (item: PopupMenuItemData | false): item is PopupMenuItemData => item !== false;

/**
 * Builds the four menu actions that need the store or the core. They close over the profile of the
 * current render, so they act on the id and URL that the card shows.
 */
function useProfileActions(profile: Profile) {
  const texts = useAppLocalizations();
  const store = useStore();
  const profiles = useAtomValue(profilesActionProvider);
  const files = useAtomValue(profileFileActionProvider);
  // Runs under the key 'profiles', the same key that ProfilesView reads through loadingProvider
  // for its page-wide loading state.
  const sync = async () => {
    const update = () => profiles.updateProfile(profile.id, { showLoading: true });
    await loadingRun(store, 'profiles', update, { silence: false });
  };
  // The profile is deleted only after showMessage resolves to a truthy value; any other answer
  // leaves it untouched.
  const remove = async () => {
    if (await showMessage(texts.deleteTip(texts.profile))) await profiles.deleteProfile(profile.id);
  };
  const copyLink = () =>
    safeRun(async () => {
      // writeText rejects when the browser denies clipboard access, hence the safeRun around it.
      // The notice comes after the await, so it appears only once the URL has really been copied.
      await navigator.clipboard.writeText(profile.url);
      showNotifier(texts.copySuccess);
    });
  // A falsy result from export shows no success notice.
  const exportFile = async () => {
    if (await files.export(profile)) showNotifier(texts.exportSuccess);
  };
  return { sync, remove, copyLink, exportFile };
}
