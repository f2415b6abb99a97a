/*
 * Exercises the list pages for added rules and excluded SSIDs, together with the permission rows
 * on the SSID page. The tests act on the rendered view and then read the database or the store, so
 * both the order on screen and the stored order matter. Within a test, each expected list follows
 * from the one before it. The last test replaces the native calls with spies and counts them
 * instead of looking at stored data.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { hostForEachTest } from '../../../testing/component-host.ts';
import { newStore } from '../../common/atoms.ts';
import { app } from '../../native/app.ts';
import { wifiSsidManager } from '../../native/wifi-ssid.ts';
import { globalRulesProvider } from '../../providers/database/rules.ts';
import { excludeSSIDsProvider } from '../../providers/settings.ts';
import { showPage } from '../../../testing/show-page.tsx';
import { AddedRulesView } from './AddedRulesView.tsx';
import { OnDemandView } from './OnDemandView.tsx';

hostForEachTest();
// The spies sit on shared module objects, so without this a mocked permission answer would carry
// over into later tests.
afterEach(() => vi.restoreAllMocks());

const button = (name: string) => page.getByRole('button', { name, exact: true });
const field = (name: string) => page.getByRole('textbox', { name });
const box = page.getByRole('checkbox');

const storedRules = async () => ((await globalRulesProvider.query()) ?? []).map(({ content }) => content);

test('global rules are added on top, edited in place, moved and deleted', async () => {
  const { navigator } = await showPage(<AddedRulesView />);
  await expect.element(page.getByText('No Rule yet')).toBeVisible();
  // Confirming with an empty field must leave the dialog open with its message, because the same
  // dialog is then filled and confirmed again.
  for (const content of ['a.example', 'b.example']) {
    await button('Add').click();
    await button('Confirm').click();
    await expect.element(page.getByText('Content cannot be empty')).toBeVisible();
    await field('Content').fill(content);
    await button('Confirm').click();
    await expect.element(page.getByText(content)).toBeVisible();
  }
  // 'a.example' went in first and 'b.example' was put above it, so the stored order is the reverse
  // of the order of entry.
  expect(await storedRules()).toEqual(['b.example', 'a.example']);

  const last = page.getByRole('button', { name: /a\.example/ });
  await last.click();
  // The edited rule keeps its second place; it is not treated as a new rule, which would go on
  // top.
  await field('Content').fill('c.example');
  await page.getByRole('combobox', { name: 'Rule target' }).selectOptions('MATCH');
  await button('Confirm').click();
  await expect.poll(storedRules).toEqual(['b.example', 'c.example']);

  await page.getByRole('button', { name: /c\.example/ }).click();
  // Escape closes the dialog and must give focus back to the row, because the shortcut below acts
  // on the focused row. It moves 'c.example' from index 1 to index 0.
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('button', { name: /c\.example/ })).toHaveFocus();
  await userEvent.keyboard('{Alt>}{ArrowUp}{/Alt}');
  await expect.poll(storedRules).toEqual(['c.example', 'b.example']);

  await box.first().click();
  // With a row selected, going back clears the selection and stays on the page, so the same box
  // can be ticked again right after.
  navigator.back();
  await expect.element(box.first()).not.toBeChecked();
  await box.first().click();
  await button('Delete').click();
  // Cancelling keeps the selection, so Delete can be pressed again without ticking the box anew.
  await button('Cancel').click();
  await expect.element(box.first()).toBeChecked();
  await button('Delete').click();
  await button('Confirm').click();
  await expect.poll(storedRules).toEqual(['b.example']);
  // Add is visible again once the deletion has ended the selection.
  await expect.element(button('Add')).toBeVisible();
});

test('SSIDs are unique, an edited one moves to the end, and all can be selected and deleted', async () => {
  const store = newStore();
  // The list is put into the store before the page is mounted, so the first render already shows
  // both entries.
  store.set(excludeSSIDsProvider, ['Home', 'Office']);
  await showPage(<OnDemandView />, { store });
  await button('Add').click();
  await field('SSID').fill('Home');
  await expect.element(page.getByText('Current SSID already exists')).toBeVisible();
  // The input cuts the text at 32 characters: 40 are entered and 32 remain.
  await field('SSID').fill('x'.repeat(40));
  await expect.element(field('SSID')).toHaveValue('x'.repeat(32));
  // A single space is a valid SSID and is stored untrimmed.
  await field('SSID').fill(' ');
  await button('Submit').click();
  await expect.poll(() => store.get(excludeSSIDsProvider)).toEqual(['Home', 'Office', ' ']);

  await page.getByRole('button', { name: /^Home/ }).click();
  await field('SSID').fill('Garden');
  await button('Submit').click();
  // 'Home' is removed from the front and its replacement is appended, which leaves 'Office' and '
  // ' in their old order.
  await expect.poll(() => store.get(excludeSSIDsProvider)).toEqual(['Office', ' ', 'Garden']);

  await box.first().click();
  await button('Select all').click();
  // Unlike the rules page, this deletion takes effect without a confirmation.
  await button('Delete').click();
  await expect.element(page.getByText('SSIDs is empty')).toBeVisible();
});

test('the location permission is requested and then shown as granted', async () => {
  await showPage(<OnDemandView />);
  await button('Tap to authorize').last().click();
  await expect.element(button('Authorized')).toBeVisible();
});

test('a permanently denied permission and the battery row open the system settings', async () => {
  const request = vi.spyOn(wifiSsidManager, 'requestPermission').mockResolvedValue('permanentlyDenied');
  const appSettings = vi.spyOn(app, 'openAppSettings').mockResolvedValue(true);
  const batterySettings = vi.spyOn(app, 'openBatteryOptimizationSettings').mockResolvedValue(true);
  await showPage(<OnDemandView />);
  await button('Tap to authorize').last().click();
  await button('Go').click();
  await button('Tap to authorize').last().click();
  await button('Tap to authorize').first().click();
  // The first tap asks for the permission and Go opens the app settings. The second tap goes
  // straight to the app settings, which gives one request and two openings; the first row on the
  // page accounts for the one battery call.
  expect([request, appSettings, batterySettings].map(({ mock }) => mock.calls.length)).toEqual([1, 2, 1]);
});
