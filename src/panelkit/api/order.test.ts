/*
 * Takes orders and coupons through their life against a test panel: check, create, list, read and
 * cancel. Further tests cover rejections sent with status 200, paging, and arguments refused
 * before a request is made. The table at the end replaces single responses to fix the error
 * message for each. Coupon checks take a period such as `quarterly`, while orders take the panel's
 * own key, `quarter_price`.
 */
import { expect, test } from 'vitest';
import { connectPanel } from '../../../testing/panel/connect-panel.ts';

const connected = connectPanel('anna@example.com');

test('an order is created with a coupon, listed, read and cancelled', async () => {
  const { panel, sdk } = connected;
  const { order } = sdk;
  expect(await order.checkCoupon('HALF', 1n, 'quarterly')).toMatchObject({ type: 2, value: 50, show: true });
  // A refused coupon is an ordinary answer, null, and not an error.
  expect(await order.checkCoupon('OLD', 1n, 'quarterly')).toBeNull();
  const tradeNo = await order.createOrder(1n, 'quarter_price', 'HALF');
  // The first order is still pending, so the panel refuses a second one with status 400.
  await expect(order.createOrder(1n, 'month_price')).rejects.toMatchObject({
    statusCode: 400,
    message: '您有未付款或开通中的订单，请稍后再试或将其取消',
  });
  // The balance covers 1050 of the 2000 due, which leaves 950 to pay.
  const created = { tradeNo, period: 'quarter_price', totalAmount: 950, balanceAmount: 1050, status: 0 };
  expect(await order.getOrders(1, 20)).toMatchObject({ total: 1, items: [created] });
  expect(await order.getOrder(tradeNo)).toMatchObject({
    ...created,
    orderPlan: { id: 1n, name: '标准套餐' },
  });
  expect(await order.cancelOrder(tradeNo)).toBe(true);
  // Cancelling gives back the 1050 that the order had taken from the balance.
  expect(panel.data.accounts[0]?.balance).toBe(1050);
  await expect(order.cancelOrder(tradeNo)).rejects.toThrow('只可以取消待支付订单');
});

test('a rejection in a 200 response throws the panel’s message', async () => {
  const { panel, sdk } = connected;
  for (const path of ['save', 'cancel']) panel.fail(`/api/v1/user/order/${path}`, 'rejection');
  await expect(sdk.order.createOrder(1n, 'month_price')).rejects.toThrow('操作被拒绝');
  await expect(sdk.order.cancelOrder('1')).rejects.toThrow('操作被拒绝');
});

test('the list is paginated on the client', async () => {
  const { panel, sdk } = connected;
  const data = Array.from({ length: 25 }, (_, i) => ({ trade_no: String(i) }));
  // The `total` of 999 must be ignored: the count comes from the 25 orders received.
  panel.respond('/api/v1/user/order/fetch', 200, { status: 'success', data, total: 999 });
  const first = await sdk.order.getOrders(1, 20);
  expect([first.items.length, first.total]).toEqual([20, 25]);
  expect((await sdk.order.getOrders(2, 20)).items[0]?.tradeNo).toBe('20');
  // Page 3 would start at index 40, past the end, which gives an empty page and no error.
  expect((await sdk.order.getOrders(3, 20)).items).toEqual([]);
});

test('invalid arguments fail before anything is sent', async () => {
  const { panel, sdk } = connected;
  await expect(sdk.order.getOrder('')).rejects.toThrow('tradeNo cannot be empty');
  await expect(sdk.order.cancelOrder('')).rejects.toThrow('tradeNo cannot be empty');
  await expect(sdk.order.createOrder(0n, 'month_price')).rejects.toThrow('planId must be positive, got 0');
  // `monthly` is valid for `checkCoupon` but not here, where the key has to be `month_price`.
  await expect(sdk.order.createOrder(1n, 'monthly')).rejects.toThrow(
    /one of \{month_price, .* got "monthly"$/,
  );
  // The plan id is invalid too, but the code is checked first and decides the message.
  await expect(sdk.order.checkCoupon('', 0n, 'monthly')).rejects.toThrow('code cannot be empty');
  expect(panel.requests).toEqual([]);
});

test.each([
  ['detail', { status: 'fail', data: null, message: '没有' }, '获取订单详情失败: 没有'],
  ['detail', { status: 'fail' }, '获取订单详情失败: Unknown error'],
  ['detail', { status: 'success', data: null }, '获取订单详情失败: 订单不存在'],
  ['detail', { status: 'success', data: [] }, '获取订单详情失败: expected an object for OrderModel'],
  ['save', { status: 'success', data: null }, 'Order creation response missing trade_no'],
  ['save', { message: 'Wait' }, 'Order creation response missing trade_no'],
])('%s fails on a response of %j', async (path, json, message) => {
  connected.panel.respond(`/api/v1/user/order/${path}`, 200, json);
  const { order } = connected.sdk;
  // Both calls have valid arguments, so the failure comes from the response alone.
  const call = path === 'save' ? order.createOrder(1n, 'month_price') : order.getOrder('1');
  await expect(call).rejects.toThrow(message);
});
