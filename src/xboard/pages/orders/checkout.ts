/** Pays or cancels the order that a page follows. */
import { bridge } from '../../../../bridge/client.ts';
import { isOpenableUrl } from '../../../../bridge/openable-url.ts';
import type { Navigator } from '../../../navigation/navigator.ts';
import { xbErrorMessage } from '../../panel/error-texts.ts';
import type { CheckoutOutcomeUi } from '../../panel/models.ts';
import { success, type XbDomainError } from '../../panel/results.ts';
import { showXbConfirm } from '../../widgets/XbConfirm.tsx';
import type { OrderFollower } from './order-follower.ts';
import { orderWritesProvider } from './order-writes.ts';
import { showPaymentQrCode } from './PaymentQrDialog.tsx';

export const failureText = (action: '提交订单' | '支付' | '取消', error: XbDomainError): string =>
  `${action}失败：${xbErrorMessage(error, '请稍后重试')}`;

/** A checkout must name a method, but the panel needs none for an order with nothing left to pay. */
const noMethodId = '0';

export async function payOrder(order: OrderFollower, navigator: Navigator): Promise<void> {
  const { detail, methods, methodId } = order.state.get();
  if (detail?.summary.status !== 'pending') return;
  if (methodId === null && detail.summary.totalAmountYuan > 0)
    return order.showToast(`支付失败：${methods ? '暂无可用支付方式' : '支付方式加载失败'}`);
  await order.run('paying', async (isWanted) => {
    const { store, tradeNo } = order;
    order.setFeeMethod(null);
    const result = await store.get(orderWritesProvider).checkout(tradeNo, methodId ?? noMethodId);
    if (!isWanted()) return;
    if (!result.ok) return showFailure(order, failureText('支付', result.error));
    await followOutcome(order, result.value, navigator);
  });
}

async function followOutcome(order: OrderFollower, outcome: CheckoutOutcomeUi, navigator: Navigator) {
  const isWanted = order.watch();
  switch (outcome.$kind) {
    case 'CheckoutUiFailed':
      return showFailure(order, `支付失败：${outcome.message}`);
    case 'CheckoutUiPaid':
      return order.showStatus(await order.recheck());
    case 'CheckoutUiQrCode':
      if (outcome.data.trim() === '') return showFailure(order, '支付失败：请稍后重试');
      order.update({ activity: 'scanning' });
      readFee(order);
      await showPaymentQrCode(navigator, outcome.data);
      if (isWanted()) order.showStatus(await order.recheck());
      return;
    case 'CheckoutUiRedirect': {
      readFee(order);
      const isOpened = await openPaymentUrl(outcome.url);
      if (isWanted())
        order.showToast(isOpened ? '已打开支付页面，完成后返回点「检测支付状态」' : '无法打开支付页面');
    }
  }
}

/** The panel has just added the fee of the chosen method to the order. */
function readFee(order: OrderFollower): void {
  order.setFeeMethod(order.state.get().methodId);
  void order.recheck();
}

const openPaymentUrl = async (url: string): Promise<boolean> =>
  isOpenableUrl(url, true) && bridge.call('phone.open', url, true).catch(() => false);

export async function cancelOrder(order: OrderFollower, navigator: Navigator): Promise<void> {
  const isStillShown = order.watch();
  order.dismissToast();
  const isConfirmed = await showXbConfirm(navigator, {
    title: '取消订单',
    message: '确定取消这笔订单吗？',
    confirmLabel: '确定取消',
    cancelLabel: '再想想',
    isDestructive: true,
  });
  const { detail } = order.state.get();
  if (!isConfirmed || !isStillShown() || detail?.summary.status !== 'pending') return;
  await order.run('cancelling', async (isWanted) => {
    const result = await order.store.get(orderWritesProvider).cancel(order.tradeNo);
    if (!isWanted()) return;
    if (!result.ok) return showFailure(order, failureText('取消', result.error));
    order.showStatus(
      success(order.apply({ ...detail, summary: { ...detail.summary, status: 'cancelled' } })),
    );
    await order.recheck();
  });
}

/** The call may have been carried out all the same, so the order is read again before the buttons are enabled. */
async function showFailure(order: OrderFollower, text: string): Promise<void> {
  order.showToast(text);
  order.update({ activity: 'confirming' });
  const result = await order.recheck();
  if (result?.ok && result.value.summary.status !== 'pending') order.showStatus(result);
}
