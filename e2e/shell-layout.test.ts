/** One walk over every screen, page, sheet and dialog of the branded shell, in its two extreme layouts. */
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { gigabyte, now } from '../sample/data.ts';
import { closeBrowser, skipUntilVisible } from '../testing/open-page.ts';
import { startPanel, type Panel } from '../testing/panel/start-panel.ts';
import { freePort } from '../testing/servers.ts';
import { startHost, type TestHost } from '../testing/start-host.ts';
import { axeViolations } from './axe-violations.ts';
import { layoutViolations } from './layout-violations.ts';
import { newDataFolder } from './new-data-folder.ts';
import { ShellUser } from './shell-user.ts';
import { stopAtFailure } from './stop-at-failure.ts';

/**
 * Runs the same walk once per layout, each time with a panel, host, data folder and browser
 * context of its own. `check` waits for a landmark text and then polls the layout and
 * accessibility checks until neither reports anything; `visit` wraps it in opening and closing a
 * surface, and calls can be nested. The tests of a layout depend on their order: guest, signed in,
 * connected, ordering, used up, expired, and finally a failing provider. Changes of state that the
 * page cannot cause are written straight into `panel.data`.
 */
const layouts = [
  { name: '360 px, dark, 140 % text', width: 360, height: 740, isDark: true, scale: 1.4 },
  { name: '1200 px, light', width: 1200, height: 800, isDark: false, scale: 1 },
];

let panel: Panel;
let host: TestHost;
let user: ShellUser;

/** Polled, because what fades in or out is neither readable nor in its place for a moment. */
async function check(landmark: string | RegExp) {
  await user.see(landmark);
  // A function, so that each poll examines the page anew instead of comparing one old result
  // again.
  const violations = async () => [
    ...(await layoutViolations(user.page)),
    ...(await axeViolations(user.page)),
  ];
  // A single test checks many screens, so the message says which one failed.
  await expect.poll(violations, { message: `The screen with ${landmark}` }).toEqual([]);
}

/** Opens a page, sheet or dialog, checks it and what `inside` opens from there, and goes back. */
async function visit(button: string | RegExp, landmark: string | RegExp, inside?: () => Promise<void>) {
  await user.tap(button);
  await check(landmark);
  // `inside` must close whatever it opens, because `back` closes the surface on top, whichever
  // that is.
  await inside?.();
  await user.back();
}

/**
 * Tabs are switched rather than stacked, so there is nothing to go back from, as `visit` would do.
 */
async function checkTabs(landmarks: Record<'首页' | '节点' | '我的', string>) {
  for (const tab of ['首页', '节点', '我的'] as const) {
    await user.goTo(tab);
    await check(landmarks[tab]);
  }
}

/** The fonts that really drew a text; the computed style only names candidates. */
async function fontsOf(selector: string) {
  const session = await user.page.context().newCDPSession(user.page);
  await session.send('DOM.enable');
  await session.send('CSS.enable');
  // Node ids hold within one DevTools session, so the root is fetched here and the element looked
  // up from it before its fonts can be asked for.
  const { root } = await session.send('DOM.getDocument');
  const { nodeId } = await session.send('DOM.querySelector', { nodeId: root.nodeId, selector });
  const { fonts } = await session.send('CSS.getPlatformFontsForNode', { nodeId });
  await session.detach();
  return fonts;
}

afterAll(closeBrowser);

