/*
 * Drives the payment page in a browser against a test panel, from the first tap to the arrival of
 * the lines, through failures, leaving, returning and restarts. Each test creates a fresh order
 * with startOrder, whose result joins the shop's controls with helpers for that order. Faults set
 * on the panel last until recover is called, arrival waits until a request has reached the panel,
 * and sent lists what was received, which is how the tests prove that nothing is paid twice. By
 * default only intervals are faked, so the page polls when poll is called while requests and
 * waiting run in real time.
 */
import jsQR from 'jsqr';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { bridge } from '../../../../bridge/client.ts';
import { showXbPage } from '../../../../testing/panel/show-xb-page.tsx';
import { startModule, stopModule } from '../../../../testing/panel/start-module.ts';
import { button, doubleTap, expectText, startShop } from '../../../../testing/panel/start-shop.ts';
import { currentProfileProvider } from '../../../providers/current-profile.ts';
import { userProfileProvider } from '../../panel/account-data.ts';
import { xboardServiceProvider } from '../../panel/xboard-service.ts';
import { authStateNotifierProvider } from '../../session/session.ts';
import { SubscriptionTriggers } from '../../subscription/triggers.ts';
import { pushXbPage } from '../../widgets/XbBrandScaffold.tsx';
import { PlanListPage } from '../plans/PlanListPage.tsx';
import { OrderListPage } from './OrderListPage.tsx';
import { OrderPaymentPage } from './OrderPaymentPage.tsx';

// Timeouts stay real here because the waiting in the tests and the helpers needs them. Tests that
// must control a timeout fake it themselves, once the page is far enough.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] }));
// Also undoes the timeouts that single tests fake, and the spies on the visibility, the clock and
// the bridge, which would otherwise leak into the next test.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Lets the page's polling interval elapse once, which causes one read of the order if the page is
 * polling.
 */
const poll = () => vi.advanceTimersByTime(5000);

/** An order of ¥15 by an account without a plan. `balance` is in cents. */
async function startOrder(balance = 0) {
  // This account is the one at index 1, whose balance is set before the order is created.
  const shop = await startShop('boris@example.com');
  await shop.onPanel(({ data }, cents) => void (data.accounts[1]!.balance = cents), balance);
  // Goes straight to the service instead of through the app's order writes, so the app knows
  // nothing of the order until a page loads it.
  const created = await shop.store.get(xboardServiceProvider).createOrder(1n, 'monthly');
  if (!created.ok) throw new Error(created.error.message);
  const content = <OrderPaymentPage tradeNo={created.value} />;
  return {
    ...shop,
    tradeNo: created.value,
    content,
    // Dark for all tests that use it, which the test that scans the QR code depends on.
    show: () => showXbPage(content, { store: shop.store, theme: { dark: true } }),
    // The new order is the first in the panel's list. Judging by the page, 1 is shown as 开通中 and 3
    // as 已完成, while 0 is unpaid.
    setStatus: (status: 0 | 1 | 3) =>
      shop.onPanel(({ data }, it) => void (data.orders[0]!.status = it), status),
    /** As the payment service does. */
    pay: () =>
      shop.onPanel(
        async ({ url }, it) => (await fetch(`${url}/pay?trade_no=${it}`, { method: 'POST' })).ok,
        created.value,
      ),
    // The lines count as there once a current profile exists. This account starts without a plan,
    // so only the sync after a payment can bring one.
    expectLines: () => expect.poll(() => shop.store.get(currentProfileProvider)).toBeTruthy(),
  };
}

/**
 * The property can only be read, so its getter is replaced. The event has to be sent by hand, and
 * after the change, because listeners look at the property when it arrives.
 */
function setVisibility(state: DocumentVisibilityState) {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state);
  document.dispatchEvent(new Event('visibilitychange'));
}

/**
 * Reads the QR code from the pixels on the screen, as a phone would, instead of from the page's
 * elements. The result is undefined while no code can be recognised, so callers have to poll.
 */
async function scanScreen(): Promise<string | undefined> {
  const base64 = await page.screenshot({ save: false });
  const image = await createImageBitmap(
    new Blob([Uint8Array.from(atob(base64), (char) => char.charCodeAt(0))]),
  );
  const context = new OffscreenCanvas(image.width, image.height).getContext('2d')!;
  context.drawImage(image, 0, 0);
  const { data, width, height } = context.getImageData(0, 0, image.width, image.height);
  // Without attempts at inversion, only dark modules on a light ground are recognised. A code
  // drawn in the inverted colours of the dark theme would therefore fail the test.
  return jsQR(data, width, height, { inversionAttempts: 'dontInvert' })?.data;
}

