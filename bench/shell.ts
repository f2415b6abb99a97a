/** The signed-in shell: bundle size, startup time, idle CPU load, and scrolling a large group. */
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { subscriptionDocument } from '../sample/documents.ts';
import { delayTestUrl, proxiesOf } from '../sample/lines.ts';
import { PatchBraskConfig } from '../src/models/core-settings.ts';
import { AppSettingProps, Config } from '../src/models/settings.ts';
import { storeConfig } from '../src/native/preferences.ts';
import { closeBrowser, openPage } from '../testing/open-page.ts';
import { startPanel, type Panel } from '../testing/panel/start-panel.ts';
import { subscriptionPath } from '../testing/panel/synced-profiles.ts';
import { freePort } from '../testing/servers.ts';
import { connectHost, startHost } from '../testing/start-host.ts';
import { writeYaml } from '../values/yaml.ts';
import type { Figure } from './figure.ts';
import { emptyPage, loadedScripts, openingTimes } from './opening.ts';
import { longFramePercent } from './scrolling.ts';

/**
 * The panel provides the brand and the subscription, the host serves the app, and one sign-in
 * prepares the state that the later pages rely on. The awaits in the returned array run from top
 * to bottom, one at a time, so the measurements do not disturb each other. The large group comes
 * after the startup and idle figures because it replaces the panel's subscription.
 */
export async function shellFigures(): Promise<Figure[]> {
  const panel = await startPanel();
  const host = await connectHost({ brand: panel.brand });
  try {
    // Stored before the first page opens, so the app starts with the disclaimer accepted and with
    // a port that was free.
    await storeConfig(
      Config({
        appSettingProps: AppSettingProps({ disclaimerAccepted: true }),
        patchBraskConfig: PatchBraskConfig({ mixedPort: await freePort() }),
      }),
    );
    await signIn(await openPage(host.address));
    const kilobytes = await loadedScripts(host.address, linesAreShown);
    return [
      { name: 'JavaScript that the signed-in shell loads, gzipped: KB', value: kilobytes, bound: 200 },
      ...(await openingFigures(host.address, panel)),
      {
        name: 'main thread busy on the idle, connected home tab: %',
        value: await idleLoad(await openPage(host.address)),
        bound: 5,
      },
      {
        name: 'a group of 5000 nodes, scrolled while it is being tested: percent of frames longer than 33 ms',
        value: await longFramesOfLargeGroup(host.address, panel),
        bound: 1,
      },
      {
        name: 'time until the endpoints of a good document are in use, behind three silent bootstrap URLs: seconds',
        value: await secondsBehindSilentUrls(),
        bound: 10,
      },
    ];
  } finally {
    // The browser goes first, since its pages still talk to the host and the panel.
    await closeBrowser();
    await host.stop();
    await panel.stop();
  }
}

/**
 * Serves as the sign that the shell is usable: after signing in, when counting scripts, and before
 * the idle measurement.
 */
const linesAreShown = (page: Page) => page.getByText('当前分组：').waitFor();

async function signIn(page: Page): Promise<void> {
  await page.getByRole('button', { name: '登录解锁全部功能' }).click();
  await page.getByLabel('邮箱账号').fill('anna@example.com');
  await page.getByLabel('密码', { exact: true }).fill('password');
  await page.keyboard.press('Enter');
  await linesAreShown(page);
  // Lets the requests that follow the sign-in finish before the page is closed.
  await page.waitForLoadState('networkidle');
  // With this option the page's unload handlers run, as they do when a user closes a tab.
  await page.close({ runBeforeUnload: true });
}

/** Switches the mode and back. Skips the dimmed control that a guest sees. */
const modeTaps = ['全局', '智能'].map(
  (mode) => `//*[@aria-label="代理模式" and not(@data-dimmed)]/button[.="${mode}" and @aria-pressed="false"]`,
);
/** Matches once the core has loaded the profile. */
const readyToConnect = [
  '//main[.//button[@aria-label="未连接，点击连接"]]//span[starts-with(., "当前分组：")]/ancestor::main',
];

/**
 * Times four kinds of page opening and reports them as ratios, which depend less on the speed of
 * the machine than raw times do.
 */
async function openingFigures(url: string, panel: Panel): Promise<Figure[]> {
  // `silent` leaves the panel failing, so both variants that need a working panel undo this in
  // their own preparation and do not depend on the order of the runs.
  const recover = () => {
    panel.recover();
    panel.release();
  };
  const times = await openingTimes({
    empty: await emptyPage(url),
    healthy: { url, taps: modeTaps, prepare: recover },
    silent: { url, taps: modeTaps, prepare: () => panel.fail('*', 'silent') },
    ready: { url, taps: readyToConnect, prepare: recover },
  });
  // With 100 ms for the empty page, 200 ms healthy and 220 ms silent, the first two values are 2
  // and 1.1, both within their bounds. The last figure is reported without a bound.
  return [
    {
      name: 'time until the shell responds to a tap, against an empty React page',
      value: times.healthy / times.empty,
      bound: 2.5,
    },
    {
      name: 'the same with every endpoint unresponsive, against a healthy provider',
      value: times.silent / times.healthy,
      bound: 1.2,
    },
    {
      name: 'time until the shell shows its line and the orb can connect, against an empty React page',
      value: times.ready / times.empty,
    },
  ];
}

