/*
 * Drives the nodes tab in a real browser page, from the tap to what the core or the panel then
 * holds. Tests that start with showNodes run against a panel and a started core; those that start
 * with showGroups put groups straight into the store and stub the recovery of the core. The clock
 * is fake, so waits of a minute are skipped by setting the time. The cases go from picking and
 * testing nodes, through scrolling a long list, to plans that hide the nodes and bring them back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { startComponentPanel } from '../../../../testing/panel/component-panel.ts';
import { setScreenWidth, showShell, startCore } from '../../../../testing/panel/show-shell.tsx';
import { skipBackoff } from '../../../../testing/panel/skip-backoff.ts';
import { crashCore } from '../../../actions/crash-core.ts';
import { setupActionProvider } from '../../../actions/setup-action.ts';
import { deferred } from '../../../common/timing.ts';
import { coreController } from '../../../core/core-controller.ts';
import { Delay, Group, Proxy, type GroupType } from '../../../models/proxies.ts';
import { groupsProvider } from '../../../providers/proxies.ts';
import { coreStatusProvider } from '../../../providers/running.ts';
import { userProfileProvider } from '../../panel/account-data.ts';
import { authStateProvider } from '../../state.ts';
import { subscriptionServiceProvider } from '../../subscription/sync.ts';

/**
 * The exact match separates a row from the delay button inside it, whose name starts with the same
 * node name.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * Looks inside the navigation only, so a button of the same name in the content is not hit.
 */
const tab = (name: string) => page.getByRole('navigation').getByRole('button', { name, exact: true });
const heading = (name: string) => page.getByRole('heading', { name });
/**
 * This name also goes unescaped into a RegExp below, so it must contain no pattern characters.
 */
const japan = '🇯🇵 日本 SOCKS5';

// Only Date is faked and it keeps advancing; timers stay real, so polling and animations still
// run.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true }));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * The core is started after the shell is shown, and the tab is opened last, when there are nodes
 * to list.
 */
async function showNodes(options: Parameters<typeof startComponentPanel>[0] = { email: 'anna@example.com' }) {
  const started = await startComponentPanel(options);
  await showShell(started.store);
  await startCore(started.store);
  await tab('节点').click();
  return started;
}

/**
 * The first node is the current one unless another is given, so the list must not be empty without
 * one.
 */
const groupOf = (name: string, type: GroupType, nodes: string[], now = nodes[0]!) =>
  Group({ name, type, now, hidden: false, all: nodes.map((node) => Proxy({ name: node, type: 'Http' })) });

/** Signed in, without a core, so that the groups stay as they are given. */
async function showGroups(...groups: Group[]) {
  const { store } = await startComponentPanel();
  // Tests and picks ask for the core first; answering true lets them go on although none is
  // running.
  vi.spyOn(store.get(setupActionProvider), 'recoverCore').mockResolvedValue(true);
  await showShell(store);
  // Without this state the tab would show the invitation to sign in instead of the groups.
  store.set(authStateProvider, 'authenticated');
  store.set(groupsProvider, groups);
  return store;
}

test('a tap picks a node in the core; in an automatic group it pins and unpins', async () => {
  await showNodes();
  await button(japan).click();
  await expect.element(button(japan)).toHaveAttribute('aria-pressed', 'true');
  await expect.element(button('自动选择').last()).toHaveAttribute('aria-pressed', 'false');
  // Asks the core itself, because the pressed state alone would not prove that the pick arrived
  // there.
  await expect
    .poll(async () => JSON.stringify((await coreController.getProxies()).proxies.get('节点选择')))
    .toContain(`"now":"${japan}"`);

  await page.getByRole('group', { name: '线路分组' }).getByRole('button', { name: '故障转移' }).click();
  // Which line the group has chosen depends on the order in which their first delay tests ended.
  const automatic = button(/ 自动$/);
  // The first tap pins the node that the group had chosen, which removes the tag but keeps the row
  // pressed.
  await automatic.click();
  await expect.element(page.getByText('自动', { exact: true })).not.toBeInTheDocument();
  // The pinned row has lost the suffix from its name, so it is found by its pressed state. Tapping
  // it again unpins it.
  await page.getByRole('group', { name: '故障转移' }).getByRole('button', { pressed: true }).click();
  await expect.element(automatic).toBeVisible();
});