test('the QR code can be scanned in dark mode, and its payment brings the lines while it is still shown', async () => {
  const order = await startOrder();
  await order.show();
  // Two taps in a row must lead to a single checkout, which the last line checks.
  await doubleTap(button('立即支付'));
  await expect.poll(scanScreen).toContain(`/pay?trade_no=${order.tradeNo}`);
  await order.pay();
  poll();
  // Expected before the code is closed: the payment is noticed behind the open dialog.
  await order.expectLines();
  await button('关闭').click();
  await expectText('支付成功');
  expect(await order.sent('order/checkout')).toEqual([{ trade_no: order.tradeNo, method: '1' }]);
});

// The field host is the answer of the bridge: true if the address was opened, false if not, an
// Error for a failed call. Null means that the bridge must not be asked at all, because the app
// has to turn the address down by itself.
test.for([
  { url: 'wallet://pay?id=1', host: true, text: /^已打开支付页面/ },
  { url: 'https://pay.test/', host: false, text: '无法打开支付页面' },
  { url: 'https://pay.test/', host: new Error('No opener'), text: '无法打开支付页面' },
  { url: 'javascript:alert(1)', host: null, text: '无法打开支付页面' },
  { url: 'no URL', host: null, text: '无法打开支付页面' },
  // An empty QR code.
  { type: 0, url: ' ', host: null, text: '支付失败：请稍后重试' },
])('a redirect to $url, with $host from the host, shows $text', async ({ type = 1, url, host, text }) => {
  const order = await startOrder();
  await order.respond('order/checkout', 200, { type, data: url });
  // The original is bound before the spy replaces it. All calls except 'phone.open' are passed on
  // to it, since the page needs the rest of the bridge to work.
  const call = bridge.call.bind(bridge) as (...args: unknown[]) => Promise<unknown>;
  const opened: unknown[] = [];
  vi.spyOn(bridge, 'call').mockImplementation(async (...args) => {
    if (args[0] !== 'phone.open') return call(...args);
    opened.push(args.slice(1));
    if (host instanceof Error) throw host;
    return host;
  });
  await order.show();
  await button('网页支付').click();
  // On a busy machine the click may return after the two seconds for which the text is shown.
  await Promise.all([expectText(text), button('立即支付').click()]);
  // The address must arrive unchanged and just once, or not at all for the cases with null.
  expect(opened).toEqual(host === null ? [] : [[url, true]]);
  expect(await order.sent('order/checkout')).toMatchObject([{ method: '2' }]);
});

test.for(['none', 'interrupted', 'server-error'] as const)(
  'a payment from the balance is sent once and ends as paid, with failure %s',
  async (how) => {
    // 1500 cents cover the ¥15 in full, so no QR code and no redirect are involved.
    const order = await startOrder(1500);
    if (how !== 'none') await order.fail('order/checkout', how);
    await order.show();
    await expectText('待支付');
    // From here on the reads of the order get no answer. The page knows that the checkout has
    // ended, or failed, but not what became of the order.
    await order.fail('order/detail', 'silent');
    await doubleTap(button('立即支付'));
    // Locked until the panel has said what became of the payment.
    await order.arrival('order/detail', 2);
    await expect.element(button('立即支付')).toHaveAttribute('aria-busy');
    await order.recover();
    await expectText('支付成功');
    await order.expectLines();
    // Holds for the failures too. After an interrupted call or a server error the payment may have
    // been carried out, so the app has to read the order instead of sending the payment again.
    expect(await order.sent('order/checkout')).toHaveLength(1);
  },
);

// A checkout needs either a method or a balance that covers the order. With neither, the tap must
// end before anything is sent.
test.for([
  { balance: 0, text: '支付失败：暂无可用支付方式', checkouts: 0 },
  { balance: 1500, text: '支付成功', checkouts: 1 },
])('without a payment method, a balance of $balance ends in $text', async ({ balance, text, checkouts }) => {
  const order = await startOrder(balance);
  await order.respond('order/getPaymentMethod', 200, { status: 'success', data: [] });
  await order.show();
  // The message disappears after a short time, so the wait for it begins together with the click
  // and not after it.
  await Promise.all([expectText(text), button('立即支付').click()]);
  expect(await order.sent('order/checkout')).toHaveLength(checkouts);
});

