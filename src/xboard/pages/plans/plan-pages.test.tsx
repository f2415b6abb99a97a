/*
 * Runs the plan pages in a browser against a test panel, and checks what the user sees together
 * with the requests that the panel has received. A test signs in to a shop, shows a page, and then
 * makes chosen paths fail, stay silent or answer with an error until release() or recover(). That
 * puts answers in a fixed order, so races between a tap, a coupon check, a reload and an order can
 * be repeated. Many tests end by looking at what was sent to order/save, since a duplicate or
 * wrong order may not show on the page.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { showXbPage } from '../../../../testing/panel/show-xb-page.tsx';
import { signIn } from '../../../../testing/panel/start-module.ts';
import { button, doubleTap, expectText, startShop } from '../../../../testing/panel/start-shop.ts';
import { touch } from '../../../../testing/touch.ts';
import { pendingOrderProvider, userProfileProvider } from '../../panel/account-data.ts';
import type { PlanItem } from '../../panel/models.ts';
import { xboardServiceProvider } from '../../panel/xboard-service.ts';
import { authStateNotifierProvider } from '../../session/session.ts';
import { pushXbPage } from '../../widgets/XbBrandScaffold.tsx';
import { orderWritesProvider } from '../orders/order-writes.ts';
import { OrderListPage } from '../orders/OrderListPage.tsx';
import { PlanDetailPage } from './PlanDetailPage.tsx';
import { PlanListPage } from './PlanListPage.tsx';
import { PlanRenewLoader } from './PlanRenewLoader.tsx';
import { ResetTrafficPage } from './ResetTrafficPage.tsx';

// Some tests fake the timers halfway through. If one fails before it restores them, the next would
// hang on its timeouts.
afterEach(() => void vi.useRealTimers());

const withPlan = 'anna@example.com';
const withoutPlan = 'boris@example.com';
/**
 * Shown directly, without the list. It has no yearly price, so the page falls back to its single
 * period, and its id differs from plan 1, which the accounts here use or order.
 */
const otherPlan: PlanItem = {
  id: 2n,
  name: '不限时套餐',
  description: null,
  transferEnableGb: 500,
  prices: [{ period: 'onetime', amountYuan: 99 }],
};

/**
 * Goes through the list, so the tests also cover opening a card. The pattern checks the card's
 * text: name, traffic, a line of the description and the first price.
 */
async function openStandardPlan() {
  const shop = await startShop(withoutPlan);
  const { navigator } = await showXbPage(<PlanListPage />, shop);
  await button(/标准套餐 100 GB 适合日常使用.*¥15\.00/).click();
  return { ...shop, navigator };
}

async function checkCoupon(code: string) {
  await page.getByRole('textbox').fill(code);
  await button('验证').click();
}

// Covers a blank code, a rejected one and an accepted one in turn, each replacing the result
// before it.
test('a double tap creates one order with the coupon of the summary, and back leads to the list', async () => {
  const shop = await openStandardPlan();
  await checkCoupon(' ');
  await expectText('请输入优惠码');
  await checkCoupon('OLD');
  await expectText('优惠码无效');
  await checkCoupon(' HALF ');
  await expectText('-¥75.00');
  // Typed but not checked, so the order must still carry HALF, the coupon that the summary shows.
  await page.getByRole('textbox').fill('OTHER');
  await doubleTap(button('提交订单'));
  await expectText('订单金额');
  // One entry despite two taps. The period is the yearly one, which the page selects by itself,
  // and the code has lost its spaces.
  expect(await shop.sent('order/save')).toEqual([{ plan_id: 1, period: 'year_price', coupon_code: 'HALF' }]);

  // Going back must not show the page that placed the order, from which it could be submitted
  // again. The banner now names the unpaid order.
  shop.navigator.back();
  await expect.element(page.getByText('订单摘要')).not.toBeInTheDocument();
  await expectText('标准套餐 · 年付');
});