// `scale` is split off because it goes into the app's stored settings, while the rest is passed on
// as options for the page.
describe.each(layouts)('at $name', ({ scale, ...screen }) => {
  // True at 1200 and false at 360; it selects the steps that exist in one layout only.
  const isWide = screen.width > 600;

  beforeAll(async () => {
    panel = await startPanel();
    // Enough to withdraw.
    panel.data.accounts[0]!.commission = 123_456;
    const themeProps = { textScale: { enable: true, scale } };
    host = await startHost({
      brand: panel.brand,
      folder: await newDataFolder(await freePort(), { themeProps }),
    });
    user = await ShellUser.open(host.address, screen);
    // Vitest runs a function returned from `beforeAll` as the matching teardown. It undoes the
    // start in reverse, and the browser itself stays open for the next layout.
    return async () => {
      await user.page.context().close();
      await host.stop();
      await panel.stop();
    };
  });
  stopAtFailure();
  afterEach(() => expect(user.pageErrors.splice(0)).toEqual([]));

  test('the welcome dialog is readable, in the chosen text size and in a Chinese font', async () => {
    await check('欢迎使用');
    const textScale = await user
      .text('欢迎使用')
      .evaluate((title) => getComputedStyle(title).getPropertyValue('--text-scale'));
    expect(Number(textScale)).toBe(scale);
    // The title 欢迎使用 has four characters, and the array must match in length, so one font has to
    // draw all four glyphs; a fallback for a single character would add a second entry.
    await expect
      .poll(() => fontsOf('[role=dialog] h2'))
      .toMatchObject([
        { familyName: expect.stringMatching(/Noto Sans.* SC|PingFang SC|Microsoft YaHei/), glyphCount: 4 },
      ]);
    await visit('用户协议', '一、');
    // Closes the welcome dialog for good, which the following tests need to reach the tabs.
    await user.tap('同意并开始');
  });

  test('what a guest sees is readable', async () => {
    await checkTabs({ 首页: '登录解锁全部功能', 节点: '立即登录', 我的: '登录后可见' });
    await user.goTo('首页');
    await visit('代理模式说明', '两种模式按需切换');
    if (isWide) await visit('网络接管方式说明', '两种方式可同时开启');
    for (const [link, submit] of [
      ['注册账号', '注册'],
      ['忘记密码？', '重置密码'],
    ] as const) {
      await user.openSignIn();
      await visit(link, '获取验证码', async () => {
        // Submits the form while it is still empty, to bring up the message about missing entries.
        await user.tap(submit);
        await check('请完整填写');
      });
    }
    await user.openSignIn();
    await user.submitSignIn('anna@example.com', 'wrong-password');
    await check('邮箱或密码错误');
    // The refused attempt leaves the form open, so it is simply filled in again. The tests from
    // here on use this login.
    await user.submitSignIn('anna@example.com', 'password');
  });

  test('the tabs of a connected account are readable', async () => {
    await user.see('当前分组：');
    await user.connect();
    await check('有新公告');
    await visit('有新公告', '欢迎使用示例服务');
    await user.goTo('节点');
    await user.tap('测延迟');
    await check(/\d+ ms/);
    await visit(/^selector/, '线路分组类型说明');
    await user.goTo('我的');
    await check('续费当前套餐');
    // Opens the question and goes back without confirming, so the account stays signed in.
    await visit('退出登录', '确定退出吗');
  });

  test('the pages for buying and paying are readable', async () => {
    await visit('我的订单', '暂无订单记录');
    // Three levels deep, and the last one is left unconfirmed, so no order stands in the way of
    // the renewal below.
    await visit('购买 / 更改套餐', '选择套餐', () =>
      visit(/^不限时套餐/, '用完为止', () => visit('提交订单', '确认更换套餐？')),
    );
    await visit('续费当前套餐', '选择续费时长', async () => {
      await user.page.getByPlaceholder('输入优惠码').fill('HALF');
      await user.tap('验证');
      await check('优惠券已应用');
      await user.tap('确认续费');
      await check('扫码支付');
      // Backs out of the cancellation, because the order must still be pending for the two visits
      // at the end.
      await visit('取消订单', '确定取消这笔订单吗');
      await visit('立即支付', '扫描二维码');
    });
    await visit('购买 / 更改套餐', '有待支付订单');
    await visit('我的订单', '待支付');
  });

  test('the pages for inviting and reading are readable', async () => {
    await visit(/^邀请返佣/, 'ANNA2024', async () => {
      await visit('佣金提现说明', '佣金提现说明');
      await visit('划转到余额', '取消');
      await visit('佣金提现', '取消');
      await visit('查看返佣记录', '套餐订单返佣');
    });
    await visit('分享好友', '复制链接发给好友');
    await visit('使用教程', '更新于', () =>
      visit(/^安卓教程/, '教程详情', async () => {
        // The title can be there before the tutorial's frame is, so the page is checked once more
        // with the frame in place.
        await user.page.locator('iframe:not([inert])').waitFor();
        await check('教程详情');
      }),
    );
  });

  test('the settings, the about page and the update offer are readable', async () => {
    // The settings are a tab of their own in the wide layout and a page under 我的 in the narrow
    // one. Both branches end on 我的, where the next visit starts.
    if (isWide) {
      await user.goTo('设置');
      await check('备份与恢复');
      await user.goTo('我的');
    } else await visit('设置', '备份与恢复');
    // Raised while the app is running, so the walk up to here is not interrupted by an update
    // offer.
    panel.data.version = { ...panel.data.version, version_code: 1000, version_name: '1.0.0' };
    await visit(/^关于/, '检查更新', async () => {
      for (const title of ['免责声明', '隐私政策']) await visit(title, '一、');
      await visit('检查更新', '立即更新');
    });
    // The shell offers it once more by itself.
    await user.tap('以后再说');
    await user.goTo('首页');
    await check('有新版本啦');
  });

  test('the ways out of a used-up and an expired plan are readable', async () => {
    const account = panel.data.accounts[0]!;
    account.download = 100 * gigabyte;
    await user.goTo('节点');
    await user.tap('刷新节点');
    await checkTabs({ 首页: '当前分组：', 节点: '购买流量包', 我的: '流量重置' });
    await visit(/流量重置$/, '一次性恢复');

    // Resets the traffic as well, so that expiry alone explains what the tabs show.
    Object.assign(account, { download: 0, expiredAt: now() - 1 });
    await user.page.reload();
    // The panel still names the newer version, so the offer returns after the reload and covers
    // the tabs.
    await user.tap('以后再说');
    await checkTabs({ 首页: '过期', 节点: '前往续费 / 购买', 我的: '过期' });
  });

  test('the failures of an unreachable provider are readable', async () => {
    // Failures set here are not lifted again, so this test has to remain the last of its layout.
    panel.fail('*', 'server-error');
    await user.tap('我的订单');
    await skipUntilVisible(user.text(/重试|重新加载/));
    await check(/重试|重新加载/);
    await user.back();

    // A failure that is not retried: skipping the pauses could reach the list's timeout, which has another text.
    panel.fail('/api/v1/user/knowledge/list', 'rejection');
    await visit('使用教程', '教程加载失败');
  });
});
