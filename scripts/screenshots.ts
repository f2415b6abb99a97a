/** `npm run screenshots`: takes the README's screenshots of the real app. */
import type { Page } from 'playwright-core';
import { testSiteUrl } from '../sample/lines.ts';
import { closeBrowser, openPage } from '../testing/open-page.ts';
import { fetchBy, freePort } from '../testing/servers.ts';
import { newDataFolder } from '../e2e/new-data-folder.ts';
import { startHost, type HostOptions, type TestHost } from '../testing/start-host.ts';

/**
 * Walks through the running app twice, first with the sample brand in light mode and then without
 * a brand in dark mode, and writes four PNG files. `inApp` starts a host and a page for each walk
 * and hands them over as this object, `shell` and `base` do the clicking, and `save` takes each
 * picture. Buttons are found by their visible names, so renaming one in the app breaks the walk
 * here.
 */
interface App {
  host: TestHost;
  page: Page;
  press(this: void, name: string | RegExp): Promise<void>;
  /** Sends requests through the proxy for a while, so that there is a speed to show. */
  browse(this: void): Promise<void>;
}

/**
 * The same port goes into the new data folder and to `browse`, whose requests must reach the proxy
 * of this host.
 */
async function inApp(options: HostOptions, isDark: boolean, work: (app: App) => Promise<void>) {
  const port = await freePort();
  const host = await startHost({ ...options, folder: await newDataFolder(port) });
  const page = await openPage(host.address, { width: 390, height: 780, isDark });
  const press = (name: string | RegExp) => page.getByRole('button', { name }).first().click();
  const browse = async () => {
    // The pauses alone add up to 60 × 40 ms, so traffic flows for at least 2.4 seconds.
    for (let request = 0; request < 60; request++) {
      await fetchBy('http', port, testSiteUrl);
      await page.waitForTimeout(40);
    }
  };
  // The host is stopped even when `work` fails, and the failure still reaches the caller.
  await work({ host, page, press, browse }).finally(() => host.stop());
}

async function save(page: Page, name: string): Promise<void> {
  // Takes the pointer off the button pressed last, which would otherwise be pictured in its hover
  // state.
  await page.mouse.move(0, 0);
  // Transitions have ended by then, and buttons that spend money accept taps.
  await page.waitForTimeout(1500);
  await page.screenshot({ path: `docs/screenshots/${name}.png` });
}

async function shell({ page, press, browse }: App): Promise<void> {
  await press('同意并开始');
  await press('登录解锁全部功能');
  await page.getByLabel('邮箱账号').fill('anna@example.com');
  // Without `exact`, every label that contains 密码 would match.
  await page.getByLabel('密码', { exact: true }).fill('password');
  await page.keyboard.press('Enter');
  await page.getByText('当前分组：').waitFor();
  await press('未连接，点击连接');
  // The button changes its name once connected, so `browse` starts only after that.
  await page.getByRole('button', { name: '已连接，点击断开' }).waitFor();
  await browse();
  await save(page, 'home');
  // A plain string matches any name that contains it; the anchored pattern accepts just this one.
  await press(/^我的$/);
  await page.getByText('标准套餐').waitFor();
  await save(page, 'account');
  await press(/续费/);
  await page.getByText('优惠码').first().waitFor();
  await save(page, 'plan');
}

async function base({ host, page, press, browse }: App): Promise<void> {
  await press('Agree');
  await press('Profiles');
  await press('Add Profile');
  await press(/URL/);
  // The host prints the subscription address, and the group captures it up to the next whitespace.
  // If that line has not been printed, `exec` returns null and the walk ends with an error.
  await page.getByRole('textbox').fill(/Sample subscription: (\S+)/.exec(host.output())![1]!);
  await press('Submit');
  await page.getByRole('button', { name: 'Sample' }).first().waitFor();
  await press('Dashboard');
  await press(/^Start/);
  await page.waitForTimeout(2000);
  await browse();
  await save(page, 'base');
}

try {
  // The walks run one after the other, and the browser is closed once, after both or after a
  // failure.
  await inApp({ brand: 'sample' }, false, shell);
  await inApp({}, true, base);
} finally {
  await closeBrowser();
}