// Three rounds with the answer to the check held back: it is rejected, it comes too late, and it
// is accepted.
test('an order waits for the coupon check, and needs another tap if that fails or takes too long', async () => {
  const shop = await openStandardPlan();
  await shop.fail('coupon/check', 'silent');
  // The count is the total of checks that have reached the panel, so it rises with each round. The
  // trial click waits until the submit button can be pressed, without pressing it.
  const startCheck = async (code: string, count: number) => {
    await checkCoupon(code);
    await shop.arrival('coupon/check', count);
    await button('提交订单').click({ trial: true });
  };
  const release = () => shop.onPanel((panel) => panel.release());
  await startCheck('OLD', 1);
  await button('提交订单').click();
  // Watching for the message starts together with the release, as the toast is brief and could be
  // gone if the release were awaited first.
  await Promise.all([expectText('提交订单失败：优惠码无效'), release()]);

  await startCheck('HALF', 2);
  // Faked after the check has started but before the submit, so that the timeout which settled()
  // sets is a fake one. Advancing by 10,000 ms reaches its limit exactly.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await button('提交订单').click();
  vi.advanceTimersByTime(10_000);
  await expectText('提交订单失败：优惠码验证超时，请重试');
  // The button's timer, too, which may start only after the message.
  await expect
    .poll(() => {
      vi.runOnlyPendingTimers();
      return button('提交订单').element().hasAttribute('disabled');
    })
    .toBe(false);
  vi.useRealTimers();
  // The answer to the second check arrives only now. It must not revive the order that was given
  // up.
  await release();
  expect(await shop.sent('order/save')).toEqual([]);

  // The timeout has cleared the check in flight, so the same code can be checked again. This time
  // the order waits and then carries the coupon.
  await startCheck('HALF', 3);
  await button('提交订单').click();
  await release();
  await expectText('订单金额');
  expect(await shop.sent('order/save')).toMatchObject([{ coupon_code: 'HALF' }]);
});

// The check starts for the yearly period and is answered after the switch to the monthly one. The
// order must then go out without a coupon, since the code was never checked for a month.
test('the result of a coupon check is dropped after a change of the period', async () => {
  const shop = await openStandardPlan();
  await shop.fail('coupon/check', 'silent');
  await checkCoupon('HALF');
  await shop.arrival('coupon/check');
  await button(/月付 ¥15\.00/).click();
  await shop.onPanel((panel) => panel.release());
  await button('提交订单').click();
  await expect
    .poll(() => shop.sent('order/save'))
    .toMatchObject([{ period: 'month_price', coupon_code: null }]);
});

// The panel has stored the order although the app sees a network error. With order/fetch silent as
// well, the app cannot yet know that the order exists.
test('an order whose response was lost appears in the banner, and is hidden only once it is cancelled', async () => {
  const shop = await openStandardPlan();
  await shop.fail('order/save', 'interrupted');
  await shop.fail('order/fetch', 'silent');
  await button('提交订单').click();
  await expectText('提交订单失败：网络异常，请检查网络后重试');
  // No second order until the banner shows whether there is a first.
  expect(await shop.store.get(orderWritesProvider).create({ planId: 1n, period: 'monthly' })).toBeNull();
  await shop.recover();
  await expectText('有待支付订单');
  // Still one: the attempt through create() was refused before it reached the panel.
  expect(await shop.sent('order/save')).toHaveLength(1);

  // The button in the banner and the one that confirms share a name, so the second is looked up
  // inside the dialog. Waiting for the dialog to close keeps the next step from hitting it.
  const cancel = async () => {
    await page.getByRole('button', { name: '取消订单' }).last().click();
    await page.getByRole('dialog', { name: '取消订单' }).getByRole('button', { name: '取消订单' }).click();
    await expect.element(page.getByText('再想想')).not.toBeInTheDocument();
  };
  // After a rejected cancellation the order still exists, so the banner has to stay. The second
  // cancel() relies on that, as it presses the banner's button again.
  await shop.fail('order/cancel', 'rejection');
  await cancel();
  await expectText('取消失败：操作被拒绝');
  await shop.recover();
  await cancel();
  await expectText('订单已取消');
  await expect.element(page.getByText('有待支付订单')).not.toBeInTheDocument();
});

