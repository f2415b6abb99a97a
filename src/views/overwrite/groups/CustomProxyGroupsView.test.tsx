import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ProxyGroup } from '../../../models/profile-config.ts';
import { ProxyGroups, proxyGroupsProvider } from '../../../providers/database/proxy-groups.ts';
import { showPage } from '../../show-page.testing.tsx';
import { connectHostWithProfile } from '../profile.testing.tsx';
import { CustomProxyGroupsView } from './CustomProxyGroupsView.tsx';

let phone: Awaited<ReturnType<typeof connectHostWithProfile>>;
beforeEach(async () => {
  phone = await connectHostWithProfile();
});
afterEach(() => phone.host.stop());

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const sheet = page.getByRole('dialog');
const stored = async () => (await proxyGroupsProvider(phone.profileId).query()) ?? [];

async function show(...groups: Partial<ProxyGroup>[]) {
  for (const group of groups)
    await phone.store.set(
      ProxyGroups.putGroup,
      phone.profileId,
      ProxyGroup({ name: 'Mine', type: 'Selector', ...group }),
    );
  return showPage(<CustomProxyGroupsView profileId={phone.profileId} />, phone);
}

test('a group needs a name of its own; emptied numbers are none', async () => {
  await show({ interval: 300 });
  await button('Add').click();
  const name = page.getByRole('textbox', { name: 'Name' });
  for (const [text, problem] of [
    ['', 'Proxy group name cannot be empty'],
    ['Mine', 'Proxy group name is duplicate'],
  ] as const) {
    await name.fill(text);
    await button('Save').click();
    await expect.element(page.getByText(problem)).toBeVisible();
    await button('Confirm').click();
  }
  await name.fill('Other');
  await userEvent.keyboard('{Enter}');
  await expect.element(button(/^Other/)).toBeVisible();

  await button(/^Mine/).click();
  const interval = page.getByRole('textbox', { name: 'Test interval' });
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

test('members that are added, removed and moved in haste are all saved', async () => {
  const { navigator } = await show({ proxies: ['Gone', 'North', 'DIRECT'] });
  await button(/^Mine/).click();
  await button(/^Select proxies/).click();
  await expect.element(button('Gone is an invalid proxy')).toBeVisible();
  await button('Remove North').click();
  button('Remove Gone').element().focus();
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  await sheet.getByRole('button', { name: 'Add', exact: true }).click();
  await button('Add South').click();
  await button('Add REJECT').click();
  navigator.back();
  navigator.back();
  await button('Save').click();
  await expect.element(sheet).not.toBeInTheDocument();
  expect(await stored()).toMatchObject([{ proxies: ['Gone', 'DIRECT', 'South', 'REJECT'] }]);
});

test('a group is deleted under the name that it is stored with', async () => {
  await show({}, { name: 'Other' });
  await button(/^Mine/).click();
  await page.getByRole('textbox', { name: 'Name' }).fill('Other');
  await button('Delete').click();
  await button('Confirm').click();
  await expect.poll(async () => (await stored()).map(({ name }) => name)).toEqual(['Other']);
});

test('the icon is the typed address only when the page is left by its own button', async () => {
  const { navigator } = await show({}, { name: 'Other', icon: 'used.svg' });
  await button(/^Mine/).click();
  const address = page.getByRole('textbox', { name: 'Icon URL' });
  await button('Icon Optional').click();
  await address.fill('typed');
  navigator.back();
  await button('Icon Optional').click();
  await address.fill('typed');
  await sheet.getByRole('button', { name: 'Back' }).click();
  await button('Icon typed').click();
  await address.fill('used');
  await button('used.svg').click();
  await expect.element(button('Icon used.svg')).toBeVisible();
});
