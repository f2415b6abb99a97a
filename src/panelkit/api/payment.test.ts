/*
 * Checks how payment methods are read and how a checkout can end, against a test panel. The first
 * test follows orders through the panel's own answers, so its steps depend on their order. The
 * table and the last test instead fix the response of a route and compare what the SDK makes of
 * it.
 */
import { expect, test } from 'vitest';
import { connectPanel } from '../../../testing/panel/connect-panel.ts';

const connected = connectPanel('anna@example.com');

test('an order is paid by QR code, on a payment page, or from the balance', async () => {
  const { panel, sdk } = connected;
  const { order, payment } = sdk;
  const [qr, page] = await payment.getPaymentMethods();
  expect([qr, page]).toMatchObject([
    { id: '1', handlingFeePercent: 2.5, isAvailable: true },
    { id: '2', handlingFeePercent: 0 },
  ]);
  const tradeNo = await order.createOrder(1n, 'year_price');
  const address = `${panel.url}/pay?trade_no=${tradeNo}`;
  // Nothing is paid yet: the outcome just carries the address, which the panel sends as `data` for
  // both methods and the response's type tells apart.
  expect(await payment.checkout(tradeNo, qr!.id)).toMatchObject({ $kind: 'CheckoutQrCode', data: address });
  expect(await payment.checkout(tradeNo, page!.id)).toMatchObject({
    $kind: 'CheckoutRedirect',
    url: address,
  });
  // Posting to the payment page settles the order, which moves it to status 3.
  await fetch(address, { method: 'POST' });
  expect((await order.getOrder(tradeNo)).status).toBe(3);

  // In hundredths, like plan prices on the wire. Anna starts with 1050, less than the 1500 of a
  // month, so the balance has to be raised to cover the order.
  panel.data.accounts[0]!.balance = 99_999;
  const covered = await order.createOrder(1n, 'month_price');
  // Method 1 gave a QR code above. The outcome follows the panel's response, not the chosen
  // method.
  expect(await payment.checkout(covered, '1')).toMatchObject({ $kind: 'CheckoutPaid' });
  expect((await order.getOrder(covered)).status).toBe(3);
  await expect(payment.checkout(covered, '1')).rejects.toThrow('订单不存在或已支付');
});

test('invalid arguments fail before anything is sent', async () => {
  const { panel, sdk } = connected;
  await expect(sdk.payment.checkout('', '')).rejects.toThrow('tradeNo cannot be empty');
  await expect(sdk.payment.checkout('1', '')).rejects.toThrow('method cannot be empty');
  // The first test sends several requests through the same `connected`, so this list must start
  // empty here.
  expect(panel.requests).toEqual([]);
});

// An object is matched against the resolved outcome, a string against the rejection. A response
// without a type counts as type 0, and a failed status wins even over data that says the order is
// paid.
test.each([
  [
    { status: 'success', data: { type: 1, data: 'x' } },
    { $kind: 'CheckoutRedirect', url: 'x' },
  ],
  [{ success: true, type: 1, data: 'x' }, { $kind: 'CheckoutRedirect' }],
  [{ status: 'success', type: 1, data: 'x' }, { $kind: 'CheckoutRedirect' }],
  [
    { status: 'success', data: 'x' },
    { $kind: 'CheckoutQrCode', data: 'x' },
  ],
  [
    { type: -1, data: 'true' },
    { $kind: 'CheckoutFailed', message: 'Unknown checkout response: type=-1, data=true' },
  ],
  [{ type: 2, data: { a: 1 } }, { message: 'Unknown checkout response: type=2, data={"a":1}' }],
  [
    { status: 'fail', message: '余额不足', data: 'x' },
    { $kind: 'CheckoutFailed', message: '余额不足' },
  ],
  [{ status: 'fail', data: { type: -1, data: true } }, { $kind: 'CheckoutFailed' }],
  [{ type: '1', data: 'x' }, '提交支付失败: expected an integer'],
  [{ type: -1.5, data: true }, '提交支付失败: expected an integer'],
])('a checkout response of %j', async (json, outcome) => {
  connected.panel.respond('/api/v1/user/order/checkout', 200, json);
  const result = connected.sdk.payment.checkout('1', '1');
  if (typeof outcome === 'string') await expect(result).rejects.toThrow(outcome);
  else expect(await result).toMatchObject(outcome);
});

test('payment methods are accepted in several formats', async () => {
  const { panel, sdk } = connected;
  const path = '/api/v1/user/order/getPaymentMethod';
  // The first entry has no id or name, an unreadable amount and the other fee key. Its
  // availability of 0 still reads as true, since just `false` turns a method off.
  const data = [
    { fee_percent: '2.5', is_available: 0, min_amount: 'abc' },
    { id: 'a', is_available: false },
  ];
  panel.respond(path, 200, { status: 'success', data });
  expect(await sdk.payment.getPaymentMethods()).toMatchObject([
    { id: '', name: '', handlingFeePercent: 2.5, isAvailable: true, minAmount: 0 },
    { id: 'a', isAvailable: false },
  ]);
  // Unlike an amount, a wrongly typed icon has no fallback, so one bad entry fails the whole list.
  panel.respond(path, 200, { status: 'success', data: [{ icon: 5 }] });
  await expect(sdk.payment.getPaymentMethods()).rejects.toThrow('获取支付方式失败: icon: expected a string');
});
