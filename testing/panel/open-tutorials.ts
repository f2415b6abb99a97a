/** Takes the real page of a fresh host to the tutorials, the way a user gets there. */
import type { Page } from 'playwright-core';

export async function openTutorialList(page: Page): Promise<void> {
  await page.getByRole('button', { name: '同意并开始' }).click();
  await page.getByRole('button', { name: '登录解锁全部功能' }).click();
  await page.getByLabel('邮箱账号').fill('anna@example.com');
  await page.getByLabel('密码', { exact: true }).fill('password');
  await page.keyboard.press('Enter');
  await page.getByText('当前分组：').waitFor();
  await page.getByText('我的', { exact: true }).click();
  await page.getByRole('button', { name: '使用教程' }).click();
  await page.getByRole('button', { name: '安卓教程' }).waitFor();
}

/** Taps until the page opens: within half a second of the last page, a tap counts as a double tap. */
export async function openTutorial(page: Page): Promise<void> {
  const row = await page.getByRole('button', { name: '安卓教程' }).elementHandle();
  await page.waitForFunction(
    (button) => {
      if (button!.closest('[inert]')) return true;
      (button as HTMLElement).click();
      return false;
    },
    row,
    { polling: 200 },
  );
}