test('after a core crash, a test or a pick first brings the core back, and keeps the list', async () => {
  const { store } = await showNodes();
  const crash = async () => {
    void crashCore();
    // Waiting for the status ensures that the next tap meets a stopped core.
    await expect.poll(() => store.get(coreStatusProvider)).toBe('disconnected');
  };
  await expect.element(button(japan)).toBeVisible();
  await crash();
  await button('测延迟').click();
  // A name with a number of milliseconds appears only after a positive result, so the core must
  // have answered again.
  await expect.element(button(new RegExp(`^${japan} \\d+ ms$`))).toBeVisible();

  await crash();
  await button(japan).click();
  // While the core is coming back the request may reject; String turns that into a text that does
  // not match, and the poll goes on.
  await expect
    .poll(() =>
      coreController.getProxies().then(({ proxies }) => JSON.stringify(proxies.get('节点选择')), String),
    )
    .toContain(`"now":"${japan}"`);
  await expect.element(button(japan)).toBeVisible();
  // The time without a core must not be recorded as a timeout of the node.
  expect(page.getByText('超时').query()).toBeNull();
});

test('a group test shows progress and results, and its cooldown holds for every group but not for one node', async () => {
  const slow = deferred<number>();
  // Here a answers at once, b is held back until the test resolves it, and c times out on each of
  // its three attempts.
  const delays: Record<string, number | Promise<number>> = { a: 599, b: slow.promise, c: -1, d: 180 };
  vi.spyOn(coreController, 'getDelay').mockImplementation(async (url, name) =>
    Delay({ name, url, value: await delays[name]! }),
  );
  const balanced = groupOf('Balanced', 'LoadBalance', ['d']);
  const store = await showGroups(groupOf('Manual', 'Selector', ['a', 'b', 'c']), balanced);
  await tab('节点').click();
  await button('测延迟').click();
  // Finished are a and c, the latter after its retries; b is still waiting.
  await expect.element(button('测速中 2/3')).toBeDisabled();
  await expect.element(button('测速中 2/3')).toHaveFocus();
  // A refresh of the subscription may change the group.
  store.set(groupsProvider, [groupOf('Manual', 'Selector', ['a', 'b', 'c', 'new']), balanced]);
  await expect.element(button('new')).toBeVisible();
  // The total stays 3, since the running test works on the list it was started with; the new node
  // is neither counted nor tested.
  await expect.element(button('测速中 2/3')).toBeVisible();
  slow.resolve(600);
  // The neighbours 599 and 600 lie on both sides of the limit between fast and slow, and 599 / 2
  // is cut down to 299.
  await expect.element(button('a 299 ms')).toHaveAttribute('data-level', 'fast');
  await expect.element(button('b 300 ms')).toHaveAttribute('data-level', 'slow');
  await expect.element(button('c 超时')).toBeVisible();

  await button('Balanced').click();
  // The other group has not been tested, yet its button already counts down, because the end time
  // is shared.
  await button(/^测延迟 \d+s$/).click();
  await expect.element(page.getByText(/延迟刚刚测试过/)).toBeVisible();
  // A load-balancing group takes no pick, so its row is no button; the delay button in it still
  // is.
  await expect.element(button('d')).not.toBeInTheDocument();
  // A single test ignores the cooldown: 180 is measured and 90 shown.
  await button('d 测试延迟').click();
  await expect.element(button('d 90 ms')).toBeVisible();
  // After 60 full seconds the remaining time is 0 and the label loses its countdown.
  vi.setSystemTime(Date.now() + 60_000);
  await expect.element(button('测延迟')).toBeVisible();
  await button('load-balance(负载均衡)').click();
  await expect.element(page.getByRole('dialog')).toHaveTextContent('无需也无法手动指定单个节点');
});

