/** Pays or cancels the order of a page. */
import { bridge } from '../../../../bridge/client.ts';
import { isOpenableUrl } from '../../../../bridge/openable-url.ts';
import type { Navigator } from '../../../navigation/navigator.ts';
import { xbErrorMessage } from '../../panel/error-texts.ts';
import type { XbDomainError } from '../../panel/results.ts';
import { showXbConfirm } from '../../widgets/XbConfirm.tsx';
import type { OrderPage } from './order-page.ts';
import { orderWritesProvider } from './order-writes.ts';
import { showPaymentQrCode } from './PaymentQrDialog.tsx';

export const failureText = (action: '提交订单' | '支付' | '取消', error: XbDomainError): string =>
  `${action}失败：${xbErrorMessage(error, '请稍后重试')}`;

/** A checkout must name a method, also when there is none and the order has nothing left to pay. */
const noMethodId = '0';

export async function payOrder(order: OrderPage, navigator: Navigator): Promise<void> {
  const { detail, methods, methodId } = order.state.get();
  // Asked again here because the order may have changed since the button was drawn.
  if (!detail || order.status !== 'pending') return;
  // An order that still costs something needs a method. If the methods never loaded, the press
  // loads them instead of paying; if they loaded and none is chosen, it only tells so. A total of
  // 0 passes without a method and is sent with noMethodId.
  if (methodId === null && detail.summary.totalAmountYuan > 0)
    return methods ? order.showToast('支付失败：暂无可用支付方式') : order.reloadMethods();
  // The page may have moved on during a wait, so isWanted is asked before a late answer is allowed
  // to change it. Paid and QR outcomes leave the switch and share the reading of the order at the
  // end; a redirect returns earlier and leaves that to the check button.
  await order.run('paying', async (isWanted) => {
    const writes = order.store.get(orderWritesProvider);
    const result = await writes.checkout(order.tradeNo, methodId ?? noMethodId);
    if (!isWanted()) return;
    if (!result.ok) return showFailure(order, failureText('支付', result.error));
    const outcome = result.value;
    switch (outcome.$kind) {
      case 'CheckoutUiFailed':
        return showFailure(order, `支付失败：${outcome.message}`);
      case 'CheckoutUiPaid':
        break;
      case 'CheckoutUiQrCode':
        if (outcome.data.trim() === '') return showFailure(order, '支付失败：请稍后重试');
        // Replaces paying, whose notice would be wrong while the dialog is open. The activity is
        // still not null, so the page's controls stay blocked.
        order.update({ activity: 'scanning' });
        showFee(order);
        await showPaymentQrCode(navigator, outcome.data);
        break;
      case 'CheckoutUiRedirect': {
        // Not awaited, so the payment page opens without waiting for the order to be read.
        showFee(order);
        const isOpened = await openPaymentUrl(outcome.url);
        if (isWanted())
          order.showToast(isOpened ? '已打开支付页面，完成后返回点「检测支付状态」' : '无法打开支付页面');
        return;
      }
    }
    if (isWanted()) order.showStatus(await order.read());
  });
}

/** The panel has just added the fee of the chosen method to the order. */
const showFee = (order: OrderPage) => void order.read();

/**
 * A URL that fails the check never reaches the bridge, and a rejected call becomes false, so the
 * caller has one answer for both.
 */
const openPaymentUrl = async (url: string): Promise<boolean> =>
  isOpenableUrl(url, true) && bridge.call('phone.open', url, true).catch(() => false);

export async function cancelOrder(order: OrderPage, navigator: Navigator): Promise<void> {
  // Taken before the question, so that it covers the whole time the dialog is open.
  const isStillShown = order.watch();
  order.dismissToast();
  const isConfirmed = await showXbConfirm(navigator, {
    title: '取消订单',
    message: '确定取消这笔订单吗？',
    confirmLabel: '确定取消',
    cancelLabel: '再想想',
    isDestructive: true,
    costsNothing: true,
  });
  // The order may have been paid while the question was open, so its status is checked again
  // before the cancellation is sent.
  if (!isConfirmed || !isStillShown() || order.status !== 'pending') return;
  await order.run('cancelling', async (isWanted) => {
    const result = await order.store.get(orderWritesProvider).cancel(order.tradeNo);
    if (!isWanted()) return;
    if (!result.ok) return showFailure(order, failureText('取消', result.error));
    // The outcome is shown first and the full order read afterwards, so the user doesn't wait for
    // a second request.
    order.showStatus(result);
    await order.read();
  });
}

/** The call may have been carried out all the same, so the order is read again before the buttons are enabled. */
async function showFailure(order: OrderPage, text: string): Promise<void> {
  order.showToast(text);
  order.update({ activity: 'confirming' });
  const result = await order.read();
  // An order that is still pending leaves the failure as the last message. Any other status shows
  // that the order did change, and is reported after it.
  if (result?.ok && result.value.summary.status !== 'pending') order.showStatus(result);
}
