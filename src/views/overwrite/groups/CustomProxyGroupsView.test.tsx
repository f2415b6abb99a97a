/*
 * Drives the proxy group pages in a browser, finding controls by their accessible names as a user
 * would. Each test seeds groups into a freshly opened profile, renders the list page, works
 * through the edit sheet and then checks the stored groups or what is on screen. The opened
 * profile is shared through one variable that is replaced before each test, so the helpers work
 * only while a test is running. Saving is asynchronous, so checks of the store usually poll or
 * first wait for a change on the page.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ProxyGroup } from '../../../models/proxy-group.ts';
import { ProxyGroups, proxyGroupsProvider } from '../../../providers/database/proxy-groups.ts';
import { showPage } from '../../../../testing/show-page.tsx';
import { openStoredProfile } from '../../../../testing/profile-host.ts';
import { CustomProxyGroupsView } from './CustomProxyGroupsView.tsx';

let opened: Awaited<ReturnType<typeof openStoredProfile>>;
beforeEach(async () => {
  opened = await openStoredProfile();
});
afterEach(() => opened.host.stop());

/**
 * `exact` matters for plain strings: 'Add' must not match 'Add South'. It has no effect on a
 * regular expression, so `/^Mine/` still finds a row whose name continues with other text.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * A locator is resolved each time it is used, so it can be created before a dialog exists.
 * Searching within it tells the sheet's Add button from the one on the page behind.
 */
const sheet = page.getByRole('dialog');
const stored = async () => (await proxyGroupsProvider(opened.profileId).query()) ?? [];

/**
 * Groups are stored one after another, so their order is that of the arguments; a later check
 * relies on the first one being 'Mine'. Everything is seeded before the page is rendered.
 */
async function show(...groups: Partial<ProxyGroup>[]) {
  for (const group of groups)
    await opened.store.set(
      ProxyGroups.putGroup,
      opened.profileId,
      ProxyGroup({ name: 'Mine', type: 'Selector', ...group }),
    );
  return showPage(<CustomProxyGroupsView profileId={opened.profileId} />, opened);
}

test('a group needs a unique name; a cleared number is stored as null', async () => {
  await show({ interval: 300 });
  await button('Add').click();
  const name = page.getByRole('textbox', { name: 'Name' });
  for (const [text, problem] of [
    ['', 'Proxy group name cannot be empty'],
    ['Mine', 'Proxy group name is duplicate'],
  ] as const) {
    // Each bad name is submitted with Enter, and the message has to be confirmed before the field
    // can be used again.
    await name.fill(text);
    await userEvent.keyboard('{Enter}');
    await expect.element(page.getByText(problem)).toBeVisible();
    await button('Confirm').click();
  }
  // If the composing Enter were taken as a submit, the group would be saved as 'Oth' and the row
  // looked for below would never appear.
  await name.fill('Oth');
  // This Enter only commits an IME composition.
  name
    .element()
    .dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true }));
  await name.fill('Other');
  await userEvent.keyboard('{Enter}');
  await expect.element(button(/^Other/)).toBeVisible();

  await button(/^Mine/).click();
  const interval = page.getByRole('textbox', { name: 'Test interval' });
  // Characters other than digits are dropped, so '9x0' becomes '90'. Clearing the field afterwards
  // must replace the seeded 300 with null, not with 0 and not with the old value.
  await interval.fill('9x0');
  await expect.element(interval).toHaveValue('90');
  await interval.fill('');
  await button('Save').click();
  await expect
    .poll(async () => (await stored()).map((group) => [group.name, group.interval]))
    .toEqual([
      ['Mine', null],
      ['Other', null],
    ]);
});

test('members that are added, removed and moved in quick succession are all saved', async () => {
  // The page offers no basic target unless it also offers a proxy or group, so there is a second group.
  const { navigator } = await show({ proxies: ['Gone', 'North', 'DIRECT'] }, { name: 'Other' });
  await button(/^Mine/).click();
  await expect.element(button('Save')).toBeVisible();
  // The element is fetched now so that it can be clicked synchronously later. Going through a
  // locator then would wait, and give the pending changes time to be applied.
  const save = button('Save').element() as HTMLElement;
  await button(/^Select proxies/).click();
  await expect.element(button('Gone is an invalid proxy')).toBeVisible();
  // Two steps down turn Gone, North, DIRECT into North, DIRECT, Gone. Removing North leaves
  // DIRECT, Gone, and the two additions are appended, which gives the order expected at the end.
  button('Remove Gone').element().focus();
  await userEvent.keyboard('{Alt>}{ArrowDown}{ArrowDown}{/Alt}');
  await button('Remove North').click();
  await sheet.getByRole('button', { name: 'Add', exact: true }).click();
  await button('Add South').click();
  // All in one tick, so that the debounce cannot fire however busy the machine is.
  (button('Add REJECT').element() as HTMLElement).click();
  // The first step back leaves the page for adding and the second leaves the member list. REJECT
  // is still waiting for its delay at this point, so it is saved only if leaving a page applies
  // what is pending.
  navigator.back();
  navigator.back();
  save.click();
  await expect.element(sheet).not.toBeInTheDocument();
  expect((await stored())[0]).toMatchObject({ proxies: ['DIRECT', 'Gone', 'South', 'REJECT'] });
});

