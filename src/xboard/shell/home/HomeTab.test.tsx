/*
 * Tests the home tab inside the whole shell, with a test panel and the app core behind it.
 * showHome waits for the disabled orb before it starts the core, and showSubscribedHome also waits
 * for the line card, so a test that uses it begins with lines to connect to. The tests tap the orb
 * and compare its accessible name with the state underneath, such as service.runningSince().
 * Situations the page cannot bring about itself, like a busy port, an excluded network or a silent
 * panel, are forced through the providers and onPanel.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { startComponentPanel } from '../../../../testing/panel/component-panel.ts';
import { setScreenWidth, showShell, startCore } from '../../../../testing/panel/show-shell.tsx';
import { skipBackoff } from '../../../../testing/panel/skip-backoff.ts';
import { connectCore } from '../../../actions/connect/connect-core.ts';
import { crashCore } from '../../../actions/crash-core.ts';
import { proxiesActionProvider } from '../../../actions/proxies-action.ts';
import { setupActionProvider } from '../../../actions/setup-action.ts';
import { deferred } from '../../../common/timing.ts';
import { coreController } from '../../../core/core-controller.ts';
import { service } from '../../../core/service.ts';
import { waitingMessages } from '../../../navigation/messages.ts';
import { currentSSIDProvider } from '../../../providers/device.ts';
import { networkDetectionProvider } from '../../../providers/network-detection.ts';
import { isStartProvider } from '../../../providers/running.ts';
import { excludeSSIDsProvider, patchBraskConfigProvider } from '../../../providers/settings.ts';
import { userProfileProvider } from '../../panel/account-data.ts';
import { isSyncingProvider } from '../../subscription/sync.ts';
import { pickNode } from '../nodes/delay-tests.ts';
import { XbNodesAdapter } from '../nodes/node-groups.ts';

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * Accessible names of the orb in its main states; the tests find it by them, so a tap also checks
 * the state it starts from.
 */
const [off, connecting, on] = ['未连接，点击连接', '连接中', '已连接，点击断开'];

// Only Date is replaced, and it keeps running. Timers stay real, so polling and requests work as
// usual while tapOrb can move the clock.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true }));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Long enough after the last tap not to count as a double tap. */
function tapOrb(name: string) {
  vi.setSystemTime(Date.now() + 800);
  return button(name).click();
}

async function showHome(email?: string) {
  const started = await startComponentPanel(email ? { email } : {});
  await showShell(started.store);
  // The orb stays disabled until the core has started, so this has to be seen before startCore.
  await expect.element(button('准备中')).toBeDisabled();
  await startCore(started.store);
  return started;
}

async function showSubscribedHome() {
  const started = await showHome('anna@example.com');
  await expect.element(button(/当前分组：/)).toBeVisible();
  return started;
}

test('the orb connects, shows the latency, ignores a double tap, and disconnects', async () => {
  await showSubscribedHome();
  await expect.element(page.getByRole('group', { name: '延迟' })).toHaveTextContent('--');
  const orb = button(off).element() as HTMLElement;
  // Two native clicks directly after each other, with no waiting in between. If the second one
  // counted, it would cancel the connection that the first has just begun.
  orb.click();
  orb.click();
  await expect.element(button(on)).toBeVisible();
  expect(await service.runningSince()).not.toBeNull();
  await expect.element(page.getByRole('group', { name: '延迟' })).toHaveTextContent(/\d+ ms/);

  await tapOrb(on);
  await expect.element(button(off)).toBeVisible();
  // The label can change before the service has stopped, hence the polling.
  await expect.poll(() => service.runningSince()).toBeNull();
});

test('a tap while connecting cancels the connect', async () => {
  const { store } = await showSubscribedHome();
  // Taken before the spy replaces it, so that the delayed call below can still run the real
  // function.
  const { startListener } = coreController;
  const slowStart = deferred();
  const listener = vi.spyOn(coreController, 'startListener');
  listener.mockImplementationOnce(() => slowStart.promise.then(startListener));
  const updateStatus = vi.spyOn(store.get(setupActionProvider), 'updateStatus');
  await tapOrb(off);
  // The second tap must find the start held at the listener, not merely requested.
  await expect.poll(() => listener.mock.calls).toHaveLength(1);
  await tapOrb(connecting);
  slowStart.resolve();
  // Waits for the start and for the cancel, so that the checks below see the final state and not
  // one passed on the way.
  await Promise.all(updateStatus.mock.results.map(({ value }) => value));
  await expect.element(button(off)).toBeVisible();
  expect(await service.runningSince()).toBeNull();
});

test('a port in use ends disconnected, with the reason', async () => {
  const { store, url } = await showSubscribedHome();
  const { port } = new URL(url);
  // The panel itself is listening on this port, so the core cannot open it.
  store.set(patchBraskConfigProvider, (patch) => ({ ...patch, mixedPort: Number(port) }));
  await tapOrb(off);
  await expect.poll(() => JSON.stringify(waitingMessages.notices.items.get())).toContain(port);
  await expect.element(button(off)).toBeVisible();
  expect(await service.runningSince()).toBeNull();
});

// In the first case nothing is restarted, so the tap has to bring the core back itself. In the
// second the core is running again but has not been given the profile.
test.each([
  ['still down', async () => {}],
  ['back, but without the profile', connectCore],
])('after a crash the orb is off, and connects while the core is %s', async (_state, restart) => {
  const { store } = await showSubscribedHome();
  await tapOrb(off);
  await expect.element(button(on)).toBeVisible();
  void crashCore();
  await expect.element(button(off)).toBeVisible();
  await restart(store);
  await store.get(proxiesActionProvider).updateGroups();
  await tapOrb(off);
  await expect.element(button(on)).toBeVisible();
});

