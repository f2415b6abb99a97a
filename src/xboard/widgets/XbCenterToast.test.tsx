/*
 * Checks the toast's life through the text of the one status region: replacement, dismissal,
 * expiry, and its independence from the snack bar.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { hostForEachTest } from '../../../testing/component-host.ts';
import { showXbPage } from '../../../testing/panel/show-xb-page.tsx';
import { showXbSnackBar, XbCenterToast } from './XbCenterToast.tsx';

hostForEachTest();

const shown = () => page.getByRole('status').element().textContent;

test('a toast replaces the one before, whose dismiss function then leaves it alone', async () => {
  await showXbPage(null);
  const dismissFirst = XbCenterToast.show('first');
  // Ten minutes, so that only `dismissSecond` can empty the region.
  const dismissSecond = XbCenterToast.show('second', { duration: 600_000 });
  dismissFirst();
  await expect.poll(shown).toBe('second');
  dismissSecond();
  await expect.poll(shown).toBe('');
});

test('a toast leaves after its duration and does not displace the snack bar', async () => {
  await showXbPage(null);
  showXbSnackBar('saved');
  // The region holds both texts until the toast has faded; "saved" alone proves that it went and
  // the snack bar stayed.
  XbCenterToast.show('brief', { duration: 1 });
  await expect.poll(shown).toBe('saved');
});