test('without loaded payment methods, a tap to pay only loads them, and the next one pays', async () => {
  const order = await startOrder();
  await order.respond('order/getPaymentMethod', 400, {});
  await order.show();
  await expectText('支付方式加载失败');
  // The tap starts another load, which fails as well and is reported in a message of its own; the
  // pattern with the colon tells it from the text that was already on the page.
  await Promise.all([expectText(/^支付方式加载失败：/), button('立即支付').click()]);
  await order.recover();
  // Neither of the two taps may pay: the user has not yet seen the methods or their fees. Only the
  // tap after the fee is visible sends the checkout.
  await doubleTap(button('立即支付'));
  await expectText('手续费: 2.50%');
  expect(await order.sent('order/checkout')).toEqual([]);
  await button('立即支付').click();
  await expect.element(page.getByRole('img', { name: '支付二维码' })).toBeVisible();
  expect(await order.sent('order/checkout')).toMatchObject([{ method: '1' }]);
});

test('the order list shows the new status after the user leaves during a cancellation', async () => {
  const order = await startOrder();
  // Keeps the cancellation in flight, so that the user is back on the list before the panel has
  // answered.
  await order.fail('order/cancel', 'silent');
  const { navigator } = await showXbPage(<OrderListPage />, { store: order.store });
  await button(/待支付$/).click();
  await button('取消订单').click();
  await button('确定取消').click();
  await order.arrival('order/cancel');
  navigator.back();
  // The answer arrives only now. The list has to wait for it before it loads again; a load at the
  // moment of the return would still find the order unpaid.
  await order.recover();
  await expect.element(button(/标准套餐 .* 已取消$/)).toBeVisible();
});

test('a fee is part of the total only while its payment method is chosen, and no toast covers the next QR code', async () => {
  const order = await startOrder();
  await order.show();
  // Looks up the row by its exact label and checks the amount in the same row, so label and amount
  // are tested as a pair.
  const expectTotal = (label: string, amount: string) =>
    expect.element(page.getByText(label, { exact: true }).element().parentElement).toHaveTextContent(amount);
  await expectText('订单金额');
  await expectTotal('订单金额', '¥15.00');
  await button('立即支付').click();
  await button('关闭').click();
  await expectText('订单仍待支付');
  // The first method costs 2.5%: ¥15.00 plus ¥0.375, rounded to ¥0.38. The other method has no
  // fee, so choosing it brings back ¥15.00 and the plain label.
  await expectTotal('含手续费总额', '¥15.38');
  await button('网页支付').click();
  await expectTotal('订单金额', '¥15.00');
  await button(/^扫码支付/).click();
  await button('立即支付').click();
  await expect.element(page.getByRole('img', { name: '支付二维码' })).toBeVisible();
  // Checked while the new code is visible: a message left over from closing the last one could
  // cover it.
  expect(page.getByText('订单仍待支付').query()).toBeNull();

  // The fee that was paid stays part of the total, whatever is chosen.
  await button('关闭').click();
  await button('网页支付').click();
  await order.pay();
  poll();
  await expectText('已完成');
  await expectTotal('含手续费总额', '¥15.38');
});

test('controls that stay locked say what the app waits for', async () => {
  const order = await startOrder();
  await order.fail('order/checkout', 'silent');
  await order.show();
  // A trial click waits until the button can be used but does not press it. This has to happen
  // before timeouts are faked, so that loading is finished in real time.
  await button('立即支付').click({ trial: true });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await button('立即支付').click();
  await order.arrival('order/checkout');
  // Passes the delay after which a locked control explains itself, without the test having to wait
  // for it.
  vi.advanceTimersByTime(4000);
  await expectText('正在提交支付');
  await order.recover();
  await expect.element(page.getByRole('img', { name: '支付二维码' })).toBeVisible();
  await expect.element(page.getByText('正在提交支付')).not.toBeInTheDocument();
});

