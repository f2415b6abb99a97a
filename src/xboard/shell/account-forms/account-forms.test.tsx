/*
 * Drives the three account forms in a browser page against a test panel, and checks both what the
 * user sees and what the panel received. Most tests begin with openForm, which starts a panel,
 * opens the sign-in form and can follow a link to one of the other forms; fill then enters text by
 * field label. The behaviour of the panel is steered through onPanel, and that has to happen
 * before the form is submitted, or the request would meet a panel that answers normally.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { startComponentPanel } from '../../../../testing/panel/component-panel.ts';
import { showXbPage } from '../../../../testing/panel/show-xb-page.tsx';
import { authStateNotifierProvider } from '../../session/session.ts';
import { authStateProvider, bootstrapReadyProvider } from '../../state.ts';
import { openLogin } from './open-login.tsx';

const paths = {
  login: '/api/v1/passport/auth/login',
  register: '/api/v1/passport/auth/register',
  reset: '/api/v1/passport/auth/forget',
  code: '/api/v1/passport/comm/sendEmailVerify',
};

/**
 * Without exact, '注册' would also match the link '注册账号'.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const alert = () => page.getByRole('alert');
const sheet = () => page.getByRole('dialog');

/**
 * Each text replaces what the field held, and fields that are not named keep their value. The
 * labels are matched exactly, since '密码' is also a part of '新密码'.
 */
async function fill(entries: Record<string, string>) {
  for (const [label, text] of Object.entries(entries))
    await page.getByLabelText(label, { exact: true }).fill(text);
}

/** Opens the sign-in form and follows the link, if one is given. */
async function openForm(link?: '注册账号' | '忘记密码？') {
  const panel = await startComponentPanel();
  const { navigator } = await showXbPage(null, { store: panel.store });
  openLogin(navigator);
  if (link) {
    await button(link).click();
    // The suffix list is rendered only once there is a suffix to show. Until then a bare account
    // such as 'carl' gives no address, and the form would call it incomplete.
    await expect.element(page.getByRole('combobox', { name: '邮箱后缀' })).toBeVisible();
    // Both sheets have a field '邮箱账号', so the sign-in sheet must be gone before fill can find a
    // single match.
    await expect.element(button(link)).not.toBeInTheDocument();
  }
  const authState = () => panel.store.get(authStateProvider);
  const requests = (path: string) => panel.onPanel((server, path) => server.received(path).length, path);
  return { ...panel, navigator, authState, requests };
}

test('sign-in asks for both entries, shows a rejection, and closes on success', async () => {
  const { authState } = await openForm();
  await button('登录').click();
  await expect.element(alert()).toHaveTextContent('请输入邮箱和密码');
  await fill({ 邮箱账号: 'anna@example.com', 密码: 'wrong password' });
  await button('登录').click();
  await expect.element(alert()).toHaveTextContent('邮箱或密码错误');
  // Only the password is entered again: the rejected attempt left the address in place.
  await fill({ 密码: 'password' });
  await userEvent.keyboard('{Enter}');
  await expect.element(sheet()).not.toBeInTheDocument();
  expect(authState()).toBe('authenticated');
});

test('nothing is submitted before the module is ready', async () => {
  const { store, requests } = await openForm();
  // Submitting is now switched off in the scaffold, so the Enter below has no effect, although
  // both entries are complete.
  store.set(bootstrapReadyProvider, false);
  await fill({ 邮箱账号: 'anna@example.com', 密码: 'password' });
  await userEvent.keyboard('{Enter}');
  await expect.element(button('准备中…')).toBeDisabled();
  store.set(bootstrapReadyProvider, true);
  await expect.element(button('登录')).toBeEnabled();
  // The early Enter was dropped, not kept for later: becoming ready does not send it.
  expect(await requests(paths.login)).toBe(0);
});

test('a slow sign-in runs once, and completes although the sheet was closed', async () => {
  const { store, onPanel, navigator, authState } = await openForm();
  // The requests do not show it: a login that times out on a busy machine is sent again.
  const signIn = vi.spyOn(store.get(authStateNotifierProvider), 'signIn');
  await onPanel((panel, path) => panel.fail(path, 'silent'), paths.login);
  await fill({ 邮箱账号: 'anna@example.com', 密码: 'password' });
  // The second Enter comes while the first attempt is running, and the submit guard must drop it.
  await userEvent.keyboard('{Enter}{Enter}');
  // Closing the sheet before the request has arrived would not test a sign-in that is under way.
  await onPanel((panel, path) => panel.arrival(path), paths.login);
  navigator.back();
  await expect.element(sheet()).not.toBeInTheDocument();
  await onPanel((panel) => [panel.recover(), panel.release()]);
  await expect.poll(authState).toBe('authenticated');
  expect(signIn).toHaveBeenCalledOnce();
});

