/*
 * Drives the profiles page in a real browser against a running core, and checks what the user sees
 * as well as what ends up in the store and in the profile files. One host and one store serve all
 * tests; the profile list and the current id are cleared before each test. A test normally seeds
 * profiles through open, acts through the locator helpers, and then compares the stored profile
 * and its file with the seeded values. Checks of the page mostly retry until they hold, while
 * direct reads of the store do not, so a wait has to come before such a read.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { bridge } from '../../../bridge/client.ts';
import { storeWithCore } from '../../../testing/app-core.ts';
import { appPath } from '../../common/app-path.ts';
import type { Store } from '../../common/atoms.ts';
import { connectComponentHost } from '../../../testing/component-host.ts';
import { holdCall } from '../../../testing/hold-call.ts';
import { newProfile, type Profile } from '../../models/profile.ts';
import { profileProvider } from '../../providers/current-profile.ts';
import { Profiles, profilesProvider } from '../../providers/database/profiles.ts';
import { currentProfileIdProvider } from '../../providers/settings.ts';
import { pickNext, showPage } from '../../../testing/show-page.tsx';
import { ProfilesView } from './ProfilesView.tsx';

/**
 * The line breaks are "\r\n" on purpose. The editor turns them into "\n", so a file equal to this
 * text has not been through the editor.
 */
const good = 'proxies: [{ name: a, type: direct }]\r\nrules: ["MATCH,a"]\r\n';
/**
 * A loopback address on a port where no server is expected, so that updates fail without needing a
 * network.
 */
const deadUrl = 'http://127.0.0.1:1/';

let host: Awaited<ReturnType<typeof connectComponentHost>>;
let store: Store;
beforeAll(async () => {
  host = await connectComponentHost();
  store = await storeWithCore();
});
afterAll(() => host.stop());
// The store outlives each test, so leftovers of the previous one have to go before the next page
// is shown.
beforeEach(async () => {
  await store.set(Profiles.replaceAll, []);
  store.set(currentProfileIdProvider, null);
});

/**
 * Seeds one profile per argument, with defaults from newProfile, and gives each the same valid
 * file. The files are written before the profiles enter the store, so the page never lists a
 * profile without its file. Returns the profiles as the store holds them, for later comparison.
 */
async function open(...profiles: Partial<Profile>[]): Promise<Profile[]> {
  const added = profiles.map((profile) => ({ ...newProfile(), ...profile }));
  for (const { id } of added) await bridge.call('file.write', appPath.profile(id), good);
  await store.set(Profiles.replaceAll, added);
  await showPage(<ProfilesView />, { store });
  return [...store.get(profilesProvider)];
}
const stored = ({ id }: Profile) => store.get(profileProvider(id));
const fileOf = ({ id }: Profile) => bridge.call('file.readText', appPath.profile(id));
const labels = () => store.get(profilesProvider).map(({ label }) => label);

/**
 * Pages and dialogs stack, so one name can match several buttons; last() takes the one latest in
 * the document, such as the editor's Save rather than the form's.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true }).last();
const field = (name: string) => page.getByRole('textbox', { name, exact: true });
/**
 * Because button takes the last match, this opens the menu of the last card. With Home and Work on
 * the page, it acts on Work.
 */
const choose = async (...names: string[]) => {
  await button('Show menu').click();
  for (const name of names) await page.getByRole('menuitem', { name, exact: true }).click();
};
/**
 * elements() reads the document at once without retrying, so the first row has to be visible
 * before the texts are collected.
 */
const menu = async (name: string) => {
  const rows = page.getByRole('menu', { name }).getByRole('menuitem');
  await expect.element(rows.first()).toBeVisible();
  return rows.elements().map((row) => row.textContent);
};

test('a tap selects a profile; a file profile offers neither sync nor copy link', async () => {
  const [work] = await open({ label: 'Work' });
  await button('Work').click();
  expect(store.get(currentProfileIdProvider)).toBe(work!.id);
  await choose('More');
  // The open submenu lists its own title as the first row, so More appears before its two entries.
  expect(await menu('More')).toEqual(['More', 'Override', 'Export file']);
  await userEvent.keyboard('{Escape}');
  await button('Show menu').click();
  expect(await menu('Show menu')).toEqual(['Edit', 'Preview', 'More', 'Delete']);
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  await button('Confirm').click();
  await expect.element(page.getByText('No profile, Please add a profile')).toBeVisible();
  await expect.element(button('Profiles sort')).not.toBeInTheDocument();
});

