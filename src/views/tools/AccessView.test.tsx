/*
 * Drives the access page in a browser and compares the rows on screen with the stored VPN setting.
 * Both tests change the page's working copy first, then check what reaches the store after saving
 * or leaving. The first follows ticking, searching and row order; the second follows bulk
 * selection, including a failed lookup and untidy clipboard text. Spies are restored after each
 * test so that a mocked lookup or clipboard cannot leak into the next one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { hostForEachTest } from '../../../testing/component-host.ts';
import { app as nativeApp } from '../../native/app.ts';
import { vpnSettingProvider } from '../../providers/settings.ts';
import { showPage } from '../../../testing/show-page.tsx';
import { AccessView } from './AccessView.tsx';

hostForEachTest();
afterEach(() => vi.restoreAllMocks());

const button = (name: string) => page.getByRole('button', { name, exact: true });
const app = (name: string) => page.getByRole('checkbox', { name });
const choose = async (...names: string[]) => {
  await button('Show menu').click();
  for (const name of names) await page.getByRole('menuitem', { name }).click();
};
/**
 * A row's text is the label directly followed by the package name, so cutting at "org." leaves the
 * label. The rows come in document order, which lets the tests compare sorting.
 */
const shownApps = () =>
  page
    .getByRole('listitem')
    .elements()
    .map((row) => row.textContent.split('org.')[0]);

test('the selection takes effect on save, and selecting does not reorder the rows', async () => {
  const { store, navigator, closed } = await showPage(<AccessView />);
  const stored = () => store.get(vpnSettingProvider).accessControlProps;
  await app('Maps').click();
  // Maps is ticked but keeps its place, because the order was captured before the tick.
  expect(shownApps()).toEqual(['Browser', 'Mail', 'Maps', 'Music', 'Pay', 'Video']);
  expect(stored().rejectList).toEqual([]);
  await button('Save').click();
  expect(stored().rejectList).toEqual(['org.example.maps']);
  await expect.element(button('Save')).not.toBeInTheDocument();

  await choose('Search');
  await page.getByRole('textbox', { name: 'Search' }).fill('MA');
  // The new query captures the selection again, so the ticked Maps now precedes Mail. The match
  // ignores case.
  await expect.poll(shownApps).toEqual(['Maps', 'Mail']);
  await button('Select all').click();
  await expect.element(app('Mail')).toBeChecked();
  await expect.element(button('Cancel select all')).toBeVisible();

  navigator.back();
  // Going back ends the search. That changes the query as well, so both ticked apps move to the
  // top.
  await expect.poll(shownApps).toEqual(['Mail', 'Maps', 'Browser', 'Music', 'Pay', 'Video']);
  navigator.back();
  await button('Cancel').click();
  await closed;
  // Declining to save still leaves the page, and Mail, ticked after the save, is dropped.
  expect(stored().rejectList).toEqual(['org.example.maps']);
});

test('apps are selected automatically or from the clipboard, and can be saved when leaving', async () => {
  const { store, navigator, closed } = await showPage(<AccessView />);
  await expect.element(app('Mail')).toBeVisible();
  await choose('Turn On');
  await choose('Action', 'Intelligent selection');
  await expect.element(app('Pay')).toBeChecked();
  vi.spyOn(nativeApp, 'getChinaPackageNames').mockRejectedValue(new Error('No list'));
  await choose('Action', 'Intelligent selection');
  await expect.element(page.getByText('No list')).toBeVisible();
  await button('Confirm').click();
  // The selection survives the failure.
  const write = vi.spyOn(window.navigator.clipboard, 'writeText').mockResolvedValue();
  await choose('Action', 'Export clipboard');
  expect(write).toHaveBeenCalledWith('org.example.pay\norg.example.video');

  // The text has Windows line breaks, a duplicate and a package that is not installed. Only one
  // entry for Mail may reach the saved list.
  vi.spyOn(window.navigator.clipboard, 'readText').mockResolvedValue(
    'org.example.mail\r\norg.gone\r\norg.example.mail\r\n',
  );
  await choose('Action', 'Clipboard import');
  await expect.element(app('Mail')).toBeChecked();
  await expect.element(app('Pay')).not.toBeChecked();
  navigator.back();
  await button('Confirm').click();
  await closed;
  expect(store.get(vpnSettingProvider).accessControlProps).toMatchObject({
    enable: true,
    rejectList: ['org.example.mail'],
    acceptList: expect.arrayContaining(['org.example.browser', 'org.example.mail']),
  });
});
