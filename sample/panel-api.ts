/** The panel API, as far as the app uses it. */
import {
  day,
  emailCode,
  gigabyte,
  newAccount,
  now,
  orderStatus,
  type Account,
  type Coupon,
  type Order,
  type PanelData,
  type Plan,
} from './data.ts';
import { payOrder } from './pay-page.ts';
import { Rejection, Reply, type PanelRequest, type Routes } from './route.ts';

/**
 * Handlers change `data` and `account` in place and do not save them. They refuse by throwing a
 * `Rejection`, and return a `Reply` where the body needs fields beside `data`, such as a page
 * count or a payment type.
 */
export const panelRoutes: Routes = {
  'POST /api/v1/passport/auth/login'({ data, body }) {
    const account = data.accounts.find(({ email }) => email === body.email);
    // An unknown address and a wrong password get the same message.
    if (!account || account.password !== body.password) throw new Rejection('邮箱或密码错误');
    return signIn(data, account);
  },
  'POST /api/v1/passport/auth/register'({ data, body }) {
    const email = String(body.email);
    if (data.accounts.some((each) => each.email === email)) throw new Rejection('邮箱已在系统中存在');
    // Comes after the check for a duplicate, because `checkCode` uses the code up.
    if (data.settings.is_email_verify) checkCode(data, email, body.email_code);
    const account = newAccount(email, { password: String(body.password) });
    data.accounts.push(account);
    return signIn(data, account);
  },
  'POST /api/v1/passport/comm/sendEmailVerify'({ data, body }) {
    const email = String(body.email);
    // An address without an entry counts as 0, so its first request passes. A code sent at second
    // 1000 blocks the next one until 1060, unless it is used before: `checkCode` then removes the
    // entry.
    if (now() - (data.codesSent.get(email) ?? 0) < 60) throw new Rejection('验证码已发送，请过一会儿再请求');
    data.codesSent.set(email, now());
    return true;
  },
  'POST /api/v1/passport/auth/forget'({ data, body }) {
    const account = data.accounts.find(({ email }) => email === body.email);
    if (!account) throw new Rejection('该邮箱不存在系统中');
    checkCode(data, account.email, body.email_code);
    account.password = String(body.password);
    return true;
  },

  'GET /api/v1/guest/comm/config': ({ data, url }) => ({ app_url: url, ...data.settings }),
  'GET /api/v1/guest/share/url': ({ data }) => data.shareLink,

  'GET /api/v1/user/getSubscribe'({ data, account, url }) {
    const plan = data.plans.find(({ id }) => id === account.planId);
    // `transfer_enable` is in bytes here but in gigabytes in `planJson`. Without a plan it is 0.
    // The `&&` hands on a null `expiredAt`, so a plan without an end has no reset date either.
    return {
      subscribe_url: `${url}/s/${account.subscribeToken}`,
      token: account.subscribeToken,
      plan: plan ? planJson(plan) : null,
      plan_id: account.planId,
      expired_at: account.expiredAt,
      u: account.upload,
      d: account.download,
      transfer_enable: (plan?.gigabytes ?? 0) * gigabyte,
      email: account.email,
      uuid: account.uuid,
      device_limit: null,
      next_reset_at: account.expiredAt && now() + 10 * day,
      reset_day: account.expiredAt && 10,
    };
  },
  'GET /api/v1/user/info': ({ account }) => ({
    email: account.email,
    uuid: account.uuid,
    balance: account.balance,
    commission_balance: account.commission,
    plan_id: account.planId,
    expired_at: account.expiredAt,
    banned: 0,
    remind_expire: 1,
    remind_traffic: 0,
    telegram_id: 123_456_789,
  }),
  'GET /api/v1/user/comm/config': ({ data }) => ({
    withdraw_methods: data.withdrawMethods,
    withdraw_close: 0,
    currency: 'CNY',
    currency_symbol: '¥',
  }),
  'GET /api/v1/user/notice/fetch': ({ data }) =>
    new Reply({ current_page: 1, per_page: 5, total: data.notices.length, data: data.notices }),
  'GET /api/v1/user/knowledge/list'({ data }) {
    const categories: Record<string, object[]> = {};
    // The list leaves out the article's text, which `knowledge/fetch` returns. The first article
    // of a category creates its array.
    for (const { body: _body, ...item } of data.articles) (categories[item.category] ??= []).push(item);
    return categories;
  },
  'GET /api/v1/user/knowledge/fetch': ({ data, query }) =>
    data.articles.find(({ id }) => id === Number(query.get('id'))) ?? null,

  'GET /api/v1/user/plan/fetch': ({ data }) => data.plans.map(planJson),
  'POST /api/v1/user/coupon/check'({ data, body }) {
    const { endedAt, ...coupon } = findCoupon(data, body.code);
    return { id: 1, ...coupon, ended_at: endedAt, show: 1, limitPeriod: null };
  },
  'POST /api/v1/user/order/save'({ data, account, body }) {
    // Relies on pending (0) and processing (1) being the lowest status values. Accounts are
    // compared as objects, not by address.
    const isOpen = (order: Order) => order.account === account && order.status <= orderStatus.processing;
    if (data.orders.some(isOpen)) throw new Rejection('您有未付款或开通中的订单，请稍后再试或将其取消');
    const plan = data.plans.find(({ id }) => id === body.plan_id);
    if (!plan) throw new Rejection('订阅计划不存在');
    const period = String(body.period);
    const price = plan.prices[period];
    // Catches a period that the plan does not offer, and also a price of 0.
    if (!price) throw new Rejection('该订阅周期无法进行购买，请选择其它周期');
    const discount = body.coupon_code ? discountOf(findCoupon(data, body.coupon_code), price) : 0;
    // With a balance of 1050 and a price of 1500, 1050 comes from the balance and 450 remains to
    // be paid. With the coupon HALF the discount is 750, the balance pays the other 750 and keeps
    // 300, and the total is 0.
    const fromBalance = Math.min(account.balance, price - discount);
    // Taken when the order is placed, not when it is paid, so that the amount cannot be spent
    // twice. Cancelling gives it back.
    account.balance -= fromBalance;
    // The trade number is the time followed by the count of orders so far, which tells apart two
    // orders of the same second. This works as long as orders are never removed from the list.
    const order: Order = {
      account,
      tradeNo: `${now()}${String(data.orders.length).padStart(6, '0')}`,
      plan,
      period,
      total: price - discount - fromBalance,
      fromBalance,
      discount,
      status: orderStatus.pending,
      createdAt: now(),
    };
    // Newest first, which is also the order in which `order/fetch` lists them.
    data.orders.unshift(order);
    return order.tradeNo;
  },
  'GET /api/v1/user/order/fetch': ({ data, account }) =>
    data.orders.filter((order) => order.account === account).map(orderJson),
  'GET /api/v1/user/order/detail': (request) =>
    orderJson(findOrder(request, request.query.get('trade_no'), '订单不存在')),
  'POST /api/v1/user/order/cancel'(request) {
    const order = findOrder(request, request.body.trade_no, '订单不存在');
    // Only a pending order passes, and its status changes below, so the balance is refunded once.
    if (order.status !== orderStatus.pending) throw new Rejection('只可以取消待支付订单');
    order.status = orderStatus.cancelled;
    order.account.balance += order.fromBalance;
    return true;
  },
  'GET /api/v1/user/order/getPaymentMethod': ({ data }) => data.payments,
  'POST /api/v1/user/order/checkout'(request) {
    const order = findOrder(request, request.body.trade_no, '订单不存在或已支付');
    if (order.status !== orderStatus.pending) throw new Rejection('订单不存在或已支付');
    // Balance and discount have covered everything: the order is completed at once, without a
    // payment method or a fee.
    if (order.total === 0) {
      payOrder(order);
      return new Reply({ type: -1, data: true });
    }
    // Ids are compared as strings, so the body has to carry '1' and not the number 1.
    const method = request.data.payments.find(({ id }) => String(id) === request.body.method);
    if (!method) throw new Rejection('支付方式不可用');
    // A null percentage becomes 0. For a total of 450 at 2.5 per cent, 11.25 is rounded to 11. The
    // fee is kept apart from the total, so a second checkout with another method replaces it
    // instead of adding to it.
    order.fee = Math.round((order.total * Number(method.handling_fee_percent)) / 100);
    const address = `${request.url}/pay?trade_no=${order.tradeNo}`;
    const isQrCode = method.payment === 'qr';
    if (isQrCode) request.log(`The QR code leads to ${address}`);
    return new Reply({ type: isQrCode ? 0 : 1, data: address });
  },

  'GET /api/v1/user/invite/fetch': ({ account }) => ({
    codes: account.inviteCodes.map(({ code, pv, createdAt }) => ({
      user_id: 1,
      code,
      pv,
      status: false,
      created_at: createdAt,
      updated_at: createdAt,
    })),
    stat: [
      account.earnings.length,
      sum(account.earnings.map((each) => each.getAmount)),
      0,
      20,
      account.commission,
    ],
  }),
  'GET /api/v1/user/invite/save'({ account }) {
    if (account.inviteCodes.length >= 5) throw new Rejection('已达到创建数量上限');
    // Cuts off the leading "0." of the base-36 number and keeps up to eight characters.
    const code = Math.random().toString(36).slice(2, 10).toUpperCase();
    account.inviteCodes.unshift({ code, pv: 0, createdAt: now() });
    return true;
  },
  'GET /api/v1/user/invite/details': ({ account }) =>
    new Reply({
      total: account.earnings.length,
      current_page: 1,
      per_page: 50,
      data: account.earnings.map((each) => ({
        id: each.id,
        order_amount: each.orderAmount,
        trade_no: each.tradeNo,
        get_amount: each.getAmount,
        created_at: each.createdAt,
      })),
    }),
  'POST /api/v1/user/transfer'({ account, body }) {
    const amount = Number(body.transfer_amount);
    // Written as a negation so that NaN, from a missing or malformed amount, is refused too: every
    // comparison with NaN is false.
    if (!(amount > 0 && amount <= account.commission)) throw new Rejection('推广佣金余额不足');
    account.commission -= amount;
    account.balance += amount;
    return true;
  },
  'POST /api/v1/user/ticket/withdraw'({ data, account, body }) {
    const method = String(body.withdraw_method);
    if (!data.withdrawMethods.includes(method)) throw new Rejection('不支持的提现方式');
    // 20,000 cents are the 200 of the message. A withdrawal takes the whole commission, so the
    // amount is recorded before it is set to 0.
    if (account.commission < 20_000) throw new Rejection('当前系统要求的最少提现佣金为：200');
    data.withdrawals.push({ account, amount: account.commission, method, to: String(body.withdraw_account) });
    account.commission = 0;
    return true;
  },
};