test('registration uses the picked domain and signs the new account in', async () => {
  const { onPanel, authState } = await openForm('注册账号');
  // The spaces are removed before the code is cut to six characters, so ' 123 456 ' becomes
  // '123456'. The password has exactly the eight characters that are required.
  await fill({ 邮箱账号: 'carl', 验证码: ' 123 456 ', 密码: '12345678' });
  await page.getByRole('combobox').selectOptions('example.org');
  await button('获取验证码').click();
  await expect.element(button(/^\d+s$/)).toBeDisabled();
  // The pressed button is disabled during the countdown, so the form moves the focus to the field
  // that is needed next.
  await expect.element(page.getByLabelText('验证码', { exact: true })).toHaveFocus();
  // The registration must not overtake the request for the code.
  await onPanel((panel, path) => panel.arrival(path), paths.code);
  await button('注册').click();
  await expect.element(sheet()).not.toBeInTheDocument();
  expect(authState()).toBe('authenticated');
  const sent = await onPanel((panel, path) => panel.received(path)[0]?.body, paths.register);
  expect(sent).toMatchObject({ email: 'carl@example.org', email_code: '123456', password: '12345678' });
});

test('incomplete entries are explained and never sent', async () => {
  const { requests } = await openForm('注册账号');
  const incomplete = '请完整填写邮箱、验证码和密码';
  // The rows follow the order of the checks in the form. An empty password is reported as
  // incomplete, not as too short; '1234567' is one character below the minimum; '12345' is too
  // short for a code, and '12345a' has the right length but contains a letter.
  for (const [account, code, password, pressed, message] of [
    ['', '123456', '12345678', '注册', incomplete],
    ['', '', '', '获取验证码', '请先填写邮箱账号'],
    ['carl', '', '12345678', '注册', incomplete],
    ['carl', '123456', '1234567', '注册', '密码至少需要 8 位'],
    ['carl', '123456', '', '注册', incomplete],
    ['carl', '12345', '12345678', '注册', '验证码错误或已过期'],
    ['carl', '12345a', '12345678', '注册', '验证码错误或已过期'],
  ] as const) {
    await fill({ 邮箱账号: account, 验证码: code, 密码: password });
    await button(pressed).click();
    await expect.element(alert()).toHaveTextContent(message);
  }
  expect([await requests(paths.register), await requests(paths.code)]).toEqual([0, 0]);
});

test('a repeated error is scrolled into view again', async () => {
  // At a height of 300 the error at the top and the button at the bottom do not fit on the screen
  // together. The usual size is restored even if the test fails, since later tests share the page.
  await page.viewport(390, 300);
  onTestFinished(() => page.viewport(390, 844));
  await openForm('注册账号');
  // The text is the same in both rounds. The second alert still scrolls into view because its new
  // id is used as the key, which mounts a new element and runs its ref again.
  for (const _tap of [1, 2]) {
    await button('注册').click();
    await expect.element(alert()).toBeInViewport();
    button('注册').element().scrollIntoView();
    await expect.element(alert()).not.toBeInViewport();
  }
});

test.each([
  ['注册账号', '获取验证码', paths.code, '发送失败，请重试'],
  ['注册账号', '注册', paths.register, '注册失败，请重试'],
  ['忘记密码？', '重置密码', paths.reset, '重置失败，请重试'],
] as const)('a rejection with status 200 is a failure: %s, %s', async (link, pressed, path, message) => {
  const { onPanel } = await openForm(link);
  await onPanel((panel, path) => panel.fail(path, 'rejection'), path);
  await fill({ 邮箱账号: 'anna', 验证码: '123456', [link === '注册账号' ? '密码' : '新密码']: '12345678' });
  await button(pressed).click();
  await expect.element(alert()).toHaveTextContent(message);
  // For '获取验证码' this shows that the failure cancelled the countdown; for the main buttons, that
  // the guard has let go of the attempt.
  await expect.element(button(pressed)).toBeEnabled();
});

test('a reset closes the sheet without signing in, and the new password works', async () => {
  const { onPanel, navigator, authState } = await openForm('忘记密码？');
  // A complete address is used as typed, without the picked domain.
  await fill({ 邮箱账号: ' anna@example.com ', 验证码: '123456', 新密码: 'new password' });
  await button('获取验证码').click();
  await onPanel((panel, path) => panel.arrival(path), paths.code);
  await button('重置密码').click();
  await expect.element(page.getByText('密码已重置，请用新密码登录')).toBeVisible();
  await expect.element(sheet()).not.toBeInTheDocument();
  // Unlike a registration, a reset leaves the user signed out; the new password is proved by the
  // sign-in below.
  expect(authState()).toBe('unauthenticated');

  openLogin(navigator);
  await fill({ 邮箱账号: 'anna@example.com', 密码: 'new password' });
  // query() looks once and does not wait, so the message must already be gone by now.
  expect(page.getByText('密码已重置').query()).toBeNull();
  await button('登录').click();
  await expect.poll(authState).toBe('authenticated');
});
