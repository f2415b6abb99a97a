/*
 * Runs the about page against a test panel whose version feed is set per case, and checks what a
 * press on the update button shows. The start-up check is finished first, so a changed feed
 * affects only the check under test. One further test holds a response back until the page has
 * been closed.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { startComponentPanel } from '../../../../testing/panel/component-panel.ts';
import { showXbPage } from '../../../../testing/panel/show-xb-page.tsx';
import { updateServiceProvider } from '../../updates/update-check.ts';
import { XbAboutPage } from './XbAboutPage.tsx';

const feedPath = '/api/v1/guest/app/version';
const checkButton = page.getByRole('button', { name: '检查更新' });

async function showAbout() {
  const { store, onPanel } = await startComponentPanel();
  // Joins the start-up check, so that the test's check is a request of its own.
  await store.get(updateServiceProvider).check();
  return { onPanel, ...(await showXbPage(<XbAboutPage />, { store })) };
}

// Code 32 counts as current and 33 as newer. The 403 case carries the newer code too, to show that
// a refused response is not read as an update.
test.for([
  { status: 200, code: 32, texts: ['已是最新版本 ✓'] },
  { status: 200, code: 33, texts: ['有新版本啦', '发现新版本'] },
  { status: 403, code: 33, texts: ['检查失败，请稍后重试'] },
])('status $status with version $code shows $texts', async ({ status, code, texts }) => {
  const { onPanel } = await showAbout();
  await onPanel(
    (panel, feed) => panel.respond(feed.path, feed.status, { data: { version_code: feed.code } }),
    {
      path: feedPath,
      status,
      code,
    },
  );
  await checkButton.click();
  for (const text of texts) await expect.element(page.getByText(text)).toBeVisible();
  // Checks the absence as well: the notice on the page must be missing in the cases that do not
  // list it.
  expect(page.getByText('有新版本啦').query() !== null).toBe(texts.includes('有新版本啦'));
});

test('a check that ends after the page was closed shows nothing', async () => {
  const { onPanel, navigator, store } = await showAbout();
  await onPanel((panel, path) => panel.fail(path, 'silent', 1), feedPath);
  await checkButton.click();
  // The disabled button shows that the request is under way before the page is closed.
  await expect.element(checkButton).toBeDisabled();
  // Joins the check that the button started, which gives the test a promise to wait for.
  const finished = store.get(updateServiceProvider).check();
  navigator.back();
  await expect.element(checkButton).not.toBeInTheDocument();
  await onPanel((panel) => panel.release());
  await finished;
  // Leaves one frame in which a wrongly shown toast would be drawn.
  await new Promise(requestAnimationFrame);
  expect(page.getByText('已是最新版本').query()).toBeNull();
});