test('returning from an unpaid order keeps the list where it was scrolled, while it is loaded again', async () => {
  const order = await startOrder();
  await order.onPanel(({ data }) => {
    const [first] = data.orders;
    // Thirty finished copies make the list long enough to scroll. They are added after the open
    // order, which stays first and within reach.
    for (let index = 0; index < 30; index++)
      data.orders.push({ ...first!, tradeNo: `old ${index}`, status: 3 });
  });
  const { navigator } = await showXbPage(<OrderListPage />, { store: order.store });
  await expect.element(button(/待支付$/)).toBeVisible();
  // The scrolling element is found by its tabindex. It is kept as an element and not as a locator,
  // because the test has to notice if it is replaced.
  const list = button(/待支付$/)
    .element()
    .closest('[tabindex="0"]')!;
  list.scrollTop = 20;
  await button(/待支付$/).click();
  await expectText('产品信息');
  // Read again after the click, since clicking may itself scroll the tile into view. The value of
  // 20 set above is therefore not relied on.
  const position = list.scrollTop;
  expect(position).toBeGreaterThan(0);
  // The reload stays unanswered, so the comparison below happens while the list is still being
  // loaded.
  await order.fail('order/fetch', 'silent');
  const loads = (await order.sent('order/fetch')).length;
  navigator.back();
  // By the list and by the banner of the pages that sell.
  await order.arrival('order/fetch', loads + 2);
  // If the list had been replaced by a placeholder, isConnected would be false and so would the
  // whole expression, which differs from the position.
  expect(list.isConnected && list.scrollTop).toBe(position);
});

// Three ways in which the app can learn of a payment made after the page was left: its own timer,
// the return to the foreground, and the next start of the module.
test.for(['pause', 'resume', 'restart'])(
  'an order that is paid after its page was left brings the lines after a %s',
  async (what) => {
    const order = await startOrder();
    const { navigator, screen } = await order.show();
    await expectText('待支付');
    // Faked before the page is left, so that the timer which goes on following the order is
    // already under the control of the test.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    navigator.back();
    await order.arrival('order/detail', 2);
    // Returns after the order's status, which was sent before.
    await order.store.get(xboardServiceProvider).getPlans();
    await order.pay();
    let { store } = order;
    if (what === 'pause') vi.advanceTimersByTime(5000);
    if (what === 'resume') {
      setVisibility('hidden');
      setVisibility('visible');
    }
    vi.useRealTimers();
    if (what === 'restart') {
      stopModule(store);
      await screen.unmount();
      store = await startModule();
    }
    // Asks for the plan in the user's profile, which shows that the account data was loaded again
    // after the payment.
    await expect.poll(() => store.get(userProfileProvider).value?.planName).toBe('标准套餐');

    // A final order is not followed any more.
    const reads = (await order.sent('order/detail')).length;
    // One more start, this time with a final order. The plans are requested afterwards as a
    // marker: had the order been read at the start, that read would have been counted by then.
    stopModule(store);
    const restarted = await startModule();
    await restarted.get(xboardServiceProvider).getPlans();
    expect(await order.sent('order/detail')).toHaveLength(reads);
  },
);

// The two reads are the one on opening and the one by the poll that finds the order gone. Neither
// leaving the page nor starting again may add a third.
test('an order that the panel has deleted is not followed any more, also after a restart', async () => {
  const order = await startOrder();
  const { navigator, screen } = await order.show();
  await expectText('待支付');
  await order.onPanel(({ data }) => void (data.orders = []));
  poll();
  await expectText('订单不存在');
  navigator.back();
  await expect.poll(() => order.sent('order/detail')).toHaveLength(2);
  stopModule(order.store);
  await screen.unmount();
  const restarted = await startModule();
  await restarted.get(xboardServiceProvider).getPlans();
  expect(await order.sent('order/detail')).toHaveLength(2);
});

test('a day after its page was left, an order is only read on each return and at the next start', async () => {
  const order = await startOrder();
  const { navigator, screen } = await order.show();
  await expectText('待支付');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  navigator.back();
  // Waits for the number of reads and then for the answer to a later request, so that the last
  // read has been processed before the test goes on.
  const expectReads = async (count: number) => {
    await expect.poll(() => order.sent('order/detail')).toHaveLength(count);
    // Returns after the order's status, which was sent before.
    await order.store.get(xboardServiceProvider).getPlans();
  };
  const comeBack = () => (setVisibility('hidden'), setVisibility('visible'));
  await expectReads(2);
  // Moves the clock 25 hours ahead, one hour past the day after which the app stops reading the
  // order on a timer. Only Date.now changes; the faked timeouts do not fire because of it.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 25 * 3600_000);
  await order.respond('order/detail', 400, {});
  comeBack();
  await expectReads(3);
  // A failed read is repeated, as after a return without network.
  await order.recover();
  // Each attempt of the poll moves the time on by five seconds, until the read that failed is
  // repeated. How many steps this takes does not matter.
  await expect.poll(() => (vi.advanceTimersByTime(5000), order.sent('order/detail'))).toHaveLength(4);
  await expectReads(4);
  // Once the repeated read has succeeded, ten seconds pass without another one.
  vi.advanceTimersByTime(10_000);
  await expectReads(4);
  comeBack();
  await expectReads(5);
  vi.useRealTimers();
  stopModule(order.store);
  await screen.unmount();
  // Paid while the app is stopped, so only the start can discover it. That start makes the sixth
  // and last read.
  await order.pay();
  const restarted = await startModule();
  await expect.poll(() => restarted.get(userProfileProvider).value?.planName).toBe('标准套餐');
  expect(await order.sent('order/detail')).toHaveLength(6);
});

