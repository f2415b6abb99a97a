/*
 * Checks the account's data providers against a test panel, without any page. Setting a provider
 * without an argument runs a load and resolves to its result, with either a value or an error,
 * while reading it gives the current state. The panel's data and request log are changed or
 * inspected directly, which shows what a load sent and how it treats odd answers.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { startPanelApp } from '../../../testing/panel/panel-app.ts';
import { signIn } from '../../../testing/panel/start-module.ts';
import { preferences } from '../../native/preferences.ts';
import { ownerKeyProvider } from '../state.ts';
import {
  emailSuffixesProvider,
  inviteInfoProvider,
  pendingOrderProvider,
  shareLinkProvider,
} from './account-data.ts';
import { markNoticesRead, noticeStateProvider } from './notices.ts';
import { tutorialsProvider } from './tutorials.ts';
import { xboardServiceProvider } from './xboard-service.ts';

test('a guest gets the e-mail suffixes and the share link, and asks for nothing that needs a login', async () => {
  const { store, panel } = await startPanelApp();
  // The subscription keeps the provider mounted while the next line polls it; `store.sub` returns
  // the function that ends it after the test.
  onTestFinished(store.sub(emailSuffixesProvider, () => {}));
  await expect.poll(() => store.get(emailSuffixesProvider)).toEqual(['example.com', 'example.org']);
  expect(await store.set(shareLinkProvider)).toMatchObject({ value: { enabled: true } });
  expect(await store.set(noticeStateProvider)).toMatchObject({ value: { notices: [] } });
  expect(await store.set(tutorialsProvider)).toMatchObject({ error: { message: '请先登录' } });
  // The login error above must come from the app itself: the log may hold no request to a user
  // path.
  expect(panel.requests.filter(({ path }) => path.startsWith('/api/v1/user/'))).toEqual([]);
});

test('an account without an invite code gets one, once', async () => {
  const { store, panel } = await startPanelApp({ email: 'boris@example.com' });
  // The array's elements are awaited in turn, so the second load starts after the first has
  // created the code and must reuse it.
  const results = [await store.set(inviteInfoProvider), await store.set(inviteInfoProvider)];
  const codes = panel.data.accounts[1]!.inviteCodes;
  expect(codes).toHaveLength(1);
  for (const result of results) expect(result).toMatchObject({ value: { inviteCode: codes[0]!.code } });
});

test('the pending order is the first that waits for payment', async () => {
  const { store, panel } = await startPanelApp({ email: 'anna@example.com' });
  await store.get(xboardServiceProvider).createOrder(1n, 'yearly');
  const pending = panel.data.orders[0]!;
  // The copy goes to the front with status 3, so simply taking the first order would return 'paid'
  // and fail the next check.
  panel.data.orders.unshift({ ...pending, tradeNo: 'paid', status: 3 });
  expect(await store.set(pendingOrderProvider)).toMatchObject({ value: { tradeNo: pending.tradeNo } });
  // A failed request must count as having no pending order, not as an error.
  panel.fail('/api/v1/user/order/fetch', 'rejection');
  expect(await store.set(pendingOrderProvider)).toEqual({ ok: true, value: null });
});

test('a notice is unread until it is marked, and again after an edit, with corrupt marks or for another account', async () => {
  const { store, panel } = await startPanelApp({ email: 'anna@example.com' });
  async function load() {
    const result = await store.set(noticeStateProvider);
    if (!result.ok) throw new Error(result.error.message);
    return result.value;
  }
  // Each change must make a read notice unread again, and their order matters. The first sets
  // `updated_at` to 100, the same number that the second stores as a mark; with the malformed
  // entry `x` beside it, that mark must still not count.
  const changes = [
    () => Object.assign(panel.data.notices[0]!, { updated_at: 100 }),
    () => preferences.set(`xb_notice_read_v1_${store.get(ownerKeyProvider)}`, '{"1":100,"x":1}'),
    () => signIn(store, 'boris@example.com'),
  ];
  expect(await load()).toMatchObject({ notices: [{ title: '欢迎' }], hasUnread: true });
  // Every round marks the notices and confirms that they are read before its change, so the last
  // check can only pass because of that change.
  for (const change of changes) {
    await markNoticesRead(store, await load());
    expect((await load()).hasUnread).toBe(false);
    await change();
    expect((await load()).hasUnread).toBe(true);
  }
});

test('the tutorial list holds the app’s own category, and times out after 20 seconds', async () => {
  const { store, panel } = await startPanelApp({ email: 'anna@example.com' });
  expect(await store.set(tutorialsProvider)).toMatchObject({ value: [{ title: '安卓教程' }] });

  panel.fail('/api/v1/user/knowledge/list', 'silent');
  // Installed after the successful load and before the silent one, so that the timeout under test
  // is set on the fake clock.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  // Not awaited yet: the panel stays silent, so the load settles only after the clock has been
  // moved on by 20 seconds.
  const late = store.set(tutorialsProvider);
  vi.advanceTimersByTime(20_000);
  expect(await late).toMatchObject({ error: { kind: 'timeout', message: '教程目录加载超时' } });
});
