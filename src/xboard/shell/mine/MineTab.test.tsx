/*
 * Drives the account tab in a browser against a test panel and checks what a user would see. The
 * tests start the panel, show the shell on its store and open the tab, then change the panel's
 * data or make requests fail and wait for the page to follow. They cover the plan card and its
 * offers, the guest's rows, the refresh limit, the support chat and signing out. Changed panel
 * data reaches the page only after a reload, so the tests trigger one through the store or a
 * button.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { bridge } from '../../../../bridge/client.ts';
import { startComponentPanel } from '../../../../testing/panel/component-panel.ts';
import { setScreenWidth, showShell } from '../../../../testing/panel/show-shell.tsx';
import { signIn } from '../../../../testing/panel/start-module.ts';
import { skipBackoff } from '../../../../testing/panel/skip-backoff.ts';
import { userProfileProvider } from '../../panel/account-data.ts';
import { subscriptionServiceProvider } from '../../subscription/sync.ts';
import { authStateProvider } from '../../state.ts';

/**
 * A string has to match the whole name, so the plain refresh label does not find the button while
 * it counts down. For a pattern the exact option has no effect.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const main = page.getByRole('main');
const anna = { email: 'anna@example.com' };
const gigabyte = 2 ** 30;

// Puts the real bridge and cleanup methods back, so that a mocked rejection does not leak into the
// next test.
afterEach(() => vi.restoreAllMocks());

/**
 * Options replace the default account and are not merged with it. A test that passes its own must
 * spread anna to be signed in, and one that leaves her out gets a guest.
 */
async function showMine(options: Parameters<typeof startComponentPanel>[0] = anna) {
  const started = await startComponentPanel(options);
  const { navigator } = await showShell(started.store);
  await page.getByRole('navigation').getByRole('button', { name: '我的', exact: true }).click();
  return { ...started, navigator };
}

/**
 * The row and the confirming button have the same name, so the second click is limited to the
 * dialog.
 */
async function signOut() {
  await button('退出登录').click();
  await page.getByRole('dialog').getByRole('button', { name: '退出登录' }).click();
}

test('the card and its buttons follow the plan and the traffic', async () => {
  const { store, onPanel } = await showMine();
  await onPanel(({ data }) => void (data.plans[0]!.gigabytes = 10));
  // The banner is one button whose text joins title, subtitle and action. Cutting from the
  // subtitle onwards leaves the title with its percentage.
  const offers = () =>
    main
      .getByRole('button', { name: /套餐$|流量重置/ })
      .elements()
      .map((element) => element.textContent.replace(/购买重置包.*/, ''));
  const usual = ['续费当前套餐', '购买 / 更改套餐'];
  // At 8.99 of 10 GB the text already rounds to 90%, yet the banner stays away until 9, so the
  // limit must be compared before rounding. At 12 GB the share is held at 100%. Without a plan
  // there is a single button to buy one.
  for (const [planId, used, text, buttons] of [
    [1, 1.5, '1.5 / 10.0 GB 已用 15%', usual],
    [1, 8.99, '9.0 / 10.0 GB 已用 90%', usual],
    [1, 9, '9.0 / 10.0 GB 已用 90%', [...usual, '流量即将用尽 · 已用 90%']],
    [1, 12, '12.0 / 10.0 GB 已用 100%', [...usual, '流量即将用尽 · 已用 100%']],
    [null, 0, '0.0 / 0.0 GB 已用 0%', ['购买套餐']],
  ] as const) {
    // Upload is 0, so the download alone makes up the usage: 1.5 becomes 1,610,612,736 bytes.
    const change = { planId, upload: 0, download: Math.round(used * gigabyte) };
    await onPanel(({ data }, part) => void Object.assign(data.accounts[0]!, part), change);
    // The panel's data has changed but the page still holds the old profile, so it is loaded again
    // before the checks.
    await store.set(userProfileProvider);
    await expect.element(main).toHaveTextContent(text);
    await expect.poll(offers).toEqual(buttons);
  }
});

