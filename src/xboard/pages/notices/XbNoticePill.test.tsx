/*
 * Follows the pill through its cycle in a browser: it shows while a notice is unread, opens the
 * sheet, goes away once the read marks are stored, and returns if a notice changes or the marks
 * can't be stored.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { startComponentPanel } from '../../../../testing/panel/component-panel.ts';
import { showXbPage } from '../../../../testing/panel/show-xb-page.tsx';
import { preferences } from '../../../native/preferences.ts';
import { noticeStateProvider } from '../../panel/notices.ts';
import { XbNoticePill } from './XbNoticePill.tsx';

/**
 * Locators search anew at each use, so they can be defined before anything is rendered.
 */
const pill = page.getByRole('button', { name: '有新公告' });
const sheet = page.getByRole('dialog', { name: '公告' });

afterEach(() => vi.restoreAllMocks());

test('the pill opens the notices and marks them as read, until one of them is edited', async () => {
  const { store, onPanel } = await startComponentPanel({ email: 'anna@example.com' });
  await showXbPage(<XbNoticePill />, { store });
  await pill.click();
  await expect.element(sheet.getByText('欢迎使用示例服务')).toBeVisible();
  await sheet.getByRole('button', { name: '我知道了' }).click();
  await expect.element(sheet).not.toBeInTheDocument();
  // The pill is also absent while its state is loading. Waiting for 'fulfilled' first makes sure
  // that the next line sees a pill hidden because everything is read.
  await expect.poll(() => store.get(noticeStateProvider).status).toBe('fulfilled');
  await expect.element(pill).not.toBeInTheDocument();

  // A new update time makes a notice that was already read count as unread again.
  await onPanel((panel) => void Object.assign(panel.data.notices[0]!, { updated_at: 4_000_000_000 }));
  // The write reloads the state; the change on the panel alone would not reach the page.
  await store.set(noticeStateProvider);
  await expect.element(pill).toBeVisible();
});

test('the sheet opens even if the read marks cannot be stored, and the pill returns', async () => {
  const { store } = await startComponentPanel({ email: 'anna@example.com' });
  await showXbPage(<XbNoticePill />, { store });
  // Set only after the page is shown, so that storing the read marks is what fails.
  vi.spyOn(preferences, 'set').mockRejectedValue(new Error('Disk full'));
  await pill.click();
  await sheet.getByRole('button', { name: '我知道了' }).click();
  await expect.element(pill).toBeVisible();
});
