/** The rows of the account tab that belong to the app. */
import infoIcon from '@material-design-icons/svg/outlined/info.svg?raw';
import settingsIcon from '@material-design-icons/svg/round/settings.svg?raw';
import shareIcon from '@material-design-icons/svg/round/share.svg?raw';
import { useAtomValue } from 'jotai';
import { versionTexts } from '../../config.ts';
import { availableUpdateProvider } from '../../state.ts';
import { XbGroupLabel } from '../../widgets/XbCard.tsx';
import { XbListCard } from '../../widgets/XbListCard.tsx';
import { XbTag } from '../../widgets/XbTag.tsx';
import { panelPages } from '../panel-pages.tsx';
import type { RowsProps } from './AccountRows.tsx';
import { PageRow } from './PageRow.tsx';
import { SignOutRow } from './SignOutRow.tsx';
import css from './AppRows.module.css';

/** The wide layout has the settings in the rail. */
export function AppRows({ isGuest, isLarge }: RowsProps) {
  // No row here is given isLocked, so settings, sharing and the about page open for a guest too.
  // Signing out makes sense just with an account, so a guest does not get that row.
  return (
    <section>
      <XbGroupLabel text="应用" />
      <XbListCard>
        {!isLarge && (
          <PageRow isLarge={isLarge} icon={settingsIcon} title="设置" page={panelPages.settings} />
        )}
        <PageRow isLarge={isLarge} icon={shareIcon} title="分享好友" page={panelPages.share} />
        <PageRow isLarge={isLarge} icon={infoIcon} title="关于" page={panelPages.about} note={<Version />} />
        {!isGuest && <SignOutRow isLarge={isLarge} />}
      </XbListCard>
    </section>
  );
}

/**
 * Passed as the note of the about row, so it stands before the chevron.
 */
function Version() {
  // Null means that no update is known. Reading the atom here renders just this note again when a
  // check finds one, for example the check that a refresh of the tab starts, and the tag then
  // appears beside the version.
  const hasUpdate = useAtomValue(availableUpdateProvider) !== null;
  return (
    <>
      <span className={css.version}>{versionTexts.app}</span>
      {hasUpdate && <XbTag text="可更新" color="var(--xb-success-text)" />}
    </>
  );
}
