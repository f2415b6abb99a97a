/*
 * Drives the update dialog through a real navigator and a test panel, from the offer through
 * download and failure to installation or the browser. Every test starts with `offer`, which shows
 * version 33 while the feed already announces 34, so an install can succeed only with data fetched
 * after the dialog opened. Failures come from altered feed fields or from intercepted host calls.
 * The later tests replace the downloader or silence the feed to hold the dialog in its progress
 * step.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { bridge } from '../../../../bridge/client.ts';
import { startComponentPanel } from '../../../../testing/panel/component-panel.ts';
import { showXbPage } from '../../../../testing/panel/show-xb-page.tsx';
import { AppUpdateModel } from '../../../panelkit/api/app-version.ts';
import { XbApkDownloader } from '../../updates/apk-download.ts';
import { updateServiceProvider } from '../../updates/update-check.ts';
import { showXbUpdateDialog } from './open-update.tsx';

const dialog = page.getByRole('dialog', { name: '发现新版本' });
const button = (name: string) => dialog.getByRole('button', { name, exact: true });
/**
 * The element before the dialog is the backdrop. It is clicked directly through the DOM, not at a
 * screen position.
 */
const tapOutside = () => (dialog.element().previousElementSibling as HTMLElement).click();

// Spies on the shared `bridge` object would otherwise carry over into the next test.
afterEach(() => void vi.restoreAllMocks());

/** Offers version 33 without a package; the feed has moved on to 34, with the given fields replaced. */
async function offer({ feed = {}, force = false } = {}) {
  const { store, onPanel } = await startComponentPanel();
  // Otherwise the dialog could get the response of a start-up check that is still in flight.
  await store.get(updateServiceProvider).check();
  // Replaces the whole version entry, so fields from an earlier call do not linger: `announce({})`
  // brings back the default feed.
  const announce = (fields: object) =>
    onPanel((panel, version) => void (panel.data.version = version), {
      version_code: 34,
      version_name: '0.0.3',
      ...fields,
    });
  await announce(feed);
  const { navigator } = await showXbPage(null, { store });
  // Remembers the route under the dialog; the dialog counts as open as long as the top route is a
  // different one.
  const below = navigator.top;
  showXbUpdateDialog(navigator, AppUpdateModel({ versionCode: 33, versionName: '0.0.2', force }));
  await expect.element(dialog).toHaveTextContent('0.0.2 可用');
  return { navigator, onPanel, announce, isOpen: () => navigator.top !== below };
}

/** Replaces the host's response to one kind of call. */
function intercept(name: string, respond: (argument: unknown) => unknown) {
  // Taken before the spy is installed. Looked up later, `bridge.call` would be the mock itself,
  // and every call passed on would recurse without end.
  const call = bridge.call.bind(bridge) as (...args: unknown[]) => Promise<unknown>;
  vi.spyOn(bridge, 'call').mockImplementation(async (...args) =>
    args[0] === name ? respond(args[1]) : call(...args),
  );
}

test('the version that the feed announces now is installed, and the dialog closes', async () => {
  await offer();
  const invoke = vi.spyOn(bridge, 'invoke');
  await button('立即更新').click();
  await expect.element(dialog).not.toBeInTheDocument();
  // Exactly one call: neither a missing install nor a second one would pass.
  expect(invoke.mock.calls.filter(([, method]) => method === 'installApk')).toHaveLength(1);
});

// In each case the first attempt fails at another point: the digest, the connection, the list of
// sources or the local file. All must lead to the same two buttons.
test.for([
  { cause: 'a wrong digest', feed: { sha256: '0'.repeat(64) }, text: '文件校验失败，请重试' },
  { cause: 'no digest', feed: { sha256: '' }, text: '文件校验失败，请重试' },
  {
    cause: 'a dead source',
    feed: { downloads: [{ url: 'http://127.0.0.1:1/a' }] },
    text: '下载失败，网络异常',
  },
  { cause: 'no source', feed: { downloads: [] }, text: '无法打开下载链接，请重试' },
  { cause: 'a file error', failingCall: 'file.delete', text: '下载失败，网络异常' },
])('$cause ends with both buttons, and a retry installs', async ({ feed, failingCall, text }) => {
  const { announce } = await offer({ feed });
  if (failingCall) intercept(failingCall, () => Promise.reject(new Error('Read-only file system')));
  await button('立即更新').click();
  await expect.element(dialog.getByRole('alert')).toHaveTextContent(text);
  await expect.element(button('浏览器下载')).toBeEnabled();

  // Lifts the intercepted file call, and the next line restores the feed. The retry can then
  // succeed only if it asks the feed again instead of reusing the failed data.
  vi.restoreAllMocks();
  await announce({});
  await button('重试').click();
  await expect.element(dialog).not.toBeInTheDocument();
});