test.for([
  { content: <PlanListPage />, open: '立即支付', isOffered: '有待支付订单' },
  { content: <OrderListPage />, open: /待支付$/, isOffered: '待支付' },
])(
  'an order that the panel called paid is not offered again by a list that lags behind, case %#',
  async (it) => {
    const order = await startOrder();
    // The checkout reports the payment as done, but this answer is made up and the stored order
    // stays unpaid. The lists of the panel therefore go on calling it unpaid, which is the lag to
    // be tested.
    await order.respond('order/checkout', 200, { type: -1, data: true });
    const { navigator } = await showXbPage(it.content, { store: order.store });
    await button(it.open).click();
    await expectText('产品信息');
    await button('立即支付').click();
    await expectText('订单状态将自动更新，无需重复支付。');
    navigator.back();
    // Waits until the payment page is gone, so that the last check sees the list alone and not
    // text of the page above it.
    await expect.element(page.getByText('产品信息')).not.toBeInTheDocument();
    expect(page.getByText(it.isOffered).query()).toBeNull();
  },
);

test('after leaving during a payment the lines still arrive', async () => {
  const order = await startOrder(1500);
  await order.fail('order/checkout', 'silent');
  const { navigator } = await order.show();
  await button('立即支付').click();
  await order.arrival('order/checkout');
  // The page goes away while its payment is unanswered. What happens after the answer must not
  // depend on the page still being there.
  navigator.back();
  await order.recover();
  await order.expectLines();
});

test('a page that is opened again waits for the payment in flight', async () => {
  const order = await startOrder();
  await order.fail('order/checkout', 'silent');
  const { navigator } = await order.show();
  await button('立即支付').click();
  await order.arrival('order/checkout');
  navigator.back();
  const service = order.store.get(xboardServiceProvider);
  // Watches the service from here on: the page opened again must not load the order while the
  // earlier checkout is unanswered, or it could offer an order that is just being paid.
  const getOrder = vi.spyOn(service, 'getOrder');
  void pushXbPage(navigator, order.content);
  await expect.element(page.getByRole('progressbar', { name: '加载中' })).toBeVisible();
  // Time in which the order would have been loaded.
  await service.getPlans();
  expect(getOrder).not.toHaveBeenCalled();
  // Changed before the checkout may answer, so that the order is already paid when the page is at
  // last allowed to load it.
  await order.setStatus(1);
  await order.recover();
  await expectText('订单状态将自动更新，无需重复支付。');
  expect(page.getByRole('img', { name: '支付二维码' }).query()).toBeNull();
});

test('a restart during a payment sends nothing again, and the order list shows what the panel stored', async () => {
  const order = await startOrder(1500);
  await order.fail('order/checkout', 'silent');
  const { screen } = await order.show();
  await button('立即支付').click();
  await order.arrival('order/checkout');
  // Ends the module while the checkout is in flight, so the new one has to rely on what the panel
  // stored.
  stopModule(order.store);
  await screen.unmount();

  await showXbPage(<OrderListPage />, { store: await startModule() });
  // The amount is ¥0.00 because the balance of ¥15 covered the whole order.
  await button(/标准套餐 月付 · .* ¥0\.00 已完成/).click();
  await expectText('订单已支付完成');
  expect(await order.sent('order/save')).toHaveLength(1);
  expect(await order.sent('order/checkout')).toHaveLength(1);
});

