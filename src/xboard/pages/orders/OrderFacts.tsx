/** What the panel has stored about an order: status, product and amounts. */
import copyIcon from '@material-design-icons/svg/round/content_copy.svg?raw';
import { isoText, type DateTime } from '../../../../values/time.ts';
import { Icon } from '../../../widgets/Icon.tsx';
import type { XbOrderStatus } from '../../panel/models.ts';
import { formatXbDate, formatYuan } from '../../util/format.ts';
import { copyText } from '../../widgets/copy-text.ts';
import { XbSectionCard } from '../../widgets/XbCard.tsx';
import { showXbSnackBar } from '../../widgets/XbCenterToast.tsx';
import { XbKeyValueRow } from '../../widgets/XbListCard.tsx';
import { periodLabels } from '../plans/plans.ts';
import type { FollowedOrder } from './order-follower.ts';
import { isPaid, planNameOf, statusCards } from './order-status.ts';
import { totalOf } from './order-total.ts';
import css from './OrderFacts.module.css';

/**
 * Takes the time of day out of the ISO text: from "…T07:08:09.123Z" the part after the T is cut to
 * its first eight characters, "07:08:09". Date and time must come from the same time zone, or the
 * two could disagree around midnight.
 */
const timeWithSeconds = (time: DateTime) =>
  `${formatXbDate(time)} ${isoText(time).split('T')[1]!.slice(0, 8)}`;

export function OrderFacts({ detail, methodId }: { detail: FollowedOrder; methodId: string | null }) {
  const { summary } = detail;
  // The total depends on the chosen payment method, because a method can add a fee. On an order of
  // ¥15.00 a fee of 2.5% is ¥0.375, rounded to ¥0.38, so the total is ¥15.38 and gets a label that
  // mentions the fee.
  const total = totalOf(detail, methodId);
  // Null means that the item does not apply, and its row is left out. A zero is a value and would
  // be shown as ¥0.00.
  const amounts = [
    ['余额抵扣', detail.balanceAmountYuan],
    ['优惠券', detail.discountAmountYuan],
    ['手续费', total.feeYuan],
  ] as const;
  return (
    <>
      <StatusCard status={summary.status} />
      <XbSectionCard title="产品信息">
        <XbKeyValueRow label="套餐名称" value={planNameOf(summary)} />
        <XbKeyValueRow label="周期" value={periodLabels[summary.period]} />
      </XbSectionCard>
      <XbSectionCard title="订单信息">
        <TradeNoRow tradeNo={summary.tradeNo} />
        <XbKeyValueRow label="创建时间" value={timeWithSeconds(summary.createdAt)} />
        {amounts.map(
          ([label, amount]) =>
            amount !== null && <XbKeyValueRow key={label} label={label} value={formatYuan(amount)} />,
        )}
        <div className={css.total}>
          <XbKeyValueRow label={total.label} value={formatYuan(total.yuan)} isEmphasized />
        </div>
      </XbSectionCard>
    </>
  );
}

/**
 * Changes of status are read out because the aria-live element stays mounted while its content
 * changes. That is why the key sits on the icon and not on the whole card: a new card for each
 * status might not be announced.
 */
function StatusCard({ status }: { status: XbOrderStatus }) {
  // The table needs an entry for each status. The styling is coarser: all statuses that count as
  // paid share the look 'paid'.
  const { icon, title, text } = statusCards[status];
  return (
    <div className={css.status} data-status={isPaid(status) ? 'paid' : status} aria-live="polite">
      {/* The key plays the animation again for each status. */}
      <span key={status} className={css.statusIcon}>
        <Icon svg={icon} size={26} />
      </span>
      <div>
        <h2>{title}</h2>
        <p>{text}</p>
      </div>
    </div>
  );
}

function TradeNoRow({ tradeNo }: { tradeNo: string }) {
  // Confirms with the snack bar, where the invite pages leave copyText to its default.
  const copy = () => copyText(tradeNo, '订单号已复制', showXbSnackBar);
  return (
    <div className={css.tradeNo}>
      订单号
      <button type="button" title="复制订单号" onClick={copy}>
        <span>{tradeNo}</span>
        <Icon svg={copyIcon} size={15} />
      </button>
    </div>
  );
}
