/*
 * Runs the browser side of the phone functions against a real host. The page script is built once,
 * in memory, and `openParts` serves it in place of the app's own scripts, so that a test can call
 * the parts through `page.evaluate`. Each test starts with a new host in `host`; a test that
 * restarts it stores the new one in the same variable, because the cleanup stops whatever is there
 * at the end. The last test takes its cases from `absences`, which end the host in different ways
 * while a page stays open.
 */
import { cp, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { build, type Rollup } from 'vite';
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { closeBrowser, newContext, skipUntilVisible } from '../testing/open-page.ts';
import type { Parts } from './phone-screen.page.ts';
import { startHost, type TestHost } from '../testing/start-host.ts';

declare const { bridge, app, picker, showHostNotices }: Parts;

let script: string;
beforeAll(async () => {
  const output = (await build({
    configFile: false,
    logLevel: 'error',
    build: {
      write: false,
      minify: false,
      target: 'es2023',
      rollupOptions: { input: 'e2e/phone-screen.page.ts', output: { format: 'es', codeSplitting: false } },
    },
  })) as Rollup.RollupOutput;
  // Nothing is written to disk, and with code splitting off the whole script is in the first
  // output chunk.
  script = output.output[0].code;
});
afterAll(closeBrowser);

let host: TestHost;
// `void` drops the assigned host, as Vitest looks at what this callback returns and would call a
// function as cleanup.
beforeEach(async () => void (host = await startHost()));
afterEach(() => host.stop());

/** The host's page with the parts under test in place of the app. */
async function openParts(address = host.address): Promise<Page> {
  const page = await (await newContext({ hasClock: true })).newPage();
  // Left open, it would keep reconnecting and take over the next host that gets the same port.
  onTestFinished(() => page.context().close());
  // The route has to be in place before `goto`, or the page would already have loaded the host's
  // own scripts. Whatever script the page asks for under `assets`, it gets the bundle.
  await page.route('**/assets/*.js', (route) =>
    route.fulfill({ contentType: 'text/javascript', body: script }),
  );
  await page.goto(address);
  // `showHostNotices` is the last key of the assigned object, so once it is there, the other
  // globals are too.
  await page.waitForFunction(() => 'showHostNotices' in globalThis);
  return page;
}

test('in the background the app is hidden behind its icon, and gets visibilitychange events', async () => {
  const page = await openParts();
  // The array stays in the page and only a handle comes back, so `jsonValue` can read at the end
  // what the listener has added since.
  const states = await page.evaluateHandle(() => {
    const received: string[] = [];
    document.addEventListener('visibilitychange', () => received.push(document.visibilityState));
    return received;
  });
  // Two calls in a row, yet the list at the end has a single "hidden": going to the background
  // twice is one change.
  expect(await page.evaluate(async () => [await app.moveTaskToBack(), await app.moveTaskToBack()])).toEqual([
    true,
    true,
  ]);
  await page.evaluate(() => app.tip('Starting VPN...'));
  await page.getByText('Starting VPN...').waitFor();
  await page.getByRole('button', { name: 'Lumvane' }).click();
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
  expect(await states.jsonValue()).toEqual(['hidden', 'visible']);
});

test("the device's settings open in a new tab", async () => {
  const page = await openParts();
  // Listening starts before the call that opens the tab; otherwise the event could pass before
  // anyone waits for it.
  const opened = page.waitForEvent('popup');
  expect(await page.evaluate(() => app.openAppSettings())).toBe(true);
  const settings = await opened;
  await settings.getByLabel('phone.json').fill('{ "batteryOptimizationDisabled": true }');
  await settings.getByRole('button', { name: 'Save' }).click();
  await settings.getByText('true').waitFor();
  expect(await page.evaluate(() => app.isBatteryOptimizationDisabled())).toBe(true);
});

test('a picked file is copied in chunks, and a saved one ends up in the download folder', async () => {
  const page = await openParts();
  // The pattern is 17 bytes long, so chunks whose size is no multiple of 17 start at different
  // letters. Two neighbouring chunks that were swapped, or one written twice, would therefore fail
  // the comparison.
  const buffer = Buffer.alloc(9_000_000, 'seventeen letters');
  const chooser = page.waitForEvent('filechooser');
  // Not awaited here, since the promise stays open until the file chooser has been answered.
  const picked = page.evaluate(() => picker.pickFile());
  await (await chooser).setFiles({ name: 'Ä.yaml', mimeType: '', buffer });
  const file = await picked;
  expect(file?.name).toBe('Ä.yaml');
  expect((await readFile(file!.path)).equals(buffer)).toBe(true);

  const saved = await page.evaluate((path) => picker.saveFileWithPath('b.yaml', path), file!.path);
  expect((await readFile(saved!)).equals(buffer)).toBe(true);
  // Saving moves the picked copy away, so its path works once. The second save below has to fail
  // for the same reason.
  await expect(readFile(file!.path)).rejects.toThrow('ENOENT');
  const again = page.evaluate((path) => picker.saveFileWithPath('b.yaml', path), file!.path);
  await expect(again).rejects.toThrow('no such file');

  // Without a filechooser listener, the browser cancels the dialog.
  expect(await page.evaluate(() => picker.pickFile())).toBeNull();
});

/** QR codes, with each row of modules as a base-36 number. */
const codes = {
  address:
    'jv9mn a7tq9 ej7fh eiyjh el8il a6ssh jvfy7 21vk i0ooj ctugb e7hjh 9golk hpc8x ml0j jc6kt 4t2d4 gs3ci 26tt jugcx a7qc3 ej7qr ejc0m ekssb a7yr4 jvrd5',
  hello:
    '18n0f mzi9 wp5p wspp wpjx mxc1 18prz 1kw 18696 wgjx cd4e 171e4 91r5 4yx 18p7a mw5a wrde wsfc wr50 mz8c 18qhe',
  none: '0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0',
};

test('an image with a QR code yields its URL, and any other image an error', async () => {
  const page = await openParts();
  const pick = async (code: string) => {
    const picture = await page.evaluate(async (rows) => {
      const size = rows.length;
      const canvas = document.createElement('canvas');
      // Four modules of white margin on each side, at 60 pixels a module: a code with 25 rows
      // gives (25 + 8) * 60 = 1980 pixels.
      canvas.width = canvas.height = (size + 8) * 60;
      const context = canvas.getContext('2d')!;
      context.fillStyle = 'white';
      context.fillRect(0, 0, canvas.width, canvas.height);
      context.fillStyle = 'black';
      // The highest bit of a row is its leftmost module. With 25 rows, x = 0 tests bit 24 and is
      // drawn at pixel 240, and x = 24 tests bit 0 and ends at pixel 1740, which leaves 240 on the
      // right.
      for (const [y, row] of rows.entries())
        for (let x = 0; x < size; x++)
          if (parseInt(row, 36) & (1 << (size - 1 - x))) context.fillRect((x + 4) * 60, (y + 4) * 60, 60, 60);
      return canvas.toDataURL().split(',')[1]!;
    }, code.split(' '));
    const chooser = page.waitForEvent('filechooser');
    // The rejection is turned into its message inside the page, so that a URL and an error can be
    // compared as plain strings.
    const url = page.evaluate(() => picker.pickConfigQrCode().catch((error: Error) => error.message));
    const buffer = Buffer.from(picture, 'base64');
    await (await chooser).setFiles({ name: 'code.png', mimeType: 'image/png', buffer });
    return url;
  };
  expect(await pick(codes.address)).toBe('https://site.test/a');
  expect(await pick(codes.hello)).toBe('Please upload a valid QR code');
  expect(await pick(codes.none)).toBe('Please upload a valid QR code');
});

test('a page replaced by another shows a notice, and can take the host back', async () => {
  // The call gives the promise something to wait for: it resolves only when the host has answered
  // this page.
  const start = () => {
    showHostNotices();
    return bridge.call('phone.connections');
  };
  const first = await openParts();
  await first.evaluate(start);
  const second = await openParts();
  await second.evaluate(start);
  // As while an editor has a text that is not saved.
  await first.evaluate(() => addEventListener('beforeunload', (event) => event.preventDefault()));
  const useHere = first.getByRole('button', { name: 'Use it here' });
  // Dismissing the question about leaving keeps the page where it is, so it has to show that it is
  // outdated instead. The button must be gone then, and only the explicit reload below takes the
  // host back.
  first.once('dialog', (question) => void question.dismiss());
  await useHere.click();
  await skipUntilVisible(first.getByText('This page is outdated'));
  expect(await useHere.isVisible()).toBe(false);
  await first.reload();
  await first.waitForFunction(() => 'showHostNotices' in globalThis);
  expect(await first.evaluate(start)).toEqual(['wifi']);
  await second.getByText('open in another window').waitFor();
});

test('a page shows a notice while the host is down, and resumes when it restarts', async () => {
  const page = await openParts();
  await page.evaluate(() => {
    showHostNotices();
    return bridge.call('phone.connections');
  });
  await host.kill();
  await skipUntilVisible(page.getByText('Lumvane is not running'));
  // Sent while nothing listens on the port. It must stay pending and be answered after the
  // restart, not fail.
  const waiting = page.evaluate(() => bridge.call('phone.connections'));
  // The page only knows its old address, so the new host needs the same port, and the same folder
  // to be its continuation.
  host = await startHost({ folder: host.folder, port: host.port });
  await page.getByText('Lumvane is not running').waitFor({ state: 'detached' });
  // The page's own reconnection must not be taken for a second window.
  expect(await page.getByText('open in another window').count()).toBe(0);
  expect(await waiting).toEqual(['wifi']);
});

/** Each ends the host, and returns options for its next start. */
const absences = {
  restarted: () => host.kill('SIGTERM'),
  // The host in between uses the same folder, but no page writes through it, so the open page may
  // go on.
  async 'killed twice'() {
    await host.kill();
    await (await startHost({ folder: host.folder })).kill();
  },
  // Another page has been connected to the same folder meanwhile, which is enough for a reload
  // even though it wrote nothing.
  async 'used by another page'() {
    await host.kill();
    const other = await startHost({ folder: host.folder });
    const page = await openParts(other.address);
    await page.evaluate(() => bridge.call('phone.connections'));
    await page.context().close();
    await other.kill();
  },
  // Puts the folder back to the state between the writes of "old" and "new", so the page has seen
  // a later state than the disk holds.
  async 'restored from a copy'(copy: string) {
    await host.kill();
    await rm(host.folder, { recursive: true });
    await cp(copy, host.folder, { recursive: true, preserveTimestamps: true });
  },
  async 'given other settings'() {
    await host.kill('SIGTERM');
    await writeFile(join(host.facts.home, 'settings.json'), 'edited');
  },
  async 'replaced by another app'() {
    await host.kill('SIGTERM');
    return { brand: {} };
  },
};

test.each<[keyof typeof absences, boolean]>([
  ['restarted', false],
  ['killed twice', false],
  ['used by another page', true],
  ['restored from a copy', true],
  ['given other settings', true],
  ['replaced by another app', true],
])('after its host was %s, the page reloads before it writes: %s', async (absence, reloads) => {
  const { folder, port, facts } = host;
  const copy = `${folder}-copy`;
  onTestFinished(() => rm(copy, { recursive: true }));
  const page = await openParts();
  const write = (text: string) =>
    page.evaluate((content) => bridge.call('file.write', 'settings.json', content), text);
  await page.evaluate(() => void showHostNotices());
  await write('old');
  // Taken between the two writes, the copy holds "old" while the folder goes on to "new".
  await cp(folder, copy, { recursive: true, preserveTimestamps: true });
  await write('new');
  const options = await absences[absence](copy);
  const stored = () => readFile(join(facts.home, 'settings.json'), 'utf8');
  // Read while the host is down, this is what a reload must leave untouched: "old" after the
  // restored copy, "edited" after the changed settings, and "new" in the other cases.
  const found = await stored();

  // This waits for the host. A reload ends it with an error.
  const isReloaded = write('late').then(
    () => false,
    () => true,
  );
  host = await startHost({ folder, port, ...options });
  // The array is evaluated from left to right, so the file is read after the late write has either
  // succeeded or been cut off. In the first case it holds "late", in the second still `found`.
  expect([await isReloaded, await stored()]).toEqual([reloads, reloads ? found : 'late']);
});