test('providers are a separate member list, which "include all" does not clear', async () => {
  const { navigator } = await show({ use: ['Gone'] });
  await expect.element(button('Detected current proxy group is abnormal')).toBeVisible();
  await button(/^Mine/).click();
  await button(/^Select proxy providers/).click();
  await expect.element(button('Gone is an invalid proxy provider')).toBeVisible();
  await sheet.getByRole('switch', { name: 'Include all proxy providers', exact: true }).click();
  await sheet.getByRole('button', { name: 'Add', exact: true }).click();
  await button('Add Rented').click();
  // Rented was the one provider left to offer, so adding it empties the page.
  await expect.element(page.getByText('No data')).toBeVisible();
  navigator.back();
  navigator.back();
  await button('Save').click();
  // 'Gone' stays in `use` although it is invalid and "include all" is on. `proxies` stays null,
  // which shows that the provider page writes to its own list.
  await expect
    .poll(stored)
    .toMatchObject([{ use: ['Gone', 'Rented'], includeAllProviders: true, proxies: null }]);
});

test('Tab reaches a section of choices that starts off screen', async () => {
  // The eight extra groups are offered as members too, and push the section with the proxies below
  // the visible area.
  await show({ proxies: ['North'] }, ...Array.from({ length: 8 }, (_, i) => ({ name: `Group ${i}` })));
  await button(/^Mine/).click();
  // The count appears once the core has reported the proxies.
  await button('Select proxies 1').click();
  await sheet.getByRole('button', { name: 'Add', exact: true }).click();
  await expect.element(button('Add DIRECT')).toBeVisible();
  const focused = () => document.activeElement?.ariaLabel;
  // The limit of 40 ends the loop if focus never arrives; the assertion after it then reports what
  // has the focus instead.
  for (let tabs = 0; tabs < 40 && focused() !== 'Add South'; tabs++) await userEvent.tab();
  expect(focused()).toBe('Add South');
});

test('a renamed group does not offer itself as a member under its old name', async () => {
  await show({}, { name: 'Second' });
  await button(/^Mine/).click();
  await page.getByRole('textbox', { name: 'Name' }).fill('Renamed');
  await button(/^Select proxies/).click();
  await sheet.getByRole('button', { name: 'Add', exact: true }).click();
  // Waiting for 'Second' proves that the choices are rendered. Without it, the immediate query for
  // 'Mine' would also find nothing on a page that is still empty.
  await expect.element(button('Add Second')).toBeVisible();
  expect(button('Add Mine').query()).toBeNull();
});

test('a group is deleted by its stored name, not the edited one', async () => {
  await show({}, { name: 'Other' });
  await button(/^Mine/).click();
  // The typed name deliberately equals that of the other group. Deleting by the edited name would
  // remove 'Other' and leave 'Mine', the reverse of what is expected.
  await page.getByRole('textbox', { name: 'Name' }).fill('Other');
  await button('Delete').click();
  await button('Confirm').click();
  await expect.poll(async () => (await stored()).map(({ name }) => name)).toEqual(['Other']);
});

test("the typed icon URL is applied only by the page's own back button", async () => {
  const { navigator } = await show({}, { name: 'Other', icon: 'used.svg' });
  await button(/^Mine/).click();
  const urlField = page.getByRole('textbox', { name: 'Icon URL' });
  await button('Icon Optional').click();
  await urlField.fill('typed');
  // Going back through the navigator discards the typed text, so the button is still called 'Icon
  // Optional' on the next line. The sheet's own Back button then keeps the same text.
  navigator.back();
  await button('Icon Optional').click();
  await urlField.fill('typed');
  await sheet.getByRole('button', { name: 'Back' }).click();
  await button('Icon typed').click();
  // 'used' is only part of the URL stored with the second group. It narrows the records to that
  // entry, and tapping it returns the full URL.
  await urlField.fill('used');
  await button('used.svg').click();
  await expect.element(button('Icon used.svg')).toBeVisible();
});
