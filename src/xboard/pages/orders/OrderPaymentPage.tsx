/** The page of one order: its facts, and the controls that pay, cancel and check it. */
import selectedIcon from '@material-design-icons/svg/round/check_circle.svg?raw';
import closeIcon from '@material-design-icons/svg/round/close.svg?raw';
import cardIcon from '@material-design-icons/svg/round/credit_card.svg?raw';
import unselectedIcon from '@material-design-icons/svg/round/radio_button_unchecked.svg?raw';
import refreshIcon from '@material-design-icons/svg/round/refresh.svg?raw';
import { useAtomValue, useStore } from 'jotai';
import { useEffect, useMemo, useSyncExternalStore } from 'react';
import { useNavigator, useRoute } from '../../../navigation/NavigatorView.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import { useWaitNotice } from '../../widgets/use-wait-notice.ts';
import { useIsWide } from '../../widgets/XbArea.tsx';
import { XbAsyncView } from '../../widgets/XbAsyncView.tsx';
import { XbBrandScaffold, XbScrollView } from '../../widgets/XbBrandScaffold.tsx';
import { XbButton } from '../../widgets/XbButton.tsx';
import { XbSectionCard } from '../../widgets/XbCard.tsx';
import { XbTapGuard } from '../../widgets/XbTapGuard.tsx';
import { cancelOrder, payOrder } from './checkout.ts';
import { newestStatusProvider } from './known-status.ts';
import { OrderPage, type OrderActivity, type OrderState } from './order-page.ts';
import { isOpen } from './order-status.ts';
import { OrderFacts } from './OrderFacts.tsx';
import css from './OrderPaymentPage.module.css';

/**
 * The page keeps no order data of its own: an OrderPage loads, holds and changes it, and this
 * component only renders the snapshots. The load button, the method list and the actions all call
 * back into that same object, and what they change returns here as a new state.
 */
export function OrderPaymentPage({ tradeNo }: { tradeNo: string }) {
  const store = useStore();
  const route = useRoute();
  const isWide = useIsWide();
  // One OrderPage must last as long as the page shows one order, since it holds the loaded detail,
  // the chosen method and the running activity. Without the memo each render would begin with an
  // empty one. The callback asks the route at the time of the call, and a page outside a route
  // counts as open.
  const order = useMemo(
    () => new OrderPage(store, tradeNo, () => route?.isOpen ?? true),
    [store, tradeNo, route],
  );
  // The arrow returns what start returns, so React uses that as the cleanup when the page goes or
  // another order replaces this one. Braces around the call would lose it.
  useEffect(() => order.start(), [order]);
  // Both functions are handed over detached from order.state, so they must work without this. The
  // getter has to return the same object until something changes, or React would render again
  // without end.
  const state = useSyncExternalStore(order.state.listen, order.state.get);
  const newest = useAtomValue(newestStatusProvider);
  const { activity, error } = state;
  // The status in the loaded detail can be older than one learnt elsewhere, so the summary passes
  // through newest before it is used. This makes a copy and leaves the state as it was; a detail
  // that is still missing stays falsy and nothing is drawn.
  const detail = state.detail && { ...state.detail, summary: newest(state.detail.summary) };
  // The controls of a payment stay until the panel has said what became of it.
  const canPay = detail?.summary.status === 'pending' || activity === 'paying';
  // An idle page has a null activity, and some activities have no text here; both give a falsy
  // value and so no notice text.
  useWaitNotice(activity && waitingTexts[activity]);
  return (
    <XbBrandScaffold title="订单详情" maxWidth={isWide ? 1000 : undefined}>
      <XbAsyncView
        isLoading={activity === 'loading'}
        isRetrying={activity === 'retrying'}
        error={error}
        errorFallback="加载订单失败"
        onRetry={() => void order.load('retrying')}
      >
        {() =>
          detail && (
            <XbScrollView>
              <div className={css.layout} data-wide={isWide || undefined}>
                <div className={css.column}>
                  <OrderFacts detail={detail} methodId={state.methodId} />
                </div>
                {isOpen(detail.summary.status) && (
                  <div className={css.column}>
                    {canPay && (
                      <XbSectionCard title="支付方式">
                        <PaymentMethods order={order} state={state} />
                      </XbSectionCard>
                    )}
                    <OrderActions order={order} state={state} canPay={canPay} />
                  </div>
                )}
              </div>
            </XbScrollView>
          )
        }
      </XbAsyncView>
    </XbBrandScaffold>
  );
}

