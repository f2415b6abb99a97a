/** The rows of the account tab that belong to the account. */
import giftIcon from '@material-design-icons/svg/round/card_giftcard.svg?raw';
import bookIcon from '@material-design-icons/svg/round/menu_book.svg?raw';
import receiptIcon from '@material-design-icons/svg/round/receipt_long.svg?raw';
import { useAtomValue } from 'jotai';
import { xboardConfig } from '../../config.ts';
import { inviteInfoProvider } from '../../panel/account-data.ts';
import { XbGroupLabel } from '../../widgets/XbCard.tsx';
import { XbListCard } from '../../widgets/XbListCard.tsx';
import { panelPages } from '../panel-pages.tsx';
import { PageRow } from './PageRow.tsx';
import { SupportRow } from './SupportRow.tsx';

/**
 * AppRows takes these props as well, so a field added here reaches both groups of the account tab.
 */
export interface RowsProps {
  isGuest: boolean;
  /** In the wide layout. */
  isLarge: boolean;
}

/**
 * The chat row gets isGuest instead of a lock, so a guest can still press it. Without a Crisp
 * website ID in the config that row is left out.
 */
export function AccountRows({ isGuest, isLarge }: RowsProps) {
  // Spread into the page rows, so that orders, invitations and tutorials lock together for a
  // guest.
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

/**
 * Renders nothing while the invite data is missing or the rate is 0. A locked PageRow returns
 * before it places its note, so for a guest this never mounts and does not read the invite data.
 */
function RebateBadge() {
  const rate = useAtomValue(inviteInfoProvider).value?.commissionRatePercent ?? 0;
  return rate > 0 && <span style={{ color: 'var(--xb-primary-text)' }}>返佣 {String(rate)}%</span>;
}
