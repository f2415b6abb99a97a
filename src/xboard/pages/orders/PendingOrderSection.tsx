/** The banner about an unpaid order, at the top of the pages where one buys. */
import closeIcon from '@material-design-icons/svg/round/close.svg?raw';
import paymentIcon from '@material-design-icons/svg/round/payment.svg?raw';
import clockIcon from '@material-design-icons/svg/round/schedule.svg?raw';
import { useAtomValue, useStore } from 'jotai';
import { useEffect, useState, useSyncExternalStore } from 'react';
import { useNavigator, useRoute } from '../../../navigation/NavigatorView.tsx';
import { pendingOrderProvider } from '../../panel/account-data.ts';
import type { OrderSummary } from '../../panel/models.ts';
import { formatYuan } from '../../util/format.ts';
import { useSubmitGuard } from '../../widgets/guards.ts';
import { useWaitNotice } from '../../widgets/use-wait-notice.ts';
import { pushXbPage } from '../../widgets/XbBrandScaffold.tsx';
import { XbButton } from '../../widgets/XbButton.tsx';
import { XbCenterToast } from '../../widgets/XbCenterToast.tsx';
import { showXbConfirm } from '../../widgets/XbConfirm.tsx';
import { XbIconBadge } from '../../widgets/XbListCard.tsx';
import { periodLabels } from '../plans/plans.ts';
import { failureText } from './checkout.ts';
import { newestStatusProvider } from './known-status.ts';
import { planNameOf } from './order-status.ts';
import { orderWritesProvider } from './order-writes.ts';
import { OrderPaymentPage } from './OrderPaymentPage.tsx';
import css from './PendingOrderSection.module.css';

const cancelQuestion = {
  title: '取消订单',
  message: '确定要取消这笔待支付订单吗？取消后需重新下单。',
  confirmLabel: '取消订单',
  cancelLabel: '再想想',
  isDestructive: true,
  costsNothing: true,
};

export function PendingOrderSection() {
  const store = useStore();
  const navigator = useNavigator();
  const route = useRoute();
  // The last known order stays while it is loaded again: without it, everything below would move.
  const { value } = useAtomValue(pendingOrderProvider);
  const newest = useAtomValue(newestStatusProvider);
  // Without a pending order the value is falsy and is passed on as it is. Otherwise newest may
  // replace the status, so an order paid or cancelled elsewhere fails the check for pending below,
  // even before the provider has loaded again.
  const order = value && newest(value);
  // This and the hooks below must run before the early return, because React needs the same hooks
  // in each render, also in those without a banner.
  const isLate = useIsLate(order?.tradeNo);
  const isTyping = useIsTyping();
  const { submitting, guardSubmit } = useSubmitGuard();
  useWaitNotice(submitting && '正在取消订单');

  // The number comes in as an argument, so the order that was on the banner when the button was
  // pressed is the one cancelled, even if another has taken its place during the question.
  async function cancel(tradeNo: string) {
    if (!(await showXbConfirm(navigator, cancelQuestion))) return;
    const result = await guardSubmit(() => store.get(orderWritesProvider).cancel(tradeNo));
    // No result means there is nothing to report, and a closed page shows no toast. Comparing with
    // false lets a section outside a route still report.
    if (!result || route?.isOpen === false) return;
    XbCenterToast.showBrief(result.ok ? '订单已取消' : failureText('取消', result.error));
  }

  // A missing order has no status and so fails the first test too. Only a late banner gives way to
  // typing; one that was there from the start stays when a field gets the focus.
  if (order?.status !== 'pending' || (isLate && isTyping)) return null;
  return (
    <Banner
      order={order}
      isLate={isLate}
      isCancelling={submitting}
      onCancel={() => void cancel(order.tradeNo)}
      onPay={() => void pushXbPage(navigator, <OrderPaymentPage tradeNo={order.tradeNo} />)}
    />
  );
}

/** Whether the order has come while the user was looking at the page, and until another one has covered it. */
function useIsLate(tradeNo: string | undefined): boolean {
  const navigator = useNavigator();
  const route = useRoute();
  const isCovered = useSyncExternalStore(navigator.routes.listen, () => navigator.top !== route);
  // Remembers the order of the last render and whether it was late. An order known at the first
  // render is not late. If there was none and A arrives, the numbers differ and A is late; it
  // remains so through shown.isLate until another page covers this one, and is not late on return.
  const [shown, setShown] = useState({ tradeNo, isLate: false });
  const isLate = !isCovered && (shown.isLate || shown.tradeNo !== tradeNo);
  // Setting state during render makes React render again at once, before the outdated result
  // reaches the screen. The comparison is what ends this: in the second pass both values match and
  // nothing is set.
  if (shown.isLate !== isLate || shown.tradeNo !== tradeNo) setShown({ tradeNo, isLate });
  return isLate;
}

/** In milliseconds. The tap that ends the typing must still find its button uncovered. */
const typingEnd = 500;
/**
 * Read from the document at each call, so the answer doesn't depend on which event led to it.
 */
const isInField = () => document.activeElement?.matches('input, textarea') ?? false;

/** Whether a field has the focus, or had it until just now. A late banner then stays away, because it might cover the field. */
function useIsTyping(): boolean {
  // The function itself is passed, so React calls it for the first render, and a field focused
  // before the section appeared counts as well.
  const [isTyping, setIsTyping] = useState(isInField);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    // Serves both events. Moving from one field to another fires focusout, which starts the timer,
    // and then focusin, which clears it before it can fire, so isTyping stays true throughout.
    // Only when no field has had the focus for 500 ms does it turn false.
    const update = () => {
      clearTimeout(timer);
      if (isInField()) setIsTyping(true);
      else timer = setTimeout(setIsTyping, typingEnd, false);
    };
    // These two bubble, unlike focus and blur, so one pair of listeners on the window covers the
    // fields of the whole page.
    const events = ['focusin', 'focusout'] as const;
    for (const event of events) addEventListener(event, update);
    // The timer has to go with the listeners, or it would still set the state of a section that is
    // gone.
    return () => {
      clearTimeout(timer);
      for (const event of events) removeEventListener(event, update);
    };
  }, []);
  return isTyping;
}

interface BannerProps {
  order: OrderSummary;
  isLate: boolean;
  isCancelling: boolean;
  onCancel: () => void;
  onPay: () => void;
}

function Banner({ order, isLate, isCancelling, onCancel, onPay }: BannerProps) {
  return (
    <section className={css.banner} data-late={isLate || undefined}>
      <div className={css.order}>
        <XbIconBadge icon={clockIcon} size={36} radius={10} iconSize={20} color="var(--xb-amber)" />
        <div className={css.texts}>
          <h2>有待支付订单</h2>
          <p>
            {planNameOf(order)} · {periodLabels[order.period]}
          </p>
        </div>
        <strong className={css.amount}>{formatYuan(order.totalAmountYuan)}</strong>
      </div>
      <div className={css.buttons}>
        <XbButton
          type="outlined"
          icon={closeIcon}
          className={css.cancel}
          isBusy={isCancelling}
          onPressed={onCancel}
        >
          取消订单
        </XbButton>
        <XbButton icon={paymentIcon} className={css.pay} onPressed={onPay}>
          立即支付
        </XbButton>
      </div>
    </section>
  );
}
