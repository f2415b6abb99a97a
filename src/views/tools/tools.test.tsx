/*
 * Drives the tools page and its subpages in a browser, pressing controls by their accessible
 * names. Each test renders one view with `showPage` and checks the outcome on the page, in the
 * store behind it, or in the queue of notices. A component host is connected before each test and
 * stopped after it. Results that arrive asynchronously are polled, while the others are read
 * directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { storeActionProvider } from '../../actions/store-action.ts';
import { systemActionProvider } from '../../actions/system-action.ts';
import { connectComponentHost } from '../../../testing/component-host.ts';
import { newStore } from '../../common/atoms.ts';
import { en } from '../../l10n/en.ts';
import { AppSettingProps, DAVProps } from '../../models/settings.ts';
import { waitingMessages } from '../../navigation/messages.ts';
import { logsProvider } from '../../providers/activity.ts';
import { appSettingProvider, davSettingProvider } from '../../providers/settings.ts';
import { viewSizeProvider } from '../../providers/view.ts';
import { showPage } from '../../../testing/show-page.tsx';
import { AboutView } from './AboutView.tsx';
import { BackupAndRestore } from './BackupAndRestore.tsx';
import { DeveloperView } from './DeveloperView.tsx';
import { ToolsView } from './ToolsView.tsx';

let host: Awaited<ReturnType<typeof connectComponentHost>>;
beforeEach(async () => {
  host = await connectComponentHost();
});
// Spies are restored first, so a replaced `Date.now` or action does not reach the next test.
// Returning the result of `stop` lets Vitest wait if it is a promise.
afterEach(() => {
  vi.restoreAllMocks();
  return host.stop();
});

/**
 * `exact` affects string names only. Buttons whose name also contains a description or current
 * value are therefore found by a pattern such as `/^Language/`.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const notices = () => waitingMessages.notices.items.get().map(({ text }) => text);

test('the tools page offers the pages that are not in the bar, and the language', async () => {
  const store = newStore();
  const { screen } = await showPage(<ToolsView />, { store });
  // The heading is the first rendered line of a section, which `innerText` separates by line
  // breaks.
  const titles = () =>
    [...screen.container.querySelectorAll('section')].map((part) => part.innerText.split('\n')[0]);
  await expect.poll(titles).toEqual(['More', 'Settings', 'Other']);
  await expect.element(button(/^Connections/)).toBeVisible();
  await expect.element(button(/^Logs/)).not.toBeInTheDocument();
  await expect.element(button('Developer mode')).not.toBeInTheDocument();
  // Changing the store after rendering checks that the open page follows it, without being shown
  // again.
  store.set(appSettingProvider, AppSettingProps({ openLogs: true, developerMode: true }));
  await expect.element(button(/^Logs/)).toBeVisible();
  await expect.element(button('Developer mode')).toBeInTheDocument();
  // In a wide view Connections is no longer offered here, but Resources still is.
  store.set(viewSizeProvider, { width: 1200, height: 800 });
  await expect.element(button(/^Connections/)).not.toBeInTheDocument();
  await expect.element(button(/^Resources/)).toBeVisible();

  // The second round goes back to the default, which must be stored as `null` and not as a locale.
  for (const [name, locale] of [
    ['Simplified Chinese', 'zh_CN'],
    ['Default', null],
  ] as const) {
    await button(/^Language/).click();
    await page.getByRole('radio', { name }).click();
    await expect.element(button(`Language ${name}`)).toBeVisible();
    expect(store.get(appSettingProvider).locale).toBe(locale);
  }
});

test('declining the disclaimer exits the app', async () => {
  const { store } = await showPage(<ToolsView />);
  // Replaced so that the real exit action does not run during the test.
  const exit = vi.spyOn(store.get(systemActionProvider), 'exit').mockReturnValue();
  await button('Disclaimer').click();
  await button('Agree').click();
  await button('Disclaimer').click();
  // Covers both the earlier agreement and the reopened dialog: neither may exit.
  expect(exit).not.toHaveBeenCalled();
  await button('Exit').click();
  await expect.poll(() => exit).toHaveBeenCalledOnce();
});

test('five taps turn on developer mode, but only quick ones', async () => {
  const { store } = await showPage(<AboutView />);
  const name = page.getByText('Lumvane', { exact: true });
  await expect.element(name).toBeVisible();
  // The clock moves only when the loop advances it, so the pauses are exact however slowly the
  // test runs.
  let time = Date.now();
  vi.spyOn(Date, 'now').mockImplementation(() => time);
  // The first four taps are quick, but the pause of 1100 ms makes the fifth start a new count.
  // Four more taps, 900 ms apart, complete the five. The check before each tap proves that the
  // mode is not enabled earlier.
  for (const pause of [0, 900, 900, 900, 1100, 900, 900, 900, 900]) {
    expect(store.get(appSettingProvider).developerMode).toBe(false);
    time += pause;
    (name.element() as HTMLElement).click();
  }
  expect(store.get(appSettingProvider).developerMode).toBe(true);
  expect(notices()).toContain('Developer mode is enabled.');
});

test('a failed update check shows an error instead of "up to date"', async () => {
  await showPage(<AboutView />);
  await button('Check for updates').click();
  await expect.element(page.getByText(en.networkException)).toBeVisible();
  await button('Confirm').click();
});

test('the developer tools write messages and logs, and report a failure to clear data', async () => {
  const { store } = await showPage(<DeveloperView />);
  await button('Logs test').click();
  const logs = store.get(logsProvider).list.map(({ payload }) => payload);
  // One press writes all 1000 entries. The prefixes `[0]` and `[999]` show that they are kept in
  // order and that none is dropped.
  expect(logs).toHaveLength(1000);
  expect(logs[0]).toMatch(/^\[0\][\da-zA-Z\u4e00-\u9fa5]{20,200}$/);
  expect(logs[999]).toMatch(/^\[999\]/);
  await button('Message test').click();
  expect(notices()).toContain('This is a message.');

  // The rejection stands for a failed deletion, so no data is cleared, and its message must reach
  // the user.
  const clear = vi.spyOn(store.get(storeActionProvider), 'clearData').mockRejectedValue(new Error('Locked'));
  await button('Clear Data').click();
  await button('Cancel').click();
  await button('Clear Data').click();
  expect(clear).not.toHaveBeenCalled();
  // This confirms the question; the later Confirm closes the error message.
  await button('Confirm').click();
  await expect.element(page.getByText('Locked')).toBeVisible();
  await button('Confirm').click();
});

test('a WebDAV server is added, edited without losing its file name, and removed', async () => {
  const { store } = await showPage(<BackupAndRestore />);
  const fill = (name: string, text: string) => page.getByRole('textbox', { name }).fill(text);
  await button('Bind').click();
  // The single slash matters: the `URL` parser would accept this address and repair it to two
  // slashes, so parsing alone cannot reject it.
  await fill('Address', 'http:/dav.example');
  await button('Save').click();
  await expect.element(page.getByText('Please enter a valid WebDAV address')).toBeVisible();
  await expect.element(page.getByText('Password cannot be empty')).toBeVisible();
  const uri = `${host.address}/dav`;
  await fill('Address', uri);
  await fill('Account', 'me');
  await page.getByLabelText('Password').first().fill('secret');
  await button('Save').click();
  const bound = DAVProps({ uri, user: 'me', password: 'secret' });
  await expect.poll(() => store.get(davSettingProvider)).toEqual(bound);
  // The binding is stored even though the server counts as disconnected.
  await expect.element(page.getByRole('img', { name: 'Disconnected' })).toBeVisible();

  await button(/^File/).click();
  await fill('File', 'phone2.zip');
  await button('Submit').click();
  await button('Edit').click();
  await fill('Account', 'you');
  await button('Save').click();
  // The file name is set outside the edit form. Rebuilding the settings from the form's fields
  // alone would reset it to the default.
  const edited = { ...bound, user: 'you', fileName: 'phone2.zip' };
  await expect.poll(() => store.get(davSettingProvider)).toEqual(edited);

  await button('Edit').click();
  await button('Delete').click();
  await expect.element(page.getByText('Please bind WebDAV')).toBeVisible();
  expect(store.get(davSettingProvider)).toBeNull();
});
