/** What a new user does in the branded shell on the sample provider: each test goes on where the last one ended. */
import { readdir, readFile } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { nullIfMissing } from '../host/disk.ts';
import { emailCode, orderStatus } from '../sample/data.ts';
import { testSiteUrl } from '../sample/lines.ts';
import { lineNames } from '../sample/provider.ts';
import { closeBrowser, skipUntilVisible } from '../testing/open-page.ts';
import { fetchBy, freePort } from '../testing/servers.ts';
import { startHost, type TestHost } from '../testing/start-host.ts';
import { newDataFolder } from './new-data-folder.ts';
import { ShellUser } from './shell-user.ts';
import { stopAtFailure } from './stop-at-failure.ts';

/**
 * Walks one account's life through a single page, host and data folder that the tests share, so
 * each test needs the sign-in, picked node or order that earlier ones left. Actions go through
 * `user`, and their effect is checked from outside: `visit` sends a request through the proxy on
 * `port`, and the reply names the line it left by. The provider's own JSON file supplies codes,
 * tokens and orders. Those tokens and the newcomer's passwords are then searched for in backups,
 * preferences, app files and printed output. The restart test replaces `host`, so helpers read
 * that variable at the time of the call.
 */
const [hongKong, japan] = lineNames;
/**
 * `first` is the password at registration and `second` the one set by the reset. Both stay on the
 * list of secrets, since even the replaced one must not turn up anywhere.
 */
const newcomer = {
  name: 'clara',
  email: 'clara@example.com',
  first: 'first-Secret-1',
  second: 'second-Secret-2',
};

let host: TestHost;
let user: ShellUser;
let port: number;
/**
 * Kept because `host` is replaced at the restart, and the last test has to search what both hosts
 * printed.
 */
let outputBeforeRestart = '';

beforeAll(async () => {
  port = await freePort();
  // The provider's ports follow the host's, so they stay the same after a restart only if that one is given.
  host = await startHost({ brand: 'sample', folder: await newDataFolder(port), port: await freePort() });
  user = await ShellUser.open(host.address);
});
stopAtFailure();
// `splice(0)` empties the list while returning it, so an error is charged to the test it occurred
// in and not to the following ones as well.
afterEach(() => expect(user.pageErrors.splice(0)).toEqual([]));
afterAll(async () => {
  await closeBrowser();
  await host.stop();
});

const visit = () => fetchBy('http', port, testSiteUrl);
/**
 * Repeats the request until the reply fits, because a tap returns before the proxy need have
 * switched lines.
 */
const expectToLeaveBy = (line: string) =>
  vi.waitFor(async () => expect(await visit()).toBe(`200 This request left by ${line}\n`));
/**
 * Succeeds once a request fails to connect; "fetch failed" is the message of Node's fetch for a
 * network error. Retried, since the proxy may still answer for a moment after disconnecting.
 */
const expectNoProxy = () => vi.waitFor(() => expect(visit()).rejects.toThrow('fetch failed'));
const metric = (name: string) => user.inReach(user.page.getByRole('group', { name })).innerText();

/**
 * The button's text has the line in its first row and the group below it, so the part before the
 * first line break is the expected name. It is read again on each attempt, because the shown line
 * may still change.
 */
async function expectToLeaveByShownLine() {
  await vi.waitFor(async () => {
    const [line] = (await user.button(/当前分组：/).innerText()).split('\n');
    expect(await visit()).toBe(`200 This request left by ${line}\n`);
  });
}

/**
 * Serves both registration and reset, which differ in the submit button and the password label.
 * Only the part before the @ is typed, so the suffix field has to be there first.
 */
async function submitWithCode(submit: string, passwordLabel: string, password: string) {
  await user.page.getByLabel('邮箱后缀').waitFor();
  await user.fill('邮箱账号', newcomer.name);
  await user.tap('获取验证码');
  // The tap does not wait for the provider, so the form is held back until the code is recorded in
  // the provider's file.
  await expect.poll(async () => (await providerData()).codesSent).toHaveLength(1);
  await user.fill('验证码', emailCode);
  await user.fill(passwordLabel, password);
  await user.tap(submit);
}

/**
 * Just the parts of the provider's file that are used here. The cast in `providerData` checks
 * nothing at run time.
 */
interface ProviderData {
  accounts: { subscribeToken: string }[];
  sessions: { token: string }[];
  codesSent: unknown[];
  orders: unknown[];
}

const providerData = async () =>
  JSON.parse(await readFile(join(host.folder, 'sample/provider.json'), 'utf8')) as ProviderData;

