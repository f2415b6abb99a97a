/** The first minute of the README, through the real start command. */
import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { closeBrowser, openPage } from '../testing/open-page.ts';
import { fetchBy, freePort } from '../testing/servers.ts';
import { runStartCommand } from '../testing/start-command.ts';
import { newDataFolder } from './new-data-folder.ts';

afterAll(closeBrowser);

/**
 * Starts the command on a fresh data folder made for a free port and returns helpers bound to that
 * page and port. It must be called inside a running test, because the cleanup is registered with
 * onTestFinished.
 */
async function start(...options: string[]) {
  const port = await freePort();
  const folder = await newDataFolder(port);
  const command = await runStartCommand(folder, options, {
    // Its build must not replace the one that the other tests are using.
    LUMVANE_DIST: join(process.env.LUMVANE_DIST ?? 'dist', 'start-command'),
    NODE_OPTIONS: `--require ${JSON.stringify(resolve('testing/no-network.cjs'))}`,
  });
  // Registered before the page opens, so a failure there still ends the command. The folder goes
  // only after the stop has been awaited.
  onTestFinished(async () => {
    await command.stop();
    await rm(folder, { recursive: true, force: true });
  });
  const page = await openPage(command.address);
  // The output is read once, here, so text printed later is not in it.
  return {
    page,
    output: command.output(),
    press: (name: string | RegExp) => page.getByRole('button', { name }).click(),
    // Asks through the proxy port again and again, since a request sent right after the button
    // press can come before the line is up.
    expectLine: (name: RegExp) =>
      vi.waitFor(async () => expect(await fetchBy('http', port, 'http://sample.test/')).toMatch(name)),
  };
}

// With a developer's own brand.env the command starts that brand instead of the sample.
test.skipIf(existsSync('brand.env'))(
  'npm start: the printed account connects through a sample line',
  async () => {
    const { page, output, press, expectLine } = await start();
    // Without a match both values are empty strings, and the test fails later, at the sign-in.
    const [, email = '', password = ''] = /plan: (\S+), password: (\S+)/.exec(output) ?? [];
    await press('同意并开始');
    await press('登录解锁全部功能');
    await page.getByLabel('邮箱账号').fill(email);
    // Without exact, the label would also match longer ones that contain it, and fill refuses more
    // than one match.
    await page.getByLabel('密码', { exact: true }).fill(password);
    await page.keyboard.press('Enter');
    await page.getByText('当前分组：').waitFor();
    await press('未连接，点击连接');
    await expectLine(/left by .*(香港|日本)/);

    const notices = await (
      await page.request.get(new URL('/third-party-notices.txt', page.url()).href)
    ).text();
    for (const notice of ['CC BY 4.0', '@fontsource-variable/noto-sans-sc', 'react-dom'])
      expect(notices).toContain(notice);
  },
);

test('npm start -- --base: the printed subscription connects through a sample line', async () => {
  const { page, output, press, expectLine } = await start('--base');
  await press('Agree');
  await press('Profiles');
  await press('Add Profile');
  await press(/URL/);
  await page.getByRole('textbox').fill(/Sample subscription: (\S+)/.exec(output)![1]!);
  await press('Submit');
  await page.getByRole('button', { name: 'Sample' }).first().waitFor();
  await press('Dashboard');
  await press(/^Start/);
  await expectLine(/left by Sample/);
});

test('options that npm keeps for itself, because no -- stands before them, end the command', async () => {
  const options = ['--base', '--brand=brand.env', '--home=data', '--home=', '--port=7000'];
  // Without the error, --help would end it with success.
  const start = (option: string) => promisify(execFile)('npm', ['start', option, '--', '--help']);
  // The promisified execFile rejects on a non-zero exit code and attaches stderr to the error.
  // allSettled keeps the results in the order of the options, which the comparison below relies
  // on.
  const results = await Promise.allSettled(options.map(start));
  expect(results).toEqual(
    options.map((option) => {
      // Only the name is expected, without its value: both --home=data and --home= give --home.
      const stderr = expect.stringContaining(`npm has kept ${option.split('=')[0]} for itself`) as string;
      return { status: 'rejected', reason: expect.objectContaining({ stderr }) as object };
    }),
  );
});
