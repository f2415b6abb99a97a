/*
 * Drives the settings page in a real browser page, with the app's store behind it, and finds
 * elements by role and visible text as a user would. Failures of the crash-report switch are
 * produced by making single calls to the stored preferences reject.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { startComponentPanel } from '../../../../testing/panel/component-panel.ts';
import { showXbPage } from '../../../../testing/panel/show-xb-page.tsx';
import { preferences } from '../../../native/preferences.ts';
import { XbSettingsPage } from './XbSettingsPage.tsx';

/**
 * A locator searches anew at each use, so one constant serves tests that each render their own
 * page.
 */
const reports = page.getByRole('switch', { name: '崩溃信息上报' });

afterEach(() => vi.restoreAllMocks());

test('each of the nine rows opens its page of the app, and back returns', async () => {
  const { store } = await startComponentPanel();
  const { navigator } = await showXbPage(<XbSettingsPage />, { store });
  const settings = navigator.top;
  const rows = ['请求', '连接', '资源', '主题', '备份与恢复', '访问控制', '基本配置', '进阶配置', '应用程序'];
  for (const title of rows) {
    // The button's name goes on with the subtitle after the title, so only its start is matched.
    await page.getByRole('button', { name: new RegExp(`^${title}`) }).click();
    await expect.element(page.getByRole('heading', { level: 1, name: title })).toBeVisible();
    expect(page.getByRole('alert').query()).toBeNull();
    navigator.back();
    // Compares the entry itself, so the next row is pressed only once the settings page is on top
    // again.
    await expect.poll(() => navigator.top === settings).toBe(true);
  }
});

test('without a crash-report address the switch is off and disabled', async () => {
  const { store } = await startComponentPanel({ brand: { SENTRY_DSN: '' } });
  await showXbPage(<XbSettingsPage />, { store });
  await expect.element(page.getByText('当前版本未配置崩溃信息上报')).toBeVisible();
  await expect.element(reports).toBeDisabled();
  await expect.element(reports).not.toBeChecked();
});

test('the crash-report row recovers from a failed read and a failed save, then waits for a restart', async () => {
  const { store } = await startComponentPanel();
  // Only one read is rejected. The retry then reaches the real store and finds the `false` written
  // on the next line, hence the message that reporting is off.
  vi.spyOn(preferences, 'get').mockRejectedValueOnce(new Error('Unreadable'));
  await preferences.set('xb_sentry_reporting_enabled_v1', false);
  await showXbPage(<XbSettingsPage />, { store });
  await page.getByRole('button', { name: /读取设置失败，点击重试/ }).click();
  await expect.element(page.getByText('已关闭崩溃信息上报')).toBeVisible();

  // Rejects one save, so the switch stays off and the second click below goes through to the real
  // one.
  vi.spyOn(preferences, 'set').mockRejectedValueOnce(new Error('Disk full'));
  await reports.click();
  await expect.element(page.getByText('设置保存失败，请重试')).toBeVisible();
  await expect.element(reports).not.toBeChecked();

  await reports.click();
  await expect.element(page.getByText(/请完全退出后重新打开应用/)).toBeVisible();
  await expect.element(reports).toBeChecked();
  // The change is stored but waits for a restart, so the switch is on and locked at once.
  await expect.element(reports).toBeDisabled();
});
