/** A simulated payment service: a page with the amount and one button. */
import { day, now, orderStatus, type Order } from './data.ts';
import { Reply, type PanelRequest, type Routes } from './route.ts';

/**
 * The trade number in the query is all that identifies the order. The form has no `action`, so the
 * button posts to the same address, query included.
 */
export const payRoutes: Routes = {
  'GET /pay'(request) {
    const order = pendingOrder(request);
    if (!order) return notPayable();
    return page(`<p>订单 ${order.tradeNo}</p><h1>¥${((order.total + (order.fee ?? 0)) / 100).toFixed(2)}</h1>
<form method="post"><button>确认支付 · Pay</button></form><p>A sample: no real money moves.</p>`);
  },
  'POST /pay'(request) {
    const order = pendingOrder(request);
    if (!order) return notPayable();
    payOrder(order);
    return page('<h1>支付成功</h1><p>Paid. You can go back to the app.</p>');
  },
};

/**
 * Only pending orders are found, so confirming twice shows the 404 page instead of extending the
 * plan again.
 */
const pendingOrder = ({ data, query }: PanelRequest) =>
  data.orders.find(
    ({ tradeNo, status }) => tradeNo === query.get('trade_no') && status === orderStatus.pending,
  );

const notPayable = () =>
  page('<h1>订单不存在或已支付</h1><p>This order does not exist or is closed.</p>', 404);

const page = (content: string, status = 200) =>
  new Reply(
    `<!doctype html><html lang="zh-CN"><meta charset="utf-8"><title>Sample payment</title>
<meta name="viewport" content="width=device-width, initial-scale=1"><meta name="color-scheme" content="light dark">
<style>body { font: 16px sans-serif; text-align: center; margin: 15vh 24px } button { font: inherit; padding: 12px 32px }</style>
${content}`,
    status,
  );

/**
 * A month counts as 30 days. `onetime_price` is absent on purpose of the lookup below, which then
 * yields no expiry date.
 */
const monthsOf: Record<string, number> = {
  month_price: 1,
  quarter_price: 3,
  half_year_price: 6,
  year_price: 12,
  two_year_price: 24,
  three_year_price: 36,
};

/** What the panel does when the payment service reports a payment. */
export function payOrder(order: Order): void {
  // Does not check the status; callers pass only pending orders. Each purchase clears the used
  // traffic, and `reset_price` does nothing more.
  const { account, plan, period } = order;
  order.status = orderStatus.completed;
  account.upload = account.download = 0;
  if (period === 'reset_price') return;
  const months = monthsOf[period];
  // A renewal extends the plan; another plan replaces what is left of it.
  const start = account.planId === plan.id ? Math.max(account.expiredAt ?? 0, now()) : now();
  // Must follow the comparison above, or each purchase would look like a renewal. Renewing for a
  // month with 10 days left gives 40 days; after expiry it gives 30 from now.
  account.planId = plan.id;
  account.expiredAt = months ? start + months * 30 * day : null;
}