/**
 * Hands out two different tokens: `token` opens the subscription and stays the same, while
 * `auth_data` carries a new session. Earlier sessions remain in the map.
 */
function signIn(data: PanelData, account: Account) {
  const token = crypto.randomUUID();
  data.sessions.set(token, account);
  return { token: account.subscribeToken, auth_data: `Bearer ${token}`, is_admin: false };
}

/**
 * Needs an earlier `sendEmailVerify` for the same address. A right code works once; a wrong one
 * leaves the entry, so the user can try again.
 */
function checkCode(data: PanelData, email: string, code: unknown): void {
  if (!data.codesSent.has(email) || code !== emailCode) throw new Rejection('邮箱验证码有误');
  data.codesSent.delete(email);
}

/**
 * Shared by the coupon check and the order, so both apply the same rules. A coupon still counts
 * during the second of `endedAt`.
 */
function findCoupon(data: PanelData, code: unknown) {
  const coupon = data.coupons.find((each) => each.code === code);
  if (!coupon) throw new Rejection('优惠券无效');
  if (coupon.endedAt < now()) throw new Rejection('优惠券已过期');
  return coupon;
}

/**
 * The cap keeps the price from going below 0: 500 cents off a price of 300 takes off 300. Fifty
 * per cent of 1500 is 750.
 */