// The pauses put the second touch at different moments of the change from the plan page to the
// order page, where a button to pay may lie under the same finger.
test.for([150, 300, 600, 800])(
  'of two touches %s ms apart, only the first submits or pays',
  async (pause) => {
    await page.viewport(390, 844);
    const shop = await startShop(withoutPlan);
    // Enough to pay at once, without a payment page.
    await shop.onPanel(({ data }) => void (data.accounts[1]!.balance = 100_000));
    await showXbPage(<PlanListPage />, shop);
    await button(/标准套餐/).click();
    // Waits until the button can be pressed and has stopped moving, so the position measured next
    // is the final one.
    await button('提交订单').click({ trial: true });
    const submit = button('提交订单').element();
    const { x, y, width, height } = submit.getBoundingClientRect();
    // Not awaited, so the pause is counted from the start of the first touch.
    void touch(submit);
    await new Promise((resolve) => setTimeout(resolve, pause));
    // Touches whatever is at that point by now, as a finger would, and not the element that was
    // there before.
    await touch(document.elementFromPoint(x + width / 2, y + height / 2)!);
    await expectText('订单金额');
    expect(await shop.sent('order/save')).toHaveLength(1);
    // The balance would have covered the order, so a touch that got through to a pay button would
    // show up here.
    expect(await shop.sent('order/checkout')).toEqual([]);
  },
);

// The list must wait for the pending order, so that both appear together and the cards do not
// jump.
test('the banner of an unpaid order comes with the plans, and stays while it is loaded again', async () => {
  const shop = await startShop(withoutPlan);
  await shop.store.get(orderWritesProvider).create({ planId: 1n, period: 'monthly' });
  await shop.fail('order/fetch', 'silent');
  // Keeps the limit on that wait from running out while the test looks at the page.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await showXbPage(<PlanListPage />, shop);
  await shop.arrival('plan/fetch');
  // Once this later request for the plans is answered, the missing list is not simply due to plans
  // that are still on their way.
  await shop.store.get(xboardServiceProvider).getPlans();
  expect(page.getByText('选择套餐').query()).toBeNull();
  await shop.onPanel((panel) => panel.release());
  await expectText('选择套餐');
  // Queried without waiting: the banner has to be there as soon as the list is.
  expect(page.getByText('有待支付订单').query()).not.toBeNull();
  vi.useRealTimers();

  // Opening a card loads the pending order again. Counting the earlier requests lets the test wait
  // for this new one, during which the known banner has to remain.
  const loads = (await shop.sent('order/fetch')).length;
  await button(/不限时套餐/).click();
  await shop.arrival('order/fetch', loads + 1);
  await expectText('有待支付订单');
  await expectText('订单摘要');
});

// The opposite case: with real timers the wait runs out, and the plans appear without the banner.
test('an unpaid order that loads slowly delays the plans by two seconds, and its late banner moves none', async () => {
  await page.viewport(390, 844);
  const shop = await startShop(withoutPlan);
  await shop.store.get(orderWritesProvider).create({ planId: 1n, period: 'monthly' });
  await shop.fail('order/fetch', 'silent');
  await showXbPage(<PlanListPage />, shop);
  const plan = button(/标准套餐/);
  await plan.click({ trial: true });
  const { y } = plan.element().getBoundingClientRect();
  await shop.onPanel((panel) => panel.release());
  await expectText('有待支付订单');
  // The card must be at the same height after the banner has come, or a tap meant for one plan
  // could hit another.
  expect(plan.element().getBoundingClientRect().y).toBe(y);
});

// The order is created behind the page's back while a code is being typed.
test('a late banner covers neither a coupon that is typed nor the button that checks it', async () => {
  await page.viewport(320, 568);
  const shop = await startShop(withoutPlan);
  await showXbPage(<PlanDetailPage plan={otherPlan} />, shop);
  await page.getByRole('textbox').fill('HALF');
  await shop.store.get(orderWritesProvider).create({ planId: 1n, period: 'monthly' });
  await shop.store.set(pendingOrderProvider);
  // The reload above has finished, so the banner is being held back and not merely loading. It may
  // appear after the check, when half of 99 is shown as the discount.
  expect(page.getByText('有待支付订单').query()).toBeNull();
  await button('验证').click();
  await expectText('-¥49.50');
  await expectText('有待支付订单');
});

// A submission in flight has to block every plan page and not just the one that started it, or the
// new page could place a second order.
test('a page that is opened again cannot order while the first order is in flight', async () => {
  const shop = await openStandardPlan();
  await shop.fail('order/save', 'silent');
  await button('提交订单').click();
  await shop.arrival('order/save');
  // The page on top, which placed the order. Replacing it removes that page while its request is
  // still open.
  const replace = shop.navigator.routes.get().at(-1);
  void pushXbPage(shop.navigator, <PlanDetailPage plan={otherPlan} />, { replace });
  await expectText('一次性');
  await expect.element(button('提交订单')).toBeDisabled();
  await shop.recover();
  await expectText('标准套餐 · 年付');
  await expect.element(button('提交订单')).toBeEnabled();
  // The page that would have led on to the order is gone, so its success must not open the order
  // over the new page. The banner reports it instead.
  expect(page.getByText('订单详情').query()).toBeNull();
});