test('failures of syncing all profiles are reported together, by profile name', async () => {
  // The first profile has no label and is expected under its id. The third has no URL, so syncing
  // skips it and it must not be reported.
  const [unnamed] = await open({ url: deadUrl }, { label: 'Home', url: deadUrl }, { label: 'From a file' });
  await button('Sync').click();
  const dialog = page.getByRole('dialog');
  await expect.element(dialog).toHaveTextContent(String(unnamed!.id));
  await expect.element(dialog).toHaveTextContent('Home');
  await expect.element(dialog).not.toHaveTextContent('From a file');
  await button('Confirm').click();
});

test('a new order is stored only on save', async () => {
  await open({ label: 'A' }, { label: 'B' }, { label: 'C' });
  // The checks for A first and C last prove that the sheet opened with the stored order. On the
  // second call they also show that the order discarded by Close was not kept.
  const moveFirstDown = async () => {
    await button('Profiles sort').click();
    const row = page.getByRole('listitem').first();
    await expect.element(row).toHaveTextContent('A');
    await expect.element(page.getByRole('listitem').last()).toHaveTextContent('C');
    // Sends Alt+ArrowDown straight to the row's first child, without moving focus there; the event
    // has to bubble to reach handlers further up.
    row
      .element()
      .firstElementChild!.dispatchEvent(
        new KeyboardEvent('keydown', { key: 'ArrowDown', altKey: true, bubbles: true }),
      );
    await expect.element(row).toHaveTextContent('B');
  };
  await moveFirstDown();
  await button('Close').click();
  expect(labels()).toEqual(['A', 'B', 'C']);
  await moveFirstDown();
  await button('Save').click();
  // Saving closes the sheet without waiting for the store, so the new order is polled for.
  await expect.poll(labels).toEqual(['B', 'A', 'C']);
});

/** Waits until the form has read the file and shows its size. Strings must be ASCII. */
async function upload(content: string | Uint8Array<ArrayBuffer>) {
  // The file has to be lined up before the click that asks for it.
  pickNext(content);
  await button('Upload').click();
  // The "^" keeps a longer number from matching: the 3-byte upload expects "3B", which "13B" would
  // otherwise satisfy.
  await expect.element(page.getByText(new RegExp(`^${content.length}B`))).toBeVisible();
}

test('an uploaded file can be edited before it is stored, and concurrent changes to the profile are kept', async () => {
  const [work] = await open({ label: 'Work', url: deadUrl });
  await choose('Edit');
  await upload(`# uploaded\r\n${good}`);
  await button('Edit').click();
  await expect.element(page.getByText('# uploaded')).toBeVisible();
  await page.getByText('# uploaded').click();
  await userEvent.keyboard('{Control>}{Home}{/Control}# mine{Enter}');
  await button('Save').click();
  await expect.element(page.getByText('# uploaded')).not.toBeInTheDocument();
  // Saving in the editor only hands the text back to the form, so the file on disk is still the
  // seeded one.
  expect(await fileOf(work!)).toBe(good);
  // dispatchEvent returns false when a listener called preventDefault. False therefore means that
  // the browser would ask before leaving; the message describes the failing case.
  const mayUnload = dispatchEvent(new Event('beforeunload', { cancelable: true }));
  expect(mayUnload, 'the page can be reloaded without a question').toBe(false);

  // Changes the stored profile behind the open form. The save below must merge its own fields into
  // this newer version, or selectedMap would be lost.
  const selectedMap = new Map([['Proxy', 'a']]);
  await store.set(Profiles.updateProfile, work!.id, (profile) => ({ ...profile, selectedMap }));
  await field('Name').fill('Office');
  await button('Back').click();
  await expect.element(page.getByText('The file has been modified.')).toBeVisible();
  await button('Confirm').click();
  await expect.element(page.getByText('disable auto update?')).toBeVisible();
  await button('Confirm').click();
  await expect.element(field('Name')).not.toBeInTheDocument();
  expect(stored(work!)).toMatchObject({ label: 'Office', autoUpdate: false, selectedMap });
  // The typed line comes first, then the uploaded one, then the seeded text, with each "\r\n"
  // reduced to "\n" by the editor.
  expect(await fileOf(work!)).toBe(`# mine\n# uploaded\n${good.replaceAll('\r', '')}`);
});

test('an upload that is invalid or not text changes nothing and stays pending', async () => {
  const [work] = await open({ label: 'Work' });
  await choose('Edit');
  await upload('rules: ["MATCH,missing"]');
  await field('Name').fill('Office');
  await button('Save').click();
  await expect.element(page.getByRole('dialog')).toHaveTextContent('missing');
  await button('Confirm').click();
  await expect.element(field('Name')).toHaveValue('Office');
  // The rejected file also holds back the new name: the form stores both or neither.
  expect(stored(work!)).toMatchObject({ label: 'Work' });
  expect(await fileOf(work!)).toBe(good);

  await button('Edit').click();
  await expect.element(page.getByText('missing')).toBeVisible();
  await button('Back').click();
  // The byte 0xff never occurs in valid UTF-8, so these bytes cannot be opened as text, and Edit
  // has to leave the user on the form.
  await upload(new Uint8Array([0xff, 0xfe, 0x41]));
  await button('Edit').click();
  await expect.element(field('Name')).toBeVisible();
  await expect.element(page.getByRole('textbox', { name: 'Work' })).not.toBeInTheDocument();
});

