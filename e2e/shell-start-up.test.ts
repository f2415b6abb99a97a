/** Starts of a branded app that differ from the usual one: without the shell, and without its provider. */
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { startLines, testSiteUrl } from '../sample/lines.ts';
import { lineNames } from '../sample/provider.ts';
import { closeBrowser, skipUntilVisible } from '../testing/open-page.ts';
import { startPanel } from '../testing/panel/start-panel.ts';
import { fetchBy, freePort } from '../testing/servers.ts';
import { startHost } from '../testing/start-host.ts';
import { newDataFolder } from './new-data-folder.ts';
import { ShellUser } from './shell-user.ts';

// Holds two independent tests, each with its own panel and host, which `onTestFinished` stops even
// after a failure; the browser is shared. The first switches the shell off and looks for the base
// page together with a request from the panel module. The second signs in once, stops both host
// and panel, and starts again on the same folder, so what it then shows and connects with must
// come from there.
afterAll(closeBrowser);

test('with the shell off, the panel module runs under the base home page', async () => {
  const panel = await startPanel();
  onTestFinished(() => panel.stop());
  const host = await startHost({ brand: { ...panel.brand, SHELL_ENABLED: 'false' } });
  onTestFinished(() => host.stop());
  const user = await ShellUser.open(host.address);

  await user.tap('同意并开始');
  await user.inReach(user.page.getByRole('heading', { name: 'Dashboard' })).waitFor();
  await panel.arrival('/bootstrap.json');
  // Asked after the heading has appeared, as a count does not wait and would be zero on a page
  // still loading.
  expect(await user.page.getByText('登录解锁全部功能').count()).toBe(0);
  expect(user.pageErrors).toEqual([]);
});

test('with the provider stopped, the app opens from its cache and the last profile connects', async () => {
  const [panel, lines, port] = await Promise.all([startPanel(), startLines(lineNames), freePort()]);
  // The subscription names lines that outlive the panel.
  const ownLines = panel.lines;
  panel.lines = lines;
  let host = await startHost({ brand: panel.brand, folder: await newDataFolder(port) });
  // Reads `host` when the test ends, so it stops the second host once that has replaced the first.
  onTestFinished(async () => {
    await host.stop();
    await panel.stop();
    for (const line of lines) line.stop();
  });
  const before = await ShellUser.open(host.address);
  await before.tap('同意并开始');
  await before.signIn('anna@example.com', 'password');
  await before.page.close();
  await host.kill();
  // Gives the panel its own lines back before it stops, so the ones in the subscription keep
  // running for the request below.
  panel.lines = ownLines;
  await panel.stop();

  host = await startHost({ brand: panel.brand, folder: host.folder });
  const user = await ShellUser.open(host.address);
  await user.see('当前分组：');
  await user.connect();
  await vi.waitFor(async () =>
    expect(await fetchBy('http', port, testSiteUrl)).toMatch(/^200 This request left by/),
  );
  await user.goTo('我的');
  await skipUntilVisible(user.text('账号信息加载失败'));
  expect(user.pageErrors).toEqual([]);
});