test('the status after a payment comes from a read that began after it', async () => {
  const order = await startOrder(1500);
  await order.show();
  await expectText('待支付');
  await order.fail('order/detail', 'silent');
  // Starts a read before the payment and leaves it hanging. Its answer would describe the unpaid
  // order, so the page has to take the status from a read that began after the checkout.
  poll();
  await order.arrival('order/detail', 2);
  await button('立即支付').click();
  // The list of orders is reloaded once the checkout has returned.
  await order.arrival('order/fetch');
  await order.recover();
  await expectText('支付成功');
});

test('polls only in the foreground while the order is open, never goes back, and syncs once', async () => {
  const afterPayment = vi.spyOn(SubscriptionTriggers, 'afterPayment');
  const order = await startOrder();
  await order.show();
  await expectText('待支付');
  // Hidden, the page must not poll. The two reads counted below are the one on opening and the one
  // on becoming visible, with none for the poll between them.
  setVisibility('hidden');
  poll();
  await order.setStatus(1);
  setVisibility('visible');
  await expectText('开通中');
  expect(await order.sent('order/detail')).toHaveLength(2);

  // The panel falls back to unpaid. The page has to keep the status that is further along and go
  // on showing 开通中.
  await order.setStatus(0);
  await doubleTap(button('检测支付状态'));
  await expect.element(page.getByRole('status').getByText('开通中', { exact: true })).toBeVisible();
  await order.setStatus(3);
  poll();
  await expectText('已完成');
  // The order is final now, so neither the interval nor a return to the foreground may read it
  // again. The sync after the payment must have run once, although two paid statuses were seen.
  const getOrder = vi.spyOn(order.store.get(xboardServiceProvider), 'getOrder');
  poll();
  setVisibility('visible');
  expect(getOrder).not.toHaveBeenCalled();
  expect(afterPayment).toHaveBeenCalledOnce();
});

// An interrupted call leaves open whether the order was cancelled, and ends like a clear success.
// A rejection is a definite no: the order stays open and the reason is shown.
test.for([
  { how: null, text: '如需购买，请重新创建订单。', status: '已取消' },
  { how: 'interrupted', text: '如需购买，请重新创建订单。', status: '已取消' },
  { how: 'rejection', text: '取消失败：操作被拒绝', status: '待支付' },
] as const)('a cancellation with failure $how ends as $status', async ({ how, text, status }) => {
  const order = await startOrder();
  if (how) await order.fail('order/cancel', how);
  await order.show();
  await button('取消订单').click();
  await doubleTap(button('确定取消'));
  await expectText(text);
  await expectText(status);
  expect(await order.sent('order/cancel')).toHaveLength(1);
});

test('a failed load, list of methods and check can each be retried', async () => {
  const order = await startOrder();
  // The answer belongs to another order and calls it completed. It must be refused as a whole, and
  // its status must not be shown.
  await order.respond('order/detail', 200, { status: 'success', data: { trade_no: 'other', status: 3 } });
  await order.show();
  await expectText('订单信息不匹配，请重新检测。');
  await order.recover();
  // Set before the retry, so that the order loads but its methods do not. The page has to stay
  // usable with the methods missing.
  await order.respond('order/getPaymentMethod', 400, {});
  await button('重试').click();
  await expectText('支付方式加载失败');

  // A failed check does not remove the order from the page; it offers a check of its own, apart
  // from the reload of the methods.
  await order.respond('order/detail', 400, {});
  await button('检测支付状态').click();
  await expectText('检测失败');
  await order.recover();
  await button('重新加载').click();
  await expectText('手续费: 2.50%');
  await button('重新检测').click();
  await expectText('订单仍待支付');
});

test('an order that could not be loaded during an outage appears by itself', async () => {
  const order = await startOrder();
  // All paths answer with 502, as if the whole server were down. The longer wait below leaves time
  // for the automatic attempts that come before the error is shown.
  await order.onPanel((panel) => panel.respond('*', 502, ''));
  await order.show();
  await expect.element(button('重试'), { timeout: 10_000 }).toBeVisible();
  await order.recover();
  // No button was pressed, so the order can only have come from an attempt the page made by
  // itself.
  await expectText('待支付');
});

test('signing out takes the order off the screen and ends the polling', async () => {
  const order = await startOrder();
  await order.show();
  await expectText('待支付');
  await order.store.get(authStateNotifierProvider).signOut();
  await expectText('登录已过期，请重新登录');
  // The spy is set after signing out, so it counts only reads that come later; the elapsed
  // interval must not cause one.
  const getOrder = vi.spyOn(order.store.get(xboardServiceProvider), 'getOrder');
  poll();
  expect(getOrder).not.toHaveBeenCalled();
});