test('the editor keeps a text that the core rejects, and asks before discarding it', async () => {
  const [work] = await open({ label: 'Work' });
  await choose('Edit');
  await button('Edit').click();
  await field('Work').fill('rules: ["MATCH,missing"]');
  await button('Save').click();
  await expect.element(page.getByRole('dialog')).toHaveTextContent('missing');
  await button('Confirm').click();
  await button('Back').click();
  await expect.element(page.getByRole('dialog')).toHaveTextContent('cache the changes');
  // Cancel declines to keep the edited text, so the editor closes without a result and the form
  // has nothing pending. Saving it then leaves the file as it was.
  await button('Cancel').click();
  await expect.element(field('Work')).not.toBeInTheDocument();
  await button('Save').click();
  await expect.element(field('Name')).not.toBeInTheDocument();
  expect(await fileOf(work!)).toBe(good);
});

test('the editor opens only once, and only while the form is open', async () => {
  const [work] = await open({ label: 'Work' });
  await choose('Edit');
  await expect.element(button('Edit')).toBeVisible();
  const edit = button('Edit').element() as HTMLElement;
  // Two native clicks in a row, with no wait between them, both start before the editor is open.
  // One Escape must then be enough to remove it, which shows that it opened once.
  edit.click();
  edit.click();
  await expect.element(field('Work')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(field('Work')).not.toBeInTheDocument();

  // Holds the file read so that the form can be closed while edit is still waiting for it. After
  // the release, edit must notice that its form is gone.
  const reading = holdCall(/file\.read"/);
  edit.click();
  await reading.reached;
  await userEvent.keyboard('{Escape}');
  await expect.element(field('Name')).not.toBeInTheDocument();
  reading.release();
  // Another round trip to the core gives the released read time to arrive before the check that no
  // editor appeared.
  await fileOf(work!);
  await expect.element(button('Save')).not.toBeInTheDocument();
});

test("the preview shows the chosen profile, not the current one, with the app's settings applied", async () => {
  const [home] = await open({ label: 'Home' }, { label: 'Work' });
  // Home is made current and gets a different rule, so "MATCH,a" can only come from Work. The
  // seeded file has no mixed-port, so that key must have been added while the configuration was
  // generated.
  await bridge.call('file.write', appPath.profile(home!.id), 'rules: ["MATCH,REJECT"]');
  store.set(currentProfileIdProvider, home!.id);
  await choose('Preview');
  await expect.element(field('Work')).toHaveTextContent('mixed-port');
  await expect.element(field('Work')).toHaveTextContent('MATCH,a');
});

test('an invalid form shows its errors and is not stored', async () => {
  // 60e6 is one minute in this field, so 90.5 of them are 5,430,000,000. The form shows whole
  // minutes, 90, and must not write the rounded value back.
  const [work] = await open({ label: 'Work', url: deadUrl, autoUpdateDuration: 90.5 * 60e6 });
  await choose('Edit');
  const interval = field('Auto update interval (minutes)');
  await expect.element(interval).toHaveValue('90');
  // The line break must not end up in the URL, and Enter moves on to the next field.
  await field('URL').fill(`${deadUrl}\n`);
  await userEvent.keyboard('{Enter}');
  await expect.element(interval).toHaveFocus();
  await expect.element(field('URL')).toHaveValue(deadUrl);
  const cases = [
    [field('Name'), '', 'Please input the profile name'],
    [field('URL'), '', 'Please input the profile URL'],
    [field('URL'), 'http:site.test', 'Please input a valid profile URL'],
    [interval, '', 'Please enter the auto update interval time'],
    [interval, '90min', 'Please input a valid interval time format'],
  ] as const;
  for (const [input, text, problem] of cases) {
    // Each case puts the old value back, so that the next save fails because of its own field
    // alone.
    const before = (input.element() as HTMLInputElement).value;
    await input.fill(text);
    await button('Save').click();
    await expect.element(page.getByText(problem)).toBeVisible();
    await input.fill(before);
  }
  expect(stored(work!)).toEqual(work);
  await interval.fill('5min');
  await page.getByRole('switch', { name: 'Auto update' }).click();
  await button('Save').click();
  // With auto update off, the invalid "5min" no longer blocks saving, and the stored interval
  // keeps its exact former value.
  await expect.poll(() => stored(work!)).toEqual({ ...work, autoUpdate: false });
});
