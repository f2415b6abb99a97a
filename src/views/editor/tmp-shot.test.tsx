/*
 * Renders the editor page with a sample YAML text, once light and once dark, and writes
 * screenshots of the plain page, the search panel and the selection menu. Nothing compares the
 * images; a run fails only if an element is missing or a step cannot be done.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { showPage } from '../show-page.testing.tsx';
import { EditorPage } from './EditorPage.tsx';

const yaml = `# My profile
port: 7890
allow-lan: true
proxies:
  - name: "🇯🇵 Tokyo 01"
    type: ss
    server: tokyo.example.org
    cipher: aes-256-gcm
    a-very-long-key-name: a very long value that goes on and on over the edge of the phone
  - { name: direct, type: direct }
rules:
  - DOMAIN-SUFFIX,example.org,DIRECT
  - MATCH,Proxy
`;
test.each([false, true])('shots %s', async (dark) => {
  // The dark run also enlarges the text, so two runs cover both settings.
  await showPage(<EditorPage title="My profile" content={yaml} languages={['yaml']} onSave={() => {}} />, { theme: { dark, textScale: dark ? 1.4 : 1 } });
  await expect.element(page.getByText('MATCH')).toBeVisible();
  await page.screenshot({ path: `/work/main/dist/prof-shots/editor-${dark}.png` });
  await page.getByRole('button', { name: 'Show menu' }).click();
  await page.getByRole('menuitem', { name: 'Search' }).click();
  await userEvent.keyboard('e');
  await page.screenshot({ path: `/work/main/dist/prof-shots/editor-find-${dark}.png` });
  // Closes the search panel so that it is not in the last picture.
  await userEvent.keyboard('{Escape}');
  await page.getByText('DOMAIN').click({ button: 'right' });
  await page.screenshot({ path: `/work/main/dist/prof-shots/editor-menu-${dark}.png` });
});