test('a guest has locked rows and no refresh, and the wide layout leaves the settings to the rail', async () => {
  // No email is given, which makes this a guest. The chat row must also stay away for an ID that
  // is a single space.
  await showMine({ brand: { CRISP_WEBSITE_ID: ' ' } });
  await expect.element(main.getByRole('button', { name: '设置' })).toBeVisible();
  // Orders, invitations and tutorials are the three locked rows. They have no press handler, so
  // the check below must not find the orders row as a button.
  expect(page.getByText('登录后可见').elements()).toHaveLength(3);
  await expect
    .element(button(/我的订单|刷新信息|重新加载|退出登录|在线客服/).first())
    .not.toBeInTheDocument();
  await setScreenWidth(1048);
  await expect.element(main.getByRole('button', { name: '设置' })).not.toBeInTheDocument();
  await button('登录 / 注册').click();
  await expect.element(page.getByLabelText('邮箱账号')).toBeVisible();
});

test('a refresh reloads the account once a minute, and at once for the next session', async () => {
  const { store, onPanel } = await showMine();
  // Waits for the first load, so that the new name can come only from the refresh.
  await expect.element(button(/返佣 \d+%/)).toBeVisible();
  await onPanel(({ data }) => void (data.plans[0]!.name = 'Renamed'));
  await button('刷新信息').click();
  await expect.element(page.getByRole('heading', { name: 'Renamed' })).toBeVisible();
  // The label now carries the seconds left. The button can still be pressed, but answers with a
  // message.
  await button(/^刷新信息 \d+s$/).click();
  await expect.element(page.getByText('信息刚刷新过，请稍后再试')).toBeVisible();

  await signOut();
  await expect.element(button('登录 / 注册')).toBeVisible();
  await expect.element(page.getByRole('dialog').first()).not.toBeInTheDocument();
  await signIn(store, 'boris@example.com');
  await expect.element(page.getByRole('heading', { name: '未订阅套餐' })).toBeVisible();
  // The countdown belonged to the previous session, so the plain label has to be back at once.
  await expect.element(button('刷新信息')).toBeEnabled();
});

test('without the account data the card offers a retry, and the chat says why it does not open', async () => {
  skipBackoff();
  const { onPanel } = await showMine({
    ...anna,
    // Set before the shell appears, so that the very first load of the account fails.
    prepare: (panel) => panel.fail('/api/v1/user/getSubscribe', 'server-error'),
  });
  await expect.element(page.getByText('账号信息加载失败')).toBeVisible();
  await button('在线客服').click();
  await expect.element(page.getByText('账号资料暂时无法加载，请稍后再打开客服')).toBeVisible();

  // The retry now gets no answer, which holds the loading state long enough to look at it.
  await onPanel((panel) => panel.fail('/api/v1/user/getSubscribe', 'silent'));
  await main.getByText('重新加载').click();
  await expect.element(page.getByText('正在刷新服务，请稍候…')).toBeVisible();
  await button('刷新信息').click();
  await expect.element(button('刷新中…')).toBeVisible();
  // The retry and the refresh run together here, and one banner has to serve both.
  expect(main.getByRole('status').elements()).toHaveLength(1);
  await onPanel((panel) => [panel.recover(), panel.release()]);
  await expect.element(button('续费当前套餐')).toBeEnabled();
});

test('the chat gets the account, and a failure to start it is shown', async () => {
  await showMine();
  await expect.element(button('续费当前套餐')).toBeEnabled();
  const invoke = vi.spyOn(bridge, 'invoke');
  await button('在线客服').click();
  await expect.poll(() => JSON.stringify(invoke.mock.calls)).toContain('"key":"Traffic"');
  // The title comes back when the first opening has ended. The next click looks for that title.
  await expect.element(button('在线客服')).toBeVisible();
  invoke.mockRejectedValue(new Error('No chat client'));
  await button('在线客服').click();
  await expect.element(page.getByText('客服窗口无法启动，请重新打开应用后再试')).toBeVisible();
});

test('a cancelled sign-out changes nothing, and one that could not clean up says so', async () => {
  const { store } = await showMine();
  await button('退出登录').click();
  await button('取消').click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  expect(store.get(authStateProvider)).toBe('authenticated');

  // Makes the cleanup fail after the user has confirmed. The message must appear, and the login
  // button at the end shows that the user was signed out all the same.
  vi.spyOn(store.get(subscriptionServiceProvider), 'cleanupSession').mockRejectedValue(
    new Error('Disk failure'),
  );
  await signOut();
  await expect.element(page.getByText('部分本地会话数据清理失败')).toBeVisible();
  await button('登录 / 注册').click();
});
