/*
 * Runs the list and detail pages against a test panel whose answers and data change while a page
 * is open. `onPanel` alters the panel, and the next press or reload must show the change. Between
 * them the tests cover failure, empty content, recovery, sign-out and the view used without a web
 * view.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { host } from '../../../../bridge/client.ts';
import { startComponentPanel } from '../../../../testing/panel/component-panel.ts';
import { showXbPage } from '../../../../testing/panel/show-xb-page.tsx';
import { authStateNotifierProvider } from '../../session/session.ts';
import { TutorialDetailPage } from './TutorialDetailPage.tsx';
import { TutorialListPage } from './TutorialListPage.tsx';

const email = 'anna@example.com';
const button = (name: string) => page.getByRole('button', { name });
const shows = (text: string) => expect.element(page.getByText(text)).toBeVisible();

afterEach(() => vi.restoreAllMocks());

test('the list goes from a failure and from being empty to its tutorials, and a sign-out hides them', async () => {
  const { store, onPanel } = await startComponentPanel({
    email,
    prepare: (panel) => panel.respond('/api/v1/user/knowledge/list', 400, { message: 'No' }),
  });
  await showXbPage(<TutorialListPage />, { store });
  await shows('教程加载失败');
  // The panel answers again, but the article's category no longer belongs to the app, so the retry
  // succeeds with an empty list. Restoring the category below brings the tutorial back.
  await onPanel((panel) => {
    panel.recover();
    panel.data.articles[0]!.category = 'Other';
  });
  await button('重试').click();
  await shows('暂无使用教程');
  await onPanel((panel) => void (panel.data.articles[0]!.category = '官方客户端'));
  await button('刷新').click();
  await button('安卓教程').click();
  // The frame loses `inert` only when its document has reported that it is ready, so this waits
  // for the whole path from the request to the document's script.
  await expect.element(page.getByTitle('教程内容')).not.toHaveAttribute('inert');

  await store.get(authStateNotifierProvider).signOut();
  // The detail page lies on top of the list, and both have to switch to the prompt, hence two
  // matches.
  await expect.poll(() => page.getByText('请先登录').elements()).toHaveLength(2);
  expect(page.getByTitle('教程内容').query()).toBeNull();
});

test('a tutorial that failed loads once the panel recovers, and an empty one can be refreshed', async () => {
  const { store, onPanel } = await startComponentPanel({
    email,
    // The request fails first. The single space matters after the recovery: it is blank once
    // trimmed, so the page must show its empty state and not the reader.
    prepare: (panel) => {
      panel.respond('/api/v1/user/knowledge/fetch', 400, { message: 'No' });
      panel.data.articles[0]!.body = ' ';
    },
  });
  await showXbPage(<TutorialDetailPage id={1n} />, { store });
  await expect.element(button('重试')).toBeVisible();
  // Nothing is pressed between the recovery and the next check, so the page has to load again by
  // itself.
  await onPanel((panel) => panel.recover());
  await shows('教程暂无内容');
  await onPanel((panel) => void (panel.data.articles[0]!.body = 'Text'));
  await button('刷新教程').click();
  await expect.element(page.getByTitle('教程内容')).not.toHaveAttribute('inert');
});

test('a platform without a web view shows the tutorial itself, with its image and copy button', async () => {
  const { store } = await startComponentPanel({
    email,
    // The added button carries a script handler, which the fallback does not run; it must appear
    // disabled, while the app's own copy button works.
    prepare: (panel) => void (panel.data.articles[0]!.body += '<button onclick="other()">Other</button>'),
  });
  // Set before the page is shown, because the reader picks its view from the platform while
  // rendering; 'linux' is not among the web view platforms.
  vi.spyOn(host, 'facts', 'get').mockReturnValue({ ...host.facts, platform: 'linux' });
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  await showXbPage(<TutorialDetailPage id={1n} />, { store });
  await button('复制命令').click();
  await shows('已复制');
  expect(write).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^curl -x /));
  await expect.element(button('Other')).toBeDisabled();
  // `naturalWidth` is 0 until the image has loaded, so the check polls for the real width.
  await expect.poll(() => document.images[0]?.naturalWidth).toBe(600);
});
