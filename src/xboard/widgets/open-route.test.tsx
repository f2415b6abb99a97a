/*
 * The tests open pages, sheets and dialogs on a navigator that showXbPage mounts, in a real
 * browser and with a host per test. They check what a user sees and how many routes are open,
 * because a dropped or duplicate route may not show on screen. A call's promise settles when its
 * route closes, so tests start calls with `void` or keep the promise, then act on the route.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { hostForEachTest } from '../../../testing/component-host.ts';
import { showXbPage } from '../../../testing/panel/show-xb-page.tsx';
import type { Navigator, Route } from '../../navigation/navigator.ts';
import type { XbContent } from './open-route.tsx';
import { pushXbPage, XbBrandScaffold } from './XbBrandScaffold.tsx';
import { showXbConfirm } from './XbConfirm.tsx';
import { showXbDialog } from './XbDialog.tsx';
import { showXbSheet } from './XbSheet.tsx';

hostForEachTest();
// Runs after a failed test too, so a frozen clock cannot leak into the next one.
afterEach(() => void vi.useRealTimers());

const titled = (title: string) => <XbBrandScaffold title={title}>{null}</XbBrandScaffold>;
const openCount = (navigator: Navigator) => navigator.routes.get().filter((route) => route.isOpen).length;
const heading = (name: string) => page.getByRole('heading', { name });

test('a double tap opens one page, and a clock that is set back does not block the next', async () => {
  const { navigator } = await showXbPage(titled('Home'));
  // setTimeout stays real, so rendering and the polling of `expect.element` go on.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  void pushXbPage(navigator, titled('First'));
  // The second push comes 499 ms after the first and is dropped. One more millisecond makes 500,
  // and the third is let through.
  vi.advanceTimersByTime(499);
  expect(await pushXbPage(navigator, titled('Double'))).toBeUndefined();
  vi.advanceTimersByTime(1);
  // This moves Date but not performance.now(). A wait measured with Date would see about -599,500
  // ms gone by and keep blocking.
  vi.setSystemTime(Date.now() - 600_000);
  void pushXbPage(navigator, titled('Second'));
  // Home, First and Second.
  expect(openCount(navigator)).toBe(3);
});

test('a replacing push replaces the given page, not the top one, and opens nothing once that page is closed', async () => {
  const { navigator } = await showXbPage(titled('Plan'));
  // Taken now, because `top` is another route after the next push.
  const plan = navigator.top as Route;
  void pushXbPage(navigator, titled('Terms'));
  void pushXbPage(navigator, titled('Payment'), { replace: plan });
  // The push of Payment has closed Plan, so this resolves at once. Had Late opened, the await
  // would hang.
  await pushXbPage(navigator, titled('Late'), { replace: plan });

  await expect.element(heading('Payment')).toBeVisible();
  await expect.element(heading('Plan')).not.toBeInTheDocument();
  navigator.back();
  await expect.element(heading('Terms')).toBeVisible();
  // Only Terms is left: Payment took the place of Plan beneath it and was closed by `back`.
  expect(openCount(navigator)).toBe(1);
});

test('a double tap while a sheet is loading opens it once', async () => {
  const { navigator } = await showXbPage(titled('Home'));
  // Has to be a function, since an element skips the loading step.
  const load = async () => <h2>Sheet</h2>;
  void showXbSheet(navigator, load);
  void showXbSheet(navigator, load);
  await expect.element(heading('Sheet')).toBeVisible();
  expect(openCount(navigator)).toBe(2);
});

function Broken(): never {
  throw new Error('broken view');
}
const broken = <Broken />;

// The first two fail while rendering, the third before its route opens. LoadFailure rethrows that
// error during rendering, so it reaches the same boundary.
test.each<[string, (navigator: Navigator, content: XbContent) => Promise<unknown>, XbContent]>([
  ['page that throws', pushXbPage, broken],
  ['dialog that throws', showXbDialog, broken],
  ['sheet that cannot be loaded', showXbSheet, () => Promise.reject(new Error('no chunk'))],
])('a %s shows the notice and the app goes on', async (_, open, content) => {
  const { navigator } = await showXbPage(titled('Home'));
  void open(navigator, content);
  await expect.element(heading('页面出错了')).toBeVisible();
  navigator.back();
  await expect.element(heading('页面出错了')).not.toBeInTheDocument();
  await expect.element(heading('Home')).toBeVisible();
});

test.each([
  [599, 'bottomSheet'],
  [600, 'dialog'],
])('at %i px a sheet is a %s, and content that is too tall scrolls', async (width, surface) => {
  // The button starts 900 px down in a window 400 px high, so the click needs content that
  // scrolls.
  await page.viewport(width, 400);
  const { navigator } = await showXbPage(titled('Home'));
  const closed = showXbSheet(
    navigator,
    <div style={{ paddingTop: 900 }}>
      <button onClick={() => (navigator.top as Route).close('done')}>Last</button>
    </div>,
  );
  // Can be read without waiting, since an element needs no loading and its route is pushed within
  // the call.
  expect((navigator.top as Route).options.surface).toBe(surface);
  await page.getByRole('button', { name: 'Last' }).click();
  expect(await closed).toBe('done');
});

test.each([
  ['退出', true],
  ['取消', false],
  [null, false],
])('a confirmation closed by %s resolves with %s', async (button, expected) => {
  const { navigator } = await showXbPage(titled('Home'));
  const answer = showXbConfirm(navigator, { title: '请确认', message: '确定吗？', confirmLabel: '退出' });
  await expect.element(page.getByRole('dialog', { name: '请确认' })).toBeVisible();
  if (button) await page.getByRole('button', { name: button }).click();
  else navigator.back();
  // Going back must give false, not undefined.
  expect(await answer).toBe(expected);
});
