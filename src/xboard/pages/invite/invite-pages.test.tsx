/*
 * Shows the invite, commission record and share pages in a browser against a test panel, and
 * checks the visible text, the state of the buttons and what reaches the clipboard. Each test
 * starts its own shop for one of two accounts. Where a case needs it, the panel's data is changed
 * or a path is made to fail before the page is shown, so that the first load already meets it. The
 * clipboard is replaced by a spy in the tests that copy.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { showXbPage } from '../../../../testing/panel/show-xb-page.tsx';
import { button, expectText, startShop } from '../../../../testing/panel/start-shop.ts';
import { skipBackoff } from '../../../../testing/panel/skip-backoff.ts';
import { orderWritesProvider } from '../orders/order-writes.ts';
import { CommissionRecordsPage } from './CommissionRecordsPage.tsx';
import { InviteCommissionPage } from './InviteCommissionPage.tsx';
import { ShareFriendPage } from './ShareFriendPage.tsx';

/**
 * This account has the code ANNA2024 and a balance of ¥10.50 to begin with. The other one has
 * neither a code nor commission records, and is found at index 1 of the panel's accounts.
 */
const withCode = 'anna@example.com';
const withoutCode = 'boris@example.com';
const sharePath = '/api/v1/guest/share/url';
const warning = '温馨提示：请勿在微信 / QQ 等 App 内直接打开，请复制链接到浏览器中打开下载。';

/**
 * The real clipboard is not written to, so the tests need no permission from the browser. The spy
 * is removed when the calling test ends, even if it fails.
 */
function spyOnClipboard() {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  onTestFinished(() => write.mockRestore());
  return write;
}

test('an account without a code gets one, which is copied alone or with a link', async () => {
  const shop = await startShop(withoutCode);
  const write = spyOnClipboard();
  await showXbPage(<InviteCommissionPage />, shop);
  await button('复制').click();
  await expectText('邀请码已复制');
  await button('复制备用地址').click();
  await expectText('已复制下载链接与邀请码');
  // The code is made by the panel during the test, so it can't be written down here and is read
  // back. Exactly one may exist: opening the page must not create a second.
  const codes = await shop.onPanel(({ data }) => data.accounts[1]!.inviteCodes.map(({ code }) => code));
  expect(codes).toHaveLength(1);
  // Both clicks in order: first the bare code, then the three lines of the backup address.
  expect(write.mock.calls.flat()).toEqual([
    codes[0],
    `下载地址：https://share.example/b\n${warning}\n注册时填写我的邀请码：${codes[0]}`,
  ]);
});

test('the page opens without a code and without share links, and locks withdrawal below 200 yuan', async () => {
  const shop = await startShop(withoutCode);
  await shop.fail('invite/save', 'rejection');
  await shop.onPanel((panel, path) => {
    panel.fail(path, 'server-error');
    // In cents, so ¥199.99: one cent below the limit at which withdrawal unlocks.
    panel.data.accounts[1]!.commission = 19_999;
  }, sharePath);
  await showXbPage(<InviteCommissionPage />, shop);
  await expectText('生成中…');
  await expect.element(button('复制')).toBeDisabled();
  await expect.element(button('满 ¥200 可提现')).toBeDisabled();
  // One pattern covers two absences: no badge without a code, and no links card after the share
  // path failed.
  await expect.element(page.getByText(/已生效|主要地址/)).not.toBeInTheDocument();
});

test('the balance follows an order that takes from it, and its cancellation', async () => {
  const shop = await startShop(withCode);
  await showXbPage(<InviteCommissionPage />, shop);
  const expectBalance = (text: string) =>
    expect.element(page.getByRole('definition').nth(1)).toHaveTextContent(text);
  await expectBalance('¥10.50');
  // The order is created through the store and not through a page, so the open page can learn of
  // the new balance only from shared state.
  const writes = shop.store.get(orderWritesProvider);
  const order = await writes.create({ planId: 1n, period: 'monthly' });
  await expectBalance('¥0.00');
  // The check is there for the types. If the order had failed, the expectation of ¥0.00 above
  // would already have stopped the test.
  if (order?.ok) await writes.cancel(order.value);
  await expectBalance('¥10.50');
});

test('the share page copies no invite code, and says when copying fails', async () => {
  const shop = await startShop(withCode);
  // An empty backup address must remove its row, which the last line checks.
  await shop.onPanel(({ data }) => void (data.shareLink.backup_url = ''));
  // Only the first write is rejected. The second falls back to the resolved value set in
  // spyOnClipboard, so the same button can show failure and then success.
  const write = spyOnClipboard().mockRejectedValueOnce(new Error('denied'));
  await showXbPage(<ShareFriendPage />, shop);
  await button('复制主要地址').click();
  await expectText('复制失败');
  await button('复制主要地址').click();
  await expectText('已复制主要地址');
  expect(write).toHaveBeenLastCalledWith(`下载地址：https://share.example/a\n${warning}`);
  await expect.element(page.getByText('备用地址')).not.toBeInTheDocument();
});

test.each([
  { Page: InviteCommissionPage, path: '/api/v1/user/invite/fetch', text: 'ANNA2024' },
  { Page: CommissionRecordsPage, path: '/api/v1/user/invite/details', text: '+¥3.00' },
  { Page: ShareFriendPage, path: sharePath, text: '主要地址' },
])('a failure of $path is shown, and the retry loads the page', async ({ Page, path, text }) => {
  // Without this the error would appear only after the waiting times between the automatic
  // attempts.
  skipBackoff();
  const shop = await startShop(withCode);
  await shop.onPanel((panel, it) => panel.fail(it, 'server-error'), path);
  await showXbPage(<Page />, shop);
  await expect.element(button('重试')).toBeVisible();
  // Holds the automatic retries back, so that only the button can bring the placeholder.
  await shop.onPanel((panel, it) => panel.fail(it, 'silent'), path);
  // The placeholder can be seen because the panel is silent now; recover then lets the held
  // request or a later attempt succeed.
  await button('重试').click();
  await expect.element(page.getByRole('progressbar', { name: '加载中' })).toBeVisible();
  await shop.recover();
  await expectText(text);
});

test.each([
  { Page: CommissionRecordsPage, text: '暂无返佣记录' },
  { Page: ShareFriendPage, text: '暂无分享地址' },
])('empty state $text', async ({ Page, text }) => {
  const shop = await startShop(withoutCode);
  // Matters to the share page alone. The records page is empty because this account has earned
  // nothing.
  await shop.onPanel(({ data }) => void (data.shareLink.enabled = false));
  await showXbPage(<Page />, shop);
  await expectText(text);
});