const discountOf = ({ type, value }: Coupon, price: number) =>
  Math.min(price, type === 1 ? value : Math.round((price * value) / 100));

/**
 * Somebody else's trade number is treated like an unknown one, with the message that the caller
 * chose.
 */
function findOrder({ data, account }: PanelRequest, tradeNo: unknown, otherwise: string): Order {
  const order = data.orders.find((each) => each.account === account && each.tradeNo === tradeNo);
  if (!order) throw new Rejection(otherwise);
  return order;
}

const sum = (numbers: readonly number[]) => numbers.reduce((total, each) => total + each, 0);

/**
 * The prices become fields of the plan itself, such as `month_price`; a period that is not offered
 * has no field.
 */
const planJson = ({ id, name, content, gigabytes, prices }: Plan) => ({
  id,
  group_id: 1,
  name,
  content,
  transfer_enable: gigabytes,
  ...prices,
  show: 1,
  sell: 1,
  renew: 1,
});

/**
 * The amount includes the fee once checkout has set it: 450 and 11 give 461. A fee of 0 is
 * reported as null, like one that is not known yet.
 */
const orderJson = (order: Order) => ({
  plan_id: order.plan.id,
  trade_no: order.tradeNo,
  total_amount: order.total + (order.fee ?? 0),
  handling_amount: order.fee || null,
  balance_amount: order.fromBalance,
  discount_amount: order.discount,
  period: order.period,
  status: order.status,
  created_at: order.createdAt,
  plan: { id: order.plan.id, name: order.plan.name, content: order.plan.content },
});
