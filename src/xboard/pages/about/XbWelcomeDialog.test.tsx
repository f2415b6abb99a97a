/*
 * Checks in a real page which answer the first-run dialog resolves to. Each case taps the element
 * in front of the dialog, reads one legal page and comes back, and only then makes the choice that
 * has to settle the promise.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { startComponentPanel } from '../../../../testing/panel/component-panel.ts';
import { showXbPage } from '../../../../testing/panel/show-xb-page.tsx';
import { showXbWelcomeDialog } from './XbWelcomeDialog.tsx';

const dialog = page.getByRole('dialog', { name: '欢迎使用' });
const button = (name: string) => dialog.getByRole('button', { name, exact: true });

test.for([
  { link: '用户协议', section: '七、争议解决', choice: '同意并开始', agreed: true },
  { link: '隐私政策', section: '五、数据保留', choice: '退出', agreed: false },
  { link: '隐私政策', section: '五、数据保留', choice: 'back', agreed: false },
])(
  'a tap outside and reading $link decide nothing; $choice does',
  async ({ link, section, choice, agreed }) => {
    const { navigator } = await showXbPage(null, await startComponentPanel());
    const decision = showXbWelcomeDialog(navigator);
    await expect.element(dialog).toBeVisible();
    (dialog.element().previousElementSibling as HTMLElement).click();
    await button(link).click();
    await expect.element(page.getByRole('heading', { name: section })).toBeVisible();
    // Leaves the legal page only; the dialog underneath is still waiting for its answer.
    navigator.back();

    // With the legal page gone, one more step back closes the dialog itself.
    if (choice === 'back') navigator.back();
    else await button(choice).click();
    expect(await decision).toBe(agreed);
  },
);
