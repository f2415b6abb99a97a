/** The commission earned, record by record. */
import giftIcon from '@material-design-icons/svg/round/card_giftcard.svg?raw';
import receiptIcon from '@material-design-icons/svg/round/receipt_long.svg?raw';
import { commissionRecordsProvider } from '../../panel/account-data.ts';
import type { XbCommissionRecord } from '../../panel/models.ts';
import { formatXbDateTime, formatYuan } from '../../util/format.ts';
import { XbLoadedView } from '../../widgets/XbAsyncView.tsx';
import { XbBrandScaffold, XbScrollView } from '../../widgets/XbBrandScaffold.tsx';
import { XbEmptyState } from '../../widgets/XbEmptyState.tsx';
import { XbIconBadge, XbListCard } from '../../widgets/XbListCard.tsx';
import css from './CommissionRecordsPage.module.css';

/**
 * `XbLoadedView` takes the provider and calls the function below with the loaded records, so
 * `Records` deals with neither waiting nor errors. The fallback text belongs to a failed load; an
 * empty list is a successful one.
 */
export function CommissionRecordsPage() {
  return (
    <XbBrandScaffold title="返佣记录">
      <XbLoadedView
        source={commissionRecordsProvider}
        errorFallback="加载返佣记录失败"
        skeleton="list"
        canPull
      >
        {(records) => <Records records={records} />}
      </XbLoadedView>
    </XbBrandScaffold>
  );
}

function Records({ records }: { records: readonly XbCommissionRecord[] }) {
  // Nothing earned yet is a normal state, so it gets an explanation of how to earn instead of an
  // empty card.
  if (records.length === 0)
    return (
      <XbEmptyState
        icon={receiptIcon}
        title="暂无返佣记录"
        message="邀请好友下载注册并成功购买套餐后，返佣记录会显示在这里。"
      />
    );
  // Rows appear in the order the records arrive. The index is the key because two records may
  // agree in both amount and time, and it does no harm as the rows hold no state of their own.
  return (
    <XbScrollView>
      <XbListCard>
        {records.map(({ amountYuan, createdAt }, index) => (
          <div key={index} className={css.row}>
            <XbIconBadge icon={giftIcon} size={38} radius={11} iconSize={19} color="var(--xb-green)" />
            <div className={css.texts}>
              <div>套餐订单返佣</div>
              <div className={css.time}>{formatXbDateTime(createdAt)}</div>
            </div>
            <span className={css.amount}>+{formatYuan(amountYuan)}</span>
          </div>
        ))}
      </XbListCard>
    </XbScrollView>
  );
}
