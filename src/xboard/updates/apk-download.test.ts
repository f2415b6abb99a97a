/*
 * Downloads packages from a local site whose paths each stand for one way a source can behave, and
 * hands them to a test host for saving and installing. All tests share the site and the host. The
 * list `site.hosts` is emptied before each test, so its length tells how many requests that test
 * made.
 */
import { createHash } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { bridge } from '../../../bridge/client.ts';
import { startSite, type TestServer } from '../../../testing/servers.ts';
import { connectHost, type TestHost } from '../../../testing/start-host.ts';
import { appPath } from '../../common/app-path.ts';
import { newStore } from '../../common/atoms.ts';
import { XbApkDownloader } from './apk-download.ts';

const content = Buffer.alloc(300_000, 'package');
const digest = createHash('sha256').update(content).digest('hex');

let host: TestHost;
let site: TestServer;
beforeAll(async () => {
  host = await connectHost();
  site = await startSite(({ url }, response) => {
    // Every response announces the full length, so a connection closed after 1000 bytes counts as
    // a failed source and not as a shorter file.
    response.writeHead(url === '/missing' ? 404 : 200, { 'Content-Length': content.length });
    if (url === '/broken') response.write(content.subarray(0, 1000), () => response.destroy());
    else if (url === '/other') response.end(content.toReversed());
    else if (url === '/stalled') response.write(content.subarray(0, 1000));
    else if (url === '/paused')
      response.write(content.subarray(0, 1000), () =>
        setTimeout(() => response.end(content.subarray(1000)), 600),
      );
    else response.end(content);
  });
});
beforeEach(() => void (site.hosts.length = 0));
afterAll(async () => {
  site.stop();
  await host.stop();
});

type Download = Parameters<typeof XbApkDownloader.download>[1];
const download = (paths: string[], part: Partial<Download> = {}) =>
  XbApkDownloader.download(newStore(), {
    urls: paths.map((path) => `http://127.0.0.1:${site.port}${path}`),
    sha256: digest,
    signal: new AbortController().signal,
    onProgress() {},
    ...part,
  });
const saved = () => bridge.call('file.read', `${appPath.temporary}/update/update.apk`);

test('the first source that delivers the announced package is used', async () => {
  let progress: number[] = [];
  // The digest is accepted in capitals as well. Only the last progress report is kept, and it must
  // show the whole file.
  const part = { sha256: digest.toUpperCase(), onProgress: (...now: number[]) => void (progress = now) };
  expect(await download(['/missing', '/other', '/broken', '/good', '/unused'], part)).toBe('success');
  expect(site.hosts).toHaveLength(4);
  expect(progress).toEqual([content.length, content.length]);
  expect(content.equals((await saved())!)).toBe(true);
  await expect.poll(() => host.output()).toContain('would install');
});

// Empty, too short, 64 characters that are not hexadecimal, and one digit too many: each is
// refused before a request is made.
test.each(['', 'abc', 'g'.repeat(64), `${digest}0`])('the digest %j downloads nothing', async (sha256) => {
  expect(await download(['/good'], { sha256 })).toBe('hashMismatch');
  expect(site.hosts).toEqual([]);
});

// A wrong digest remains the result even when a later source breaks off. Only when no source
// delivers a whole file is it a network error.
test.each([
  ['hashMismatch', ['/other', '/broken']],
  ['networkError', ['/missing', '/broken']],
])('%s leaves no package, not even an earlier one', async (result, paths) => {
  // Puts a valid package in place first, so that the null below proves its removal.
  await download(['/good']);
  expect(await download(paths)).toBe(result);
  expect(await saved()).toBeNull();
});

test('a download goes on after a pause of a minute', async () => {
  // Minutes are 0.6 seconds here.
  const send = bridge.fetch.bind(bridge);
  const faster = vi.spyOn(bridge, 'fetch').mockImplementation((request, signal) => {
    // The limit of 300,000 ms becomes 3000, which the site's pause of 600 ms stays within.
    const timeouts = { ...request.timeouts, idle: request.timeouts.idle / 100 };
    return send({ ...request, timeouts }, signal);
  });
  onTestFinished(() => faster.mockRestore());
  expect(await download(['/paused'])).toBe('success');
});

test('an abort closes the connection and tries no other source', async () => {
  const controller = new AbortController();
  // The first chunk triggers the abort, so it strikes in the middle of a body.
  const part = { signal: controller.signal, onProgress: () => controller.abort() };
  expect(await download(['/stalled', '/good'], part)).toBe('networkError');
  expect(site.hosts).toHaveLength(1);
  await expect.poll(() => site.sockets.size).toBe(0);
});

test('an installer that rejects the package is reported', async () => {
  // The digest matches in this test, so the installer's refusal is all that can fail.
  await writeFile(join(host.folder, 'phone.json'), '{ "installApk": "refuse" }');
  expect(await download(['/good'])).toBe('installFailed');
});