test('the dialog stays until the browser has opened a download', async () => {
  // The empty digest makes the install fail, which is what brings up the browser button.
  await offer({ feed: { sha256: '', downloads: [{ url: 'https://a.test/app.apk' }] } });
  // The first attempt to open the browser is refused and later ones succeed, so the dialog must
  // survive one press and close on the next.
  const open = vi.fn().mockReturnValueOnce(false).mockReturnValue(true);
  intercept('phone.open', open);
  await button('立即更新').click();
  await button('浏览器下载').click();
  await expect.element(dialog.getByRole('alert')).toHaveTextContent('无法打开下载链接，请重试');
  await button('浏览器下载').click();
  await expect.element(dialog).not.toBeInTheDocument();
  expect(open).toHaveBeenLastCalledWith('https://a.test/app.apk');
});

test.for([false, true])(
  '"later" and a tap outside are only for optional updates (forced: %s)',
  async (force) => {
    const { navigator, isOpen } = await offer({ force });
    // The "later" button is missing exactly when the update is forced.
    expect(button('以后再说').query() === null).toBe(force);
    tapOutside();
    // After the tap a forced dialog is still open, while an optional one has closed.
    expect(isOpen()).toBe(force);
    // Back always works: the user may need the proxy to reach the download.
    if (force) navigator.back();
    expect(isOpen()).toBe(false);
  },
);

test('a download shows throttled progress, and back cancels it before it closes the dialog', async () => {
  const { navigator, isOpen } = await offer();
  // The fake download settles only when its signal is aborted, so it stays in flight for as long
  // as the test needs.
  const download = vi
    .spyOn(XbApkDownloader, 'download')
    .mockImplementation(
      (_access, { signal }) =>
        new Promise((end) => signal.addEventListener('abort', () => end('networkError'))),
    );
  await button('立即更新').click();
  // Waits for the call itself, since the feed is queried first and the callback below is read from
  // the call's arguments.
  await expect.poll(() => download.mock.calls).toHaveLength(1);
  await expect.element(dialog).toHaveTextContent('正在准备下载…');

  const { onProgress } = download.mock.calls[0]![1];
  // 5,242,880 of 10,485,760 bytes is 50%, or 5.0 of 10.0 MB. The second report follows at once and
  // would read 57% and 5.7 MB; the text must stay at the first one.
  onProgress(5_242_880, 10_485_760);
  onProgress(6_000_000, 10_485_760);
  await expect.element(dialog).toHaveTextContent('50%正在下载 · 5.0 / 10.0 MB');
  // The first "back" only ends the download: the offer returns and the dialog remains on top.
  navigator.back();
  await expect.element(button('以后再说')).toBeEnabled();
  expect(isOpen()).toBe(true);

  await button('立即更新').click();
  await expect.poll(() => download.mock.calls).toHaveLength(2);
  // Closing the routes from outside must abort a running download too, or it would go on without a
  // dialog.
  navigator.closeAll();
  await expect.poll(() => download.mock.calls[1]![1].signal.aborted).toBe(true);
});

test('back also cancels the check that comes before the download', async () => {
  const { navigator, onPanel } = await offer();
  // The feed gives no answer, so the install hangs in its check and the dialog stays at the
  // preparing text.
  await onPanel((panel) => panel.fail('/api/v1/guest/app/version', 'silent'));
  await button('立即更新').click();
  await expect.element(dialog).toHaveTextContent('正在准备下载…');
  navigator.back();
  await expect.element(button('立即更新')).toBeEnabled();
});
