/*
 * Drives both commission dialogs from the invitation page against a test panel, and checks that
 * the money moves once whatever becomes of the response. Two descriptions, one for each kind of
 * write, feed the shared cases. `openDialog` prepares the account and fills in the field, and
 * `expectPageToShow` reads the result from the page once the dialog is gone. The last two tests
 * cover what is particular to one dialog.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { showXbPage } from '../../../../testing/panel/show-xb-page.tsx';
import { button, doubleTap, expectText, startShop } from '../../../../testing/panel/start-shop.ts';
import { skipBackoff } from '../../../../testing/panel/skip-backoff.ts';
import { shortenTimeout } from '../../../../testing/shorten-timeout.ts';
import { InviteCommissionPage } from './InviteCommissionPage.tsx';

const dialog = page.getByRole('dialog');

/**
 * The field takes yuan, the request hundredths of a yuan: 19.99 is sent as 1999, which leaves 200
 * − 19.99 = 180.01.
 */
const transfer = {
  path: 'transfer',
  opener: '划转到余额',
  input: '19.99',
  confirm: '确认划转',
  body: { transfer_amount: 1999 },
  done: '划转成功，已转入账户余额',
  failed: '划转失败，请重试',
  commissionAfter: '¥180.01',
};
/**
 * The spaces check that the account is trimmed before it is sent. The body has no amount, since a
 * withdrawal takes the whole commission and leaves 0.00.
 */
const withdrawal = {
  path: 'ticket/withdraw',
  opener: '佣金提现',
  input: ' anna ',
  confirm: '提交申请',
  body: { withdraw_method: '支付宝', withdraw_account: 'anna' },
  done: '提现申请已提交，请等待后台审核',
  failed: '提现失败，请重试',
  commissionAfter: '¥0.00',
};
const writes = [transfer, withdrawal];

/** Anna has exactly 200 yuan of commission. */
async function openDialog(
  { opener, input }: { opener: string; input: string },
  methods = ['USDT', '支付宝'],
) {
  const shop = await startShop('anna@example.com');
  // Set before the page is shown, so that its first load already sees it. The 20,000 hundredths
  // are 200 yuan, exactly the threshold at which the withdrawal button is enabled.
  await shop.onPanel(({ data }, it) => {
    data.accounts[0]!.commission = 20_000;
    data.withdrawMethods = it;
  }, methods);
  const { navigator } = await showXbPage(<InviteCommissionPage />, shop);
  // Also checks the opener: two stacked dialogs would offer two text boxes, and the next line
  // needs exactly one.
  await doubleTap(button(opener));
  await page.getByRole('textbox').fill(input);
  return { ...shop, navigator };
}

async function expectPageToShow(commission: string) {
  // The dialog shows balances too, so it has to be gone before the first definition is taken for
  // the page's commission.
  await expect.element(dialog).not.toBeInTheDocument();
  await expect.element(page.getByRole('definition').first()).toHaveTextContent(commission);
}

// Two writes with four outcomes make eight cases. The failures concern the response only: the
// write has taken effect, so each case expects the same success as the one without a failure.
test.each(
  writes.flatMap((write) =>
    ([null, 'server-error', 'interrupted', 'silent'] as const).map((failure) => ({ ...write, failure })),
  ),
)(
  '$path with response failure $failure: a double tap moves the money once, and the page shows it',
  async (write) => {
    const shop = await openDialog(write);
    // No answer comes in this case, so the test would otherwise have to sit through the full
    // timeout.
    if (write.failure === 'silent') shortenTimeout(write.path);
    if (write.failure) await shop.fail(write.path, write.failure);
    await doubleTap(button(write.confirm));
    await expectText(write.done);
    await expectPageToShow(write.commissionAfter);
    // Comparing the whole list proves that neither the second tap nor the lost response led to a
    // second request.
    expect(await shop.sent(write.path)).toEqual([write.body]);
  },
);

// Here the write does not take effect, so the dialog stays open for another try. The final balance
// shows that only the last of the three attempts counted.
test.each(writes)(
  '$path: a rejection or a lost request is no success, and can be tried again',
  async (write) => {
    const shop = await openDialog(write);
    await shop.fail(write.path, 'rejection');
    await button(write.confirm).click();
    await expectText(write.failed);

    await shop.recover();
    await shop.respond(write.path, 502, 'Bad Gateway');
    await button(write.confirm).click();
    await expectText('网络异常，请检查网络后重试');
    // The field keeps what was typed, spaces included; trimming applies only to what is sent.
    await expect.element(page.getByRole('textbox')).toHaveValue(write.input);

    await shop.recover();
    await button(write.confirm).click();
    await expectPageToShow(write.commissionAfter);
  },
);

test.each(writes.flatMap((write) => [true, false].map((isReopened) => ({ ...write, isReopened }))))(
  '$path: closing the dialog during the call (reopened: $isReopened) ends on the new balance',
  async (write) => {
    const shop = await openDialog(write);
    await shop.fail(write.path, 'silent');
    await button(write.confirm).click();
    // Closing any earlier could happen before the request has reached the panel, and the case is
    // about a call already under way.
    await shop.arrival(write.path);
    shop.navigator.back();
    await expectPageToShow('¥200.00');
    if (write.isReopened) {
      await button(write.opener).click();
      // The new dialog finds the earlier call still in flight, so it must not offer to start
      // another.
      await expect.element(button(write.confirm)).toBeDisabled();
    }
    await shop.recover();
    // Only an open dialog reports the result. Without one, the page's balance alone shows it.
    if (write.isReopened) await expectText(write.done);
    await expectPageToShow(write.commissionAfter);
    expect(await shop.sent(write.path)).toHaveLength(1);
  },
);

test('after an unknown outcome nothing is sent until the balance is known, and the new one is the limit', async () => {
  skipBackoff();
  const shop = await openDialog({ ...transfer, input: '150' });
  await shop.fail('transfer', 'server-error');
  // The transfer takes effect but its response is lost, and the reload that would settle the
  // matter fails as well.
  await shop.fail('invite/fetch', 'server-error');
  await button('确认划转').click();
  await expect.element(dialog.getByText('加载邀请信息失败')).toBeVisible();
  await expect.element(button('确认划转')).toBeDisabled();

  await shop.recover();
  // 200 − 150 leaves 50 yuan of commission, and the account has grown by 150. The dialog gets
  // there without a tap on its retry button.
  await expect.element(dialog).toHaveTextContent('佣金余额¥50.00账户余额¥160.50');
  // The field still holds 150, now more than the 50 available. The dialog refuses it by itself, so
  // the count below stays at one.
  await button('确认划转').click();
  await expectText('划转金额不能超过佣金余额');
  await button('全部').click();
  await expect.element(page.getByRole('textbox')).toHaveValue('50.00');
  expect(await shop.sent('transfer')).toHaveLength(1);
});

test('a withdrawal needs an account, and uses the first method of a panel that lacks the default', async () => {
  // Only spaces, which count as no account, and a method list without 支付宝, the usual preselection.
  const shop = await openDialog({ ...withdrawal, input: '  ' }, ['银行卡', 'USDT']);
  await button('提交申请').click();
  await expectText('请输入收款账户');
  await expect.element(page.getByRole('combobox')).toHaveValue('银行卡');
  await page.getByRole('textbox').fill('6222');
  await button('提交申请').click();
  await expectText(withdrawal.done);
  expect(await shop.sent(withdrawal.path)).toEqual([{ withdraw_method: '银行卡', withdraw_account: '6222' }]);
});
