/*
 * Drives one `XbLoadedView` through a failed first load, a retry by button and a successful second
 * load, and checks what the page shows at each stage. Both loads are promises that the test
 * settles by hand, so a stage lasts until its assertion has seen it.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { hostForEachTest } from '../../../testing/component-host.ts';
import { showXbPage } from '../../../testing/panel/show-xb-page.tsx';
import { loaded } from '../../common/atoms.ts';
import { deferred } from '../../common/timing.ts';
import { XbLoadedView } from './XbAsyncView.tsx';

hostForEachTest();

test.each([
  ['a panel error shows its own text', { $kind: 'XbServer', message: '维护中' }, '维护中'],
  ['any other error shows the fallback', new Error('internal detail'), '加载失败'],
])('skeleton, failure, banner during the retry, data: %s', async (_, error, text) => {
  const [first, second] = [deferred<string>(), deferred<string>()];
  // The load on mount gets `first`, and the one started by the retry button gets `second`.
  const source = loaded<string>(vi.fn().mockReturnValueOnce(first.promise).mockReturnValue(second.promise));
  await showXbPage(
    <XbLoadedView source={source} errorFallback="加载失败" skeleton="list" hasReloadBanner>
      {(value) => <p>{value}</p>}
    </XbLoadedView>,
  );
  await expect.element(page.getByRole('progressbar')).toBeVisible();
  first.reject(error);
  await expect.element(page.getByRole('alert')).toHaveTextContent(text);
  await page.getByRole('button', { name: '重试' }).click();
  await expect.element(page.getByText('正在刷新服务，请稍候…')).toBeVisible();
  second.resolve('three orders');
  await expect.element(page.getByText('three orders')).toBeVisible();
});