/**
 * Uses two panels of its own: one that answers, and one whose every endpoint stays silent.
 */
async function secondsBehindSilentUrls(): Promise<number> {
  const [panel, silent] = await Promise.all([startPanel(), startPanel()]);
  silent.fail('*', 'silent');
  // Three different paths of the silent panel come first and the good document last. `join()` puts
  // commas between them. The API URL in the brand is silent too, so the app has to get its
  // endpoints from the last entry.
  const urls = [...['/a', '/b', '/c'].map((path) => silent.url + path), panel.brand.BOOTSTRAP_URLS];
  const brand = { ...panel.brand, API_URL: silent.url, BOOTSTRAP_URLS: urls.join() };
  const host = await startHost({ brand });
  try {
    // The clock starts before the page opens, so loading the app counts as well.
    const start = performance.now();
    await openPage(host.address);
    // The first call to the endpoint in use; the requests before it only choose one.
    await panel.arrival('/api/v1/guest/app/version');
    return (performance.now() - start) / 1000;
  } finally {
    await Promise.all([host.stop(), panel.stop(), silent.stop()]);
  }
}

/** The main thread's load over five seconds, in percent, with animations on. */
async function idleLoad(page: Page): Promise<number> {
  await page.emulateMedia({ reducedMotion: 'no-preference' });
  await linesAreShown(page);
  await page.getByRole('button', { name: '未连接，点击连接' }).click();
  // The label changes once the connection stands, so the work of connecting stays out of the
  // measurement.
  await page.getByRole('button', { name: '已连接，点击断开' }).waitFor();
  // The exit IP check has finished when its button is enabled again.
  await page.getByRole('button', { name: '重新检测出口 IP', disabled: false }).waitFor();
  const session = await page.context().newCDPSession(page);
  // Must come before the first reading, which expects both metrics to be present.
  await session.send('Performance.enable');
  // Both metrics are running totals in seconds, so a single reading says nothing about the load;
  // the result needs the difference of two.
  const read = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    const seconds = (name: string) => metrics.find((metric) => metric.name === name)!.value;
    return { busy: seconds('TaskDuration'), time: seconds('Timestamp') };
  };
  const before = await read();
  await sleep(5000);
  const after = await read();
  await page.close();
  // Busy for 0.2 s within 5.0 s gives 4 %. Dividing by the page's own clock rather than by 5 keeps
  // the result right when the sleep takes longer than asked.
  return (100 * (after.busy - before.busy)) / (after.time - before.time);
}

/** Every node is a real proxy on this computer, so the results arrive as fast as they ever can. */
async function longFramesOfLargeGroup(url: string, panel: Panel): Promise<number> {
  // Copies of the panel's first line that differ in name only. The names must be unique because
  // the group refers to its members by name.
  const lines = Array.from({ length: 5000 }, (_, i) => ({ ...panel.lines[0]!, name: `🇭🇰 香港 ${i}` }));
  const profile = writeYaml({
    proxies: proxiesOf(lines),
    'proxy-groups': [
      { name: 'Large', type: 'select', url: delayTestUrl, proxies: lines.map(({ name }) => name) },
    ],
    rules: ['MATCH,Large'],
  });
  // Replaced before the page opens, so that this page receives the large profile.
  panel.respond(subscriptionPath(panel), 200, subscriptionDocument(panel.data.key, profile));
  const page = await openPage(url);
  await page.getByRole('button', { name: '当前分组：Large' }).click();
  await page.getByRole('button', { name: '测延迟' }).click();
  // Not earlier: Playwright scrolls a button into view, which would interrupt the slide between the tabs.
  await page.emulateMedia({ reducedMotion: 'no-preference' });
  // The pattern rejects a count of 0, so scrolling starts after the first result: 1/5000 matches,
  // 0/5000 does not. The handle stays on this button when its label changes later.
  const testButton = await page.getByRole('button', { name: /测速中 [1-9]\d*\/5000/ }).elementHandle();
  const list = await page.getByRole('group', { name: 'Large' }).elementHandle();
  // The button tells the scrolling when to stop: the pass ends at the bottom of the list or when
  // the button loses `aria-busy`. A pass of fewer than 100 frames throws instead of giving a
  // figure.
  return longFramePercent(list!, testButton!);
}