test.each([400, 1200])('at %i px each jump centres the line in use; a tab switch does not', async (width) => {
  await setScreenWidth(width);
  // Long enough that the target row is far outside the part that is drawn at first.
  const nodes = Array.from({ length: 3000 }, (_, index) => `n${index}`);
  await showGroups(groupOf('Outer', 'Selector', ['Inner']), groupOf('Inner', 'Selector', nodes, 'n2001'));
  const list = page.getByRole('group', { name: 'Inner' });
  // Compares centres in viewport coordinates, so row and list can be measured independently.
  const middle = (element: Element) => element.getBoundingClientRect().y + element.clientHeight / 2;
  // Leaves the tab and returns through the home tab, so that each call makes a fresh request to
  // scroll.
  async function jump() {
    await tab('首页').click();
    await button(/当前分组：Inner/).click();
    await expect.element(button('n2001')).toBeInViewport();
    await expect
      .poll(() => Math.abs(middle(button('n2001').element()) - middle(list.element())))
      .toBeLessThan(10);
  }
  await jump();
  // The list has 3000 rows with at least one button each, so a small number proves that only a
  // part is drawn.
  expect(list.getByRole('button').elements().length).toBeLessThan(120);

  // Scrolled away by hand; the plain tab switch that follows must keep this position, although the
  // last target is still set.
  list.element().scrollTop = 0;
  await expect.element(button('n0')).toBeInViewport();
  await tab('首页').click();
  await tab('节点').click();
  await button('n0 测试延迟').hover();
  expect(list.element().scrollTop).toBe(0);
  await jump();
  // Choosing another group by hand must not outlast the next jump, which has to return to Inner.
  await button(/^Outer/).click();
  await jump();
});

test.each([
  ['expired', { expiredAt: 1000 }, '当前无可用线路', '套餐已过期，请前往续费 / 购买'],
  ['used up', { download: 2 ** 50 }, '当前套餐流量已用尽', '本周期流量已用尽，请购买流量包或更改套餐'],
  ['gone', { planId: null }, '当前无可用线路', '当前套餐无可用线路，请购买套餐'],
])('a plan that is %s hides the nodes until a sync succeeds', async (_, change, title, toast) => {
  const { store, onPanel } = await showNodes();
  await expect.element(button(japan)).toBeVisible();
  // Changes the account on the panel only; the app learns of it through the refresh that follows.
  await onPanel(({ data }, part) => void Object.assign(data.accounts[0]!, part), change);
  await button('刷新节点').click();
  await expect.element(page.getByText(toast)).toBeVisible();
  await expect.element(heading(title)).toBeVisible();

  // Resets all three fields, so the same step repairs whichever one the row of the table has
  // changed.
  await onPanel(
    ({ data }) => void Object.assign(data.accounts[0]!, { expiredAt: null, download: 0, planId: 1 }),
  );
  void store.set(userProfileProvider);
  // Calls the service directly, because the refresh button is still in its wait after the tap
  // above.
  await store.get(subscriptionServiceProvider).sync({ force: true });
  await expect.element(button(japan)).toBeVisible();
});

test('a refresh finds a plan that was renewed elsewhere', async () => {
  const { onPanel } = await showNodes({
    email: 'anna@example.com',
    // Applied before the app first loads, so the tab opens with the exhausted state and its
    // purchase button.
    prepare: ({ data }) => void (data.accounts[0]!.download = 2 ** 50),
  });
  await expect.element(button('购买流量包')).toBeVisible();
  await onPanel(({ data }) => void (data.accounts[0]!.download = 0));
  // Succeeds only because a refresh also reloads the profile, where the used traffic is recorded.
  await button('刷新节点').click();
  await expect.element(button(japan)).toBeVisible();
});

test('an unreachable provider is not taken for an expired plan, and a failed refresh also starts the wait', async () => {
  skipBackoff();
  const { onPanel } = await showNodes({
    email: 'anna@example.com',
    prepare: (panel) => panel.fail('/api/v1/user/getSubscribe', 'server-error'),
  });
  // Retry runs the same refresh as the button in the header, which is why that button counts down
  // afterwards.
  await button('重试').click();
  await expect.element(page.getByText('刷新失败，请稍后重试')).toBeVisible();
  await button(/^刷新节点 \d+s$/).click();
  await expect.element(page.getByText('节点刚刷新过，请稍后再试')).toBeVisible();

  await onPanel((panel) => panel.recover());
  await tab('首页').click();
  // Moves past the wait that the failed refresh started, so the button has its plain label again.
  vi.setSystemTime(Date.now() + 60_000);
  await tab('节点').click();
  await button('刷新节点').click();
  await expect.element(button(japan)).toBeVisible();
});
