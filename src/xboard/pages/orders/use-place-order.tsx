/** Creates an order once, and replaces the page with the order's payment page. */
import { useAtomValue } from 'jotai';
import { useNavigator, useRoute } from '../../../navigation/NavigatorView.tsx';
import { logFailure } from '../../crash-reports/reporter.ts';
import { useSubmitGuard } from '../../widgets/guards.ts';
import { useWaitNotice } from '../../widgets/use-wait-notice.ts';
import { pushXbPage } from '../../widgets/XbBrandScaffold.tsx';
import { XbCenterToast } from '../../widgets/XbCenterToast.tsx';
import { failureText } from './checkout.ts';
import { isCreatingOrderProvider, orderWritesProvider, type NewOrder } from './order-writes.ts';
import { OrderPaymentPage } from './OrderPaymentPage.tsx';

/**
 * `place` runs from the guard through preparation and creation to the payment page, while the
 * store's `isCreatingOrderProvider` blocks a second order from any page.
 */
export function usePlaceOrder() {
  const navigator = useNavigator();
  const route = useRoute();
  const writes = useAtomValue(orderWritesProvider);
  const isCreating = useAtomValue(isCreatingOrderProvider);
  const { submitting, guardSubmit } = useSubmitGuard();
  // `isCreating` outlasts the call: it stays true until the pending order has been reloaded. The
  // second text covers that time, once this page is no longer submitting.
  useWaitNotice(isCreating && (submitting ? '正在提交订单' : '正在核对未支付的订单'));

  async function place(prepare: () => Promise<NewOrder | null>) {
    const order = await prepare();
    // The page may have closed during `prepare`; then nothing is sent.
    if (!order || !route?.isOpen) return;
    const result = await writes.create(order);
    // Null means that another order was being created. If the page has closed meanwhile, the order
    // may exist, but no payment page opens.
    if (!result || !route.isOpen) return;
    if (result.ok)
      await pushXbPage(navigator, <OrderPaymentPage tradeNo={result.value} />, { replace: route });
    else XbCenterToast.showBrief(failureText('提交订单', result.error));
  }

  /** `prepare` runs inside the guard, so that two taps ask only once. With null, nothing is ordered. */
  function placeOrder(prepare: () => Promise<NewOrder | null>): void {
    // Catches what `prepare` or the navigation throws; a failed `XbResult` gets a toast instead.
    guardSubmit(() => place(prepare)).catch((error: unknown) => logFailure('place order', error));
  }

  return { isSubmitting: submitting || isCreating, placeOrder };
}