/** Every login so far, and the tokens that subscription URLs are made of. */
async function secrets(): Promise<string[]> {
  const { accounts, sessions } = await providerData();
  const tokens = [...sessions.map(({ token }) => token), ...accounts.map((each) => each.subscribeToken)];
  return [...tokens, newcomer.first, newcomer.second];
}

/** The app's files by their path in the data folder; the provider's own are left out. */
async function appFiles(): Promise<Record<string, string>> {
  const entries = await readdir(host.folder, { recursive: true, withFileTypes: true });
  const paths = entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => relative(host.folder, join(parentPath, name)))
    .filter((path) => !path.startsWith('sample/'));
  // The app keeps running during the search, so a file may vanish between listing and reading; it
  // then counts as empty.
  const read = async (path: string) =>
    [path, (await nullIfMissing(readFile(join(host.folder, path), 'utf8'))) ?? ''] as const;
  return Object.fromEntries(await Promise.all(paths.map(read)));
}

/**
 * Returns sentences instead of a boolean, so a failed comparison with `[]` tells the place and the
 * text. For `{ a: 'xyz' }` and the needles `x` and `q` the result is `['a holds x']`.
 */
const findIn = (places: Record<string, string>, needles: readonly string[]) =>
  Object.entries(places).flatMap(([place, content]) =>
    needles.filter((needle) => content.includes(needle)).map((needle) => `${place} holds ${needle}`),
  );

test('a newcomer agrees, registers with the e-mail code and signs out', async () => {
  await user.tap('同意并开始');
  await user.openSignIn();
  await user.tap('注册账号');
  await submitWithCode('注册', '密码', newcomer.first);
  await user.goTo('我的');
  await user.see(newcomer.email);
  await user.see('未订阅套餐');
  await user.signOut();
});

test('after a password reset the old password is refused', async () => {
  await user.openSignIn();
  await user.tap('忘记密码？');
  await submitWithCode('重置密码', '新密码', newcomer.second);
  await user.see('密码已重置');
  await user.openSignIn();
  await user.submitSignIn(newcomer.email, newcomer.first);
  await user.see('邮箱或密码错误');
  await user.back();
});

test('the printed account connects, and the home tab shows line, speed and delay', async () => {
  // The host prints this account at its start. Without a match both values become empty strings,
  // and the sign-in below fails.
  const [, email = '', password = ''] = /with a plan: (\S+), password: (\S+)/.exec(host.output()) ?? [];
  await user.signIn(email, password);
  // Shows that nothing answers on the port beforehand, so the later replies are due to the
  // connection.
  await expectNoProxy();
  await user.connect();
  await expectToLeaveByShownLine();
  await expect.poll(() => metric('延迟')).toMatch(/\d+\s+ms/);
  // Each attempt sends a request first, as the speed would stay at zero without traffic. A text
  // whose digits are all zero does not match.
  await expect.poll(() => visit().then(() => metric('下载'))).toMatch(/[1-9]/);
});

test('a group is tested, and the next request leaves by the picked node', async () => {
  await user.goTo('节点');
  await user.tap('测延迟');
  for (const line of lineNames) await user.button(new RegExp(`^${line} \\d+ ms$`)).waitFor();
  // Ends with the last name picked. The check on the home tab expects `japan`, so `lineNames` has
  // to end with it; the following tests build on that choice.
  for (const line of lineNames) {
    await user.tap(line);
    await expectToLeaveBy(line);
  }
  await user.goTo('首页');
  await user.button(`${japan} 当前分组：节点选择`).waitFor();
});

test('global mode has a line of its own, and smart mode returns to the picked one', async () => {
  await user.tap('全局');
  await expectToLeaveByShownLine();
  await user.tap(/当前分组：/);
  // Picks the line that smart mode is not using. Were it `japan` too, the return to smart mode
  // could not be told from staying in global mode.
  await user.tap(hongKong);
  await expectToLeaveBy(hongKong);
  await user.goTo('首页');
  await user.tap('智能');
  await expectToLeaveBy(japan);
});

test('a reload finds the connection up', async () => {
  await user.page.reload();
  await user.button('已连接，点击断开').waitFor();
  await user.see(japan);
  await expectToLeaveBy(japan);
});

test('after a restart of the host the user is still signed in, with the picked node', async () => {
  await host.kill();
  const notice = user.page.getByText('Lumvane is not running');
  await skipUntilVisible(notice);
  // Has to come before the next statement, which replaces the host this output belongs to.
  outputBeforeRestart = host.output();
  // The page is not reloaded, so the new host must answer at the old address; the same folder
  // brings back the login and the picked node.
  host = await startHost({ brand: 'sample', folder: host.folder, port: host.port });
  await notice.waitFor({ state: 'detached' });
  await user.connect();
  await expectToLeaveBy(japan);
  await user.goTo('我的');
  await user.see('anna@example.com');
});