/**
 * The type is Partial because retrying and scanning have no entry: the first is passed to the
 * async view as isRetrying, and during the second the QR dialog is in front. A new activity
 * without a text compiles as well, and simply shows none.
 */
const waitingTexts: Partial<Record<OrderActivity, string>> = {
  loading: '正在加载订单',
  loadingMethods: '正在加载支付方式',
  checking: '正在检测支付状态',
  paying: '正在提交支付',
  cancelling: '正在取消订单',
  confirming: '正在确认订单状态',
};

interface ControlProps {
  order: OrderPage;
  /**
   * The snapshot of the current render, handed down so that the method list and the buttons agree
   * on the activity. Its detail has not been through newest, which is why canPay comes as a
   * separate prop.
   */
  state: OrderState;
}

/**
 * The choice is stored in the order's state rather than here, because payOrder reads methodId from
 * there when the pay button is pressed.
 */
function PaymentMethods({ order, state: { methods, methodId, activity } }: ControlProps) {
  // Missing methods mean that loading them failed, while an empty list is truthy and goes on to
  // the next check. The reload button has no handler during an activity, so a second load can't be
  // started from it.
  if (!methods) {
    return (
      <div className={css.methodsFailed}>
        <p role="alert">支付方式加载失败</p>
        <XbButton
          type="outlined"
          icon={refreshIcon}
          onPressed={activity ? undefined : () => void order.reloadMethods()}
        >
          重新加载
        </XbButton>
      </div>
    );
  }
  if (methods.length === 0) return <p>暂无可用支付方式</p>;
  // A method can be chosen only while nothing runs, so the selection can't change under a checkout
  // already sent. With a null methodId no entry is marked. The fee is shown with two decimals, so
  // 1.5 reads 1.50%, and a fee of 0 is left out.
  return methods.map(({ id, name, feePercent }) => (
    <button
      key={id}
      type="button"
      className={css.method}
      aria-pressed={id === methodId}
      disabled={activity !== null}
      onClick={() => order.update({ methodId: id })}
    >
      <span className={css.methodTexts}>
        <strong>{name}</strong>
        {feePercent > 0 && <small>手续费: {feePercent.toFixed(2)}%</small>}
      </span>
      <Icon svg={id === methodId ? selectedIcon : unselectedIcon} />
    </button>
  ));
}

/**
 * Without canPay only the status check remains, for an order that is still open but no longer
 * waits for payment.
 */
function OrderActions({ order, state, canPay }: ControlProps & { canPay: boolean }) {
  const navigator = useNavigator();
  const { activity, hasCheckFailed } = state;
  // During any activity this gives undefined instead of a handler, so paying, cancelling and
  // checking exclude each other. The promise is dropped, so an action has to report its own
  // failures. The busy mark is separate: the pay button carries it for every activity but
  // checking, which is marked on the check button.
  const unlessBusy = (action: () => Promise<void>) => (activity ? undefined : () => void action());
  return (
    <div className={css.actions}>
      {canPay && (
        <>
          <XbTapGuard>
            <XbButton
              icon={cardIcon}
              isBusy={activity !== null && activity !== 'checking'}
              onPressed={unlessBusy(() => payOrder(order, navigator))}
            >
              立即支付
            </XbButton>
          </XbTapGuard>
          <XbButton
            type="outlined"
            icon={closeIcon}
            className={css.cancel}
            onPressed={unlessBusy(() => cancelOrder(order, navigator))}
          >
            取消订单
          </XbButton>
        </>
      )}
      <XbButton
        type="text"
        icon={refreshIcon}
        isBusy={activity === 'checking'}
        onPressed={unlessBusy(() => order.checkStatus())}
      >
        {activity === 'checking' ? '正在检测…' : hasCheckFailed ? '重新检测' : '检测支付状态'}
      </XbButton>
      <p>{canPay ? '付款后返回此页，可检测订单状态。' : '订单状态将自动更新，无需重复支付。'}</p>
    </div>
  );
}