test('while the provider is down the stored lines connect, and the account chip recovers', async () => {
  // Without this the repeated requests to the failing panel would slow the test down.
  skipBackoff();
  await setScreenWidth(900);
  const { store, onPanel } = await showSubscribedHome();
  await onPanel((panel) => panel.fail('*', 'server-error'));
  // Loads the account while every path fails, which turns the account chip into an offer to load
  // it again.
  await store.set(userProfileProvider);
  await tapOrb(off);
  await expect.element(button(on)).toBeVisible();
  await button(/点击重新加载/).click();
  await onPanel((panel) => panel.recover());
  await expect.element(button(/anna@example.com/)).toBeVisible();
});

test('on an excluded Wi-Fi network the orb says paused', async () => {
  const { store } = await showSubscribedHome();
  // The excluded list and the current network now agree, so the tap starts the proxy but leaves it
  // suspended. Another tap then stops it, as it would when connected.
  store.set(excludeSSIDsProvider, ['Office']);
  store.set(currentSSIDProvider, 'Office');
  await tapOrb(off);
  await tapOrb('已暂停，点击断开');
  await expect.element(button(off)).toBeVisible();
});

test('a connect without a login or without lines says why and starts nothing', async () => {
  // The three reasons come in turn: no login, then lines still being loaded, and finally an
  // account without any line.
  const { store, onPanel } = await showHome();
  // As auto-run and the launcher shortcut do.
  await store.get(setupActionProvider).updateStatus(true);
  expect(JSON.stringify(waitingMessages.notices.items.get())).toContain('请先登录账号后再连接');
  await tapOrb(off);
  await expect.element(page.getByText('请先登录账号后再连接')).toBeVisible();

  // The subscription request gets no answer for now, which holds the sync open long enough to tap
  // the orb during it.
  await onPanel((panel) => panel.fail('/api/v1/user/getSubscribe', 'silent'));
  await button(/登录解锁全部功能/).click();
  await page.getByLabelText('邮箱账号').fill('boris@example.com');
  await page.getByLabelText('密码', { exact: true }).fill('password');
  await page.getByRole('dialog').getByRole('button', { name: '登录', exact: true }).click();
  await expect.poll(() => store.get(isSyncingProvider)).toBe(true);
  await tapOrb(off);
  await expect.element(page.getByText('正在准备线路，请稍候…')).toBeVisible();

  await onPanel((panel) => [panel.recover(), panel.release()]);
  await expect.poll(() => store.get(isSyncingProvider)).toBe(false);
  await tapOrb(off);
  await expect.element(page.getByText(/当前无可用线路/)).toBeVisible();
  expect(store.get(isStartProvider)).toBe(false);
});

test('the line card follows a pick and the mode; a second pick in an automatic group unpins it', async () => {
  const { store } = await showSubscribedHome();
  const [manual, automatic] = store.get(XbNodesAdapter.groups);
  const node = automatic!.nodes[1]!;
  await pickNode(store, manual!, node);
  await expect.element(button(/当前分组：节点选择/)).toHaveTextContent(node);

  const selection = XbNodesAdapter.selection(automatic!.name);
  // The first pick pins the node in the automatic group; the same pick again gives the choice back
  // to the group.
  await pickNode(store, automatic!, node);
  expect(store.get(selection)).toEqual({ node, isPinned: true });
  await pickNode(store, automatic!, node);
  expect(store.get(selection).isPinned).toBe(false);

  await button('全局').click();
  expect(store.get(patchBraskConfigProvider).mode).toBe('global');
  // The shell has no button for direct mode, so it is expected to go back to 'rule' by itself.
  store.set(patchBraskConfigProvider, (patch) => ({ ...patch, mode: 'direct' as const }));
  await expect.poll(() => store.get(patchBraskConfigProvider).mode).toBe('rule');
});

test('the wide layout shows expiry, account and exit address, and switches the takeover', async () => {
  const { store, onPanel } = await startComponentPanel({ email: 'anna@example.com' });
  await setScreenWidth(1048);
  await showShell(store);
  // 66.5 days after the start of 1970 is noon UTC on 8 March: 31 days of January and 28 of
  // February leave 7.5. Time zones from UTC+12 on already have the 9th, so the pattern below
  // accepts both days. The huge download must still read as 100%.
  await onPanel(
    ({ data }) => void Object.assign(data.accounts[0]!, { expiredAt: 86_400 * 66.5, download: 2 ** 50 }),
  );
  await store.set(userProfileProvider);
  await expect.element(button(/套餐已过期/)).toBeVisible();
  await expect.element(button(/anna@example.com/)).toHaveTextContent(/已用 100%已过期03-0[89] 到期/);

  // The lower-case code has to give both the flag and the name of the region.
  store.set(networkDetectionProvider, { isLoading: false, ipInfo: { ip: '203.0.113.7', countryCode: 'hk' } });
  await expect.element(page.getByRole('main')).toHaveTextContent('🇭🇰出口 IP (香港)203.0.113.7');
  await button('重新检测出口 IP').click();
  await expect.element(page.getByText('检测中…')).toBeVisible();

  await page.getByRole('switch', { name: '虚拟网卡 (TUN)' }).click();
  expect(store.get(patchBraskConfigProvider).tun.enable).toBe(true);
  // One pixel less than the width set above: the takeover switches are shown at 1048 and gone at
  // 1047.
  await setScreenWidth(1047);
  await expect.element(page.getByRole('switch').first()).not.toBeInTheDocument();
});
