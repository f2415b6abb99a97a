/** The latest orders, each with its status. */
import { useAtomValue, useStore } from 'jotai';
import { useNavigator } from '../../../navigation/NavigatorView.tsx';
import { accountValue } from '../../panel/account-value.ts';
import type { OrderSummary } from '../../panel/models.ts';
import { xboardServiceProvider } from '../../panel/xboard-service.ts';
import { formatXbDate, formatYuan } from '../../util/format.ts';
import { useIsWide } from '../../widgets/XbArea.tsx';
import { XbLoadedView } from '../../widgets/XbAsyncView.tsx';
import { pushXbPage, XbBrandScaffold, XbScrollView } from '../../widgets/XbBrandScaffold.tsx';
import { XbCard, XbCardGrid } from '../../widgets/XbCard.tsx';
import { XbIconBadge } from '../../widgets/XbListCard.tsx';
import { XbTag } from '../../widgets/XbTag.tsx';
import { periodLabels } from '../plans/plans.ts';
import { newestStatusProvider } from './known-status.ts';
import { isOpen, planNameOf, statusTags } from './order-status.ts';
import { orderWritesProvider } from './order-writes.ts';
import { OrderPaymentPage } from './OrderPaymentPage.tsx';
import css from './OrderListPage.module.css';

/**
 * Lives outside the components so that a tile can reload the list through the store, without a
 * callback from the page.
 */
const ordersProvider = accountValue((get) => get(xboardServiceProvider).getOrders(), { retry: false });

export function OrderListPage() {
  const isWide = useIsWide(700);
  // A function that replaces an order's status by a newer one if the app knows it. The panel's
  // list can lag behind what a payment has already reported, and without this a paid order would
  // be offered for payment again.
  const newest = useAtomValue(newestStatusProvider);
  return (
    <XbBrandScaffold title="我的订单" maxWidth={1000}>
      <XbLoadedView
        source={ordersProvider}
        errorFallback="加载订单失败"
        skeleton="list"
        hasReloadBanner
        canPull
      >
        {(orders) => (
          <XbScrollView>
            {orders.length === 0 && <p className={css.empty}>暂无订单记录</p>}
            <XbCardGrid gap={isWide ? 12 : 8}>
              {orders.map((order) => (
                <OrderTile key={order.tradeNo} order={newest(order)} />
              ))}
            </XbCardGrid>
          </XbScrollView>
        )}
      </XbLoadedView>
    </XbBrandScaffold>
  );
}

/**
 * Shows the order as the page passes it, with the newest known status already applied, and opens
 * its payment page on a tap.
 */
function OrderTile({ order }: { order: OrderSummary }) {
  const store = useStore();
  const navigator = useNavigator();
  const { icon, text, color } = statusTags[order.status];
  // Continues after the payment page has been left. It works with the order of the render in which
  // the tile was tapped, even if the list has changed since.
  async function open() {
    // The promise settles when the user leaves the payment page, so what follows runs on the
    // return.
    await pushXbPage(navigator, <OrderPaymentPage tradeNo={order.tradeNo} />);
    // An order that was already final when it was opened can't have changed, so the list is not
    // loaded again for it.
    if (!isOpen(order.status)) return;
    // The user may have paid or cancelled it, and may have come back before the panel responded.
    await store.get(orderWritesProvider).settled(order.tradeNo);
    // Must come after the wait for the write. A reload sent earlier could be answered before a
    // cancellation has taken effect, and the list would keep showing the order as unpaid.
    await store.set(ordersProvider);
  }
  return (
    <XbCard padding={14} className={css.tile} onPressed={() => void open()}>
      <XbIconBadge icon={icon} size={38} radius={10} iconSize={21} color={color} />
      <div className={css.texts}>
        <div className={css.name}>{planNameOf(order)}</div>
        <div className={css.details}>
          {periodLabels[order.period]} · {formatXbDate(order.createdAt)}
        </div>
      </div>
      <div className={css.end}>
        <div className={css.amount}>{formatYuan(order.totalAmountYuan)}</div>
        <XbTag text={text} color={color} />
      </div>
    </XbCard>
  );
}
