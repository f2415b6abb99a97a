/** The two groups of rows of the account tab. */
import giftIcon from '@material-design-icons/svg/round/card_giftcard.svg?raw';
import chevronIcon from '@material-design-icons/svg/filled/chevron_right.svg?raw';
import infoIcon from '@material-design-icons/svg/outlined/info.svg?raw';
import bookIcon from '@material-design-icons/svg/round/menu_book.svg?raw';
import receiptIcon from '@material-design-icons/svg/round/receipt_long.svg?raw';
import settingsIcon from '@material-design-icons/svg/round/settings.svg?raw';
import shareIcon from '@material-design-icons/svg/round/share.svg?raw';
import { useAtomValue } from 'jotai';
import type { ReactNode } from 'react';
import { useNavigator } from '../../../navigation/NavigatorView.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import { versionTexts, xboardConfig } from '../../config.ts';
import { inviteInfoProvider } from '../../panel/account-data.ts';
import { availableUpdateProvider } from '../../state.ts';
import type { XbContent } from '../../widgets/open-route.tsx';
import { pushXbPage } from '../../widgets/XbBrandScaffold.tsx';
import { XbGroupLabel } from '../../widgets/XbCard.tsx';
import { XbListCard, XbListRow } from '../../widgets/XbListCard.tsx';
import { XbTag } from '../../widgets/XbTag.tsx';
import { panelPages } from '../panel-pages.tsx';
import { SignOutRow } from './SignOutRow.tsx';
import { SupportRow } from './SupportRow.tsx';
import css from './SettingsSection.module.css';

/**
 * Both groups below take the same two flags: one decides what is locked or left out, the other is
 * handed on for the size of the rows.
 */
interface RowsProps {
  isGuest: boolean;
  /** In the wide layout. */
  isLarge: boolean;
}

/**
 * The support row depends on the config as well as on the user: with no website ID it is not
 * rendered, while a guest still sees it and can press it.
 */
export function AccountRows({ isGuest, isLarge }: RowsProps) {
  // Collected once so that the three page rows cannot differ in lock or size. The support row
  // takes its flags separately, as it has no locked form.
  const row = { isLocked: isGuest, isLarge };
  return (
    <section>
      <XbGroupLabel text="账户" />
      <XbListCard>
        <PageRow {...row} icon={receiptIcon} title="我的订单" page={panelPages.orders} />
        <PageRow {...row} icon={giftIcon} title="邀请返佣" page={panelPages.invite} note={<RebateBadge />} />
        <PageRow {...row} icon={bookIcon} title="使用教程" page={panelPages.tutorials} />
        {xboardConfig().crispWebsiteId && <SupportRow isGuest={isGuest} isLarge={isLarge} />}
      </XbListCard>
    </section>
  );
}

/** The wide layout has the settings in the rail. */
export function AppRows({ isGuest, isLarge }: RowsProps) {
  // Settings appear here in the narrow layout alone, and signing out for a signed-in user alone.
  // With neither condition met, in the wide layout of a guest, sharing and the about page remain.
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
 * Leaving out isLocked means unlocked, which is how the rows of AppRows stay open to a guest.
 */
interface PageRowProps {
  icon: string;
  title: string;
  page: XbContent;
  /** Shown before the chevron. */
  note?: ReactNode;
  isLocked?: boolean;
  isLarge: boolean;
}

/**
 * Builds on XbListRow and adds the navigation. The locked form comes first and returns early, so a
 * note passed to it is never mounted.
 */
function PageRow({ page, note, isLocked, ...row }: PageRowProps) {
  const navigator = useNavigator();
  // The hint takes the trailing slot, and with no handler there is nothing to press.
  if (isLocked) return <XbListRow {...row} trailing="登录后可见" />;
  // The test is for a note element, not for what it renders. A RebateBadge that turns out blank
  // still passes, so its row keeps the chevron drawn here.
  const trailing = note && (
    <>
      <span className={css.note}>{note}</span>
      <Icon svg={chevronIcon} size={20} />
    </>
  );
  return <XbListRow {...row} trailing={trailing} onPressed={() => void pushXbPage(navigator, page)} />;
}

/**
 * Reads the rate itself, so a change of the invite data renders the badge again and not the whole
 * group.
 */
function RebateBadge() {
  // Falls back to 0 while the data or its value is absent, and the comparison below then gives
  // false, which React does not draw. A rate of 10 shows as 10%.
  const rate = useAtomValue(inviteInfoProvider).value?.commissionRatePercent ?? 0;
  return rate > 0 && <span className={css.rebate}>返佣 {String(rate)}%</span>;
}

/**
 * The version text is shown in any case, and the tag is added beside it once the update atom holds
 * something other than null.
 */
function Version() {
  const hasUpdate = useAtomValue(availableUpdateProvider) !== null;
  return (
    <>
      <span className={css.version}>{versionTexts.app}</span>
      {hasUpdate && <XbTag text="可更新" color="var(--xb-success-text)" />}
    </>
  );
}