test('neither the preferences nor a backup hold a token, a password or a subscription URL', async () => {
  await user.tap('设置');
  await user.tap(/^备份与恢复/);
  await user.tap(/^备份 .*本地/);
  await user.see('备份成功');
  // One step back for each of the three taps above, which ends on the tab they started from.
  for (let depth = 3; depth > 0; depth--) await user.back();

  const [name = ''] = await readdir(join(host.folder, 'downloads'));
  const archive = Object.entries(unzipSync(await readFile(join(host.folder, 'downloads', name))));
  // An empty archive would let the search below pass without having looked at anything.
  expect(archive).not.toEqual([]);
  const places = {
    ...Object.fromEntries(archive.map(([path, bytes]) => [path, strFromU8(bytes, true)])),
    preferences: await readFile(join(host.folder, 'home/shared_preferences.json'), 'utf8'),
  };
  expect(findIn(places, await secrets())).toEqual([]);
});

test('disconnecting ends the proxy, and signing out leaves neither lines nor tokens on the disk', async () => {
  await user.goTo('首页');
  await user.tap('已连接，点击断开');
  await user.button('未连接，点击连接').waitFor();
  await expectNoProxy();

  // Without the flags, which a file may hold as escapes.
  const lines = lineNames.map((line) => line.replace(/^\S+ /, ''));
  // Proves that the search finds the lines while they are there; otherwise the empty result after
  // signing out would mean little.
  expect(findIn(await appFiles(), lines)).not.toEqual([]);
  await user.signOut();
  const traces = [...lines, ...(await secrets())];
  await expect.poll(async () => findIn(await appFiles(), traces)).toEqual([]);
});

test('the newcomer orders with a coupon, and finds the order again after a reload', async () => {
  await user.openSignIn();
  await user.submitSignIn(newcomer.email, newcomer.second);
  await user.goTo('我的');
  await user.tap('购买套餐');
  await user.tap(/^标准套餐/);
  await user.tap(/¥40\.00/);
  await user.page.getByPlaceholder('输入优惠码').fill('HALF');
  await user.tap('验证');
  await user.see('-¥20.00');
  // A double click must still place one order: the comparison after payment expects an array with
  // exactly one entry.
  await user.button('提交订单').dblclick();
  await user.see('订单详情');

  await user.page.reload();
  await user.goTo('我的');
  await user.tap('购买套餐');
  await user.see('有待支付订单');
  await user.tap('立即支付');
  await user.see('请选择您的支付方式');
});

test('once that order is paid, the lines arrive without a further tap and carry traffic', async () => {
  await user.tap('网页支付');
  await user.tap('立即支付');
  await user.see('已打开支付页面');
  await expect.poll(() => host.output()).toContain('would open');
  const payPage = await user.page.context().newPage();
  // The poll above has already seen "would open", so the pattern can be applied without a
  // fallback.
  await payPage.goto(/would open (\S+)/.exec(host.output())![1]!);
  await payPage.getByRole('heading', { name: '¥20.00' }).waitFor();
  await payPage.getByRole('button', { name: '确认支付' }).tap();
  await payPage.getByText('支付成功').waitFor();
  await payPage.close();

  // Skips to the next status check.
  await user.page.clock.fastForward(5000);
  await user.see('订单已支付完成');
  await user.back();
  await user.back();
  await user.button('续费当前套餐').waitFor();
  await user.goTo('首页');
  await user.see('当前分组：');
  await user.connect();
  await expectToLeaveByShownLine();
  // The total is in hundredths: ¥40.00 less the coupon's ¥20.00 gives ¥20.00, stored as 2000.
  expect((await providerData()).orders).toMatchObject([
    { account: newcomer.email, period: 'quarter_price', total: 2000, status: orderStatus.completed },
  ]);
});

test('signing out while connected ends the proxy', async () => {
  await user.signOut();
  await expectNoProxy();
});

test('nothing that was printed on the way holds a token, a password or a subscription URL', async () => {
  const places = { host: outputBeforeRestart + host.output(), console: user.console.join('\n') };
  // Makes sure that console output was collected at all before its lack of secrets counts.
  expect(places.console).toContain('[XB-VERSION]');
  expect(findIn(places, await secrets())).toEqual([]);
});