// "Known" and "reloading" start with a subscription that calls for the question at once.
// "Outdated" holds one without a plan, which must not be trusted to skip the question. With
// "unavailable" there is none at all, and the user is asked to be on the safe side.
test.for(['known', 'reloading', 'outdated', 'unavailable'])(
  'asks once before it replaces a plan, with the subscription %s',
  async (state) => {
    const shop = await startShop(state === 'outdated' ? withoutPlan : withPlan);
    // Changes the panel after the sign-in, so in the "outdated" case the app still believes that
    // the account has no plan.
    await shop.onPanel(({ data }) => void (data.accounts[1]!.planId = 1));
    if (state === 'unavailable') {
      await shop.store.get(authStateNotifierProvider).signOut();
      await shop.respond('getSubscribe', 400, {});
      await signIn(shop.store, withoutPlan);
    } else if (state !== 'known') {
      await shop.fail('getSubscribe', 'silent');
      void shop.store.set(userProfileProvider);
    }
    await showXbPage(<PlanDetailPage plan={otherPlan} />, shop);
    await doubleTap(button('提交订单'));
    // Only here does the question depend on the new answer, so the reload has to get through
    // first.
    if (state === 'outdated') await shop.recover();
    await page.getByRole('button', { name: '再想想' }).click();
    await expect.element(page.getByText('确认更换套餐？')).not.toBeInTheDocument();
    // Declining sends nothing, and the page must remain usable for the second attempt below.
    expect(await shop.sent('order/save')).toEqual([]);

    await shop.recover();
    await button('提交订单').click();
    await button('确认更换').click();
    await expectText('订单金额');
  },
);

// Neither page replaces the plan, so the double tap goes straight to an order. A question would
// stop the test before the order page appears.
test.for([
  { content: <PlanRenewLoader planId={1n} />, label: '确认续费', period: 'year_price' },
  { content: <ResetTrafficPage planId={1n} planName={null} />, label: '提交订单', period: 'reset_price' },
])('orders $period for the plan in use without a question', async ({ content, label, period }) => {
  const shop = await startShop(withPlan);
  await showXbPage(content, shop);
  await doubleTap(button(label));
  await expectText('订单金额');
  expect(await shop.sent('order/save')).toEqual([{ plan_id: 1, period, coupon_code: null }]);
});

// The renewal page expects the text of the list, because it shows the list when the plan is not
// found.
test.for([
  { content: <PlanListPage />, path: 'plan/fetch', empty: '暂无可购买套餐' },
  { content: <PlanRenewLoader planId={1n} />, path: 'plan/fetch', empty: '暂无可购买套餐' },
  { content: <ResetTrafficPage planId={1n} planName={null} />, path: 'plan/fetch', empty: /不支持单独购买/ },
  { content: <OrderListPage />, path: 'order/fetch', empty: '暂无订单记录' },
])('page %# shows a failed load, and its empty state after a retry', async ({ content, path, empty }) => {
  const shop = await startShop(withPlan);
  // Emptied before the first load, so the retry after recover() succeeds with nothing in it. That
  // separates the failed state from the empty one.
  await shop.onPanel(({ data }) => void (data.plans = []));
  await shop.respond(path, 400, { message: '维护中' });
  await showXbPage(content, shop);
  await expectText(/维护中/);
  await shop.recover();
  await button('重试').click();
  await expectText(empty);
});

// A traffic reset is a price but not a billing period, so the page has nothing to select and
// submit stays undefined.
test('a plan without a billing period is shown but cannot be ordered', async () => {
  const shop = await startShop(withoutPlan);
  const plan: PlanItem = { ...otherPlan, prices: [{ period: 'resetTraffic', amountYuan: 5 }] };
  await showXbPage(<PlanDetailPage plan={plan} />, shop);
  await expectText('该套餐暂无可购买的周期');
  await expect.element(button('提交订单')).toBeDisabled();
});
