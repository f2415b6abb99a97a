import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { connectHost } from '../../component-host.ts';
import { newStore } from '../../common/atoms.ts';
import { AppSettingProps, DAVProps } from '../../models/settings.ts';
import { waitingMessages } from '../../navigation/messages.ts';
import { logsProvider } from '../../providers/activity.ts';
import { appSettingProvider, davSettingProvider } from '../../providers/settings.ts';
import { viewSizeProvider } from '../../providers/view.ts';
import { showPage } from '../show-page.testing.tsx';
import { AboutView } from './AboutView.tsx';
import { ApplicationSettingView } from './ApplicationSettingView.tsx';
import { BackupAndRestore } from './BackupAndRestore.tsx';
import { DeveloperView } from './DeveloperView.tsx';
import { ToolsView } from './ToolsView.tsx';

let host: Awaited<ReturnType<typeof connectHost>>;
beforeEach(async () => {
  host = await connectHost();
});
afterEach(() => host.stop());

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const notices = () => waitingMessages.notices.items.get().map(({ text }) => text);

test('the tools page offers what has no place in the bar, and the language', async () => {
  const store = newStore();
  const { screen } = await showPage(<ToolsView />, { store });
  const titles = () =>
    [...screen.container.querySelectorAll('section')].map((part) => part.innerText.split('\n')[0]);
  await expect.poll(titles).toEqual(['More', 'Settings', 'Other']);
  await expect.element(button(/^Connections/)).toBeVisible();
  await expect.element(button(/^Logs/)).not.toBeInTheDocument();
  await expect.element(button('Developer mode')).not.toBeInTheDocument();
  store.set(appSettingProvider, AppSettingProps({ openLogs: true, developerMode: true }));
  await expect.element(button(/^Logs/)).toBeVisible();
  await expect.element(button('Developer mode')).toBeInTheDocument();
  store.set(viewSizeProvider, { width: 1200, height: 800 });
  await expect.element(button(/^Connections/)).not.toBeInTheDocument();
  await expect.element(button(/^Resources/)).toBeVisible();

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

test('each switch of the app changes its own setting', async () => {
  const { store } = await showPage(<ApplicationSettingView />);
  const rows: [title: string, name: keyof AppSettingProps][] = [
    ['Minimize on exit', 'minimizeOnExit'],
    ['AutoRun', 'autoRun'],
    ['Hidden from recent tasks', 'hidden'],
    ['Tab animation', 'isAnimateToPage'],
    ['Logcat', 'openLogs'],
    ['Auto close connections', 'closeConnections'],
    ['Only statistics proxy', 'onlyStatisticsProxy'],
    ['Crash Analysis', 'crashlytics'],
    ['Auto check updates', 'autoCheckUpdate'],
  ];
  for (const [title, name] of rows) {
    const before = store.get(appSettingProvider);
    await page.getByRole('switch', { name: new RegExp(`^${title}`) }).click();
    expect(store.get(appSettingProvider)).toEqual({ ...before, [name]: !before[name] });
  }
});

test('five quick taps turn on developer mode; its tools write messages and logs', async () => {
  const { store, navigator } = await showPage(<AboutView />);
  const name = page.getByText('Lumvane', { exact: true });
  for (let tap = 1; tap <= 5; tap++) {
    expect(store.get(appSettingProvider).developerMode).toBe(false);
    await name.click();
  }
  expect(store.get(appSettingProvider).developerMode).toBe(true);
  expect(notices()).toContain('Developer mode is enabled.');

  void navigator.push({ surface: 'page', content: <DeveloperView /> });
  await button('Message test').click();
  expect(notices()).toContain('This is a message.');
  await button('Logs test').click();
  const logs = store.get(logsProvider).list.map(({ payload }) => payload);
  expect(logs).toHaveLength(1000);
  expect(logs[0]).toMatch(/^\[0\][\da-zA-Z\u4e00-\u9fa5]{20,200}$/);
  expect(logs[999]).toMatch(/^\[999\]/);
  await page.getByRole('switch', { name: 'Developer mode' }).click();
  expect(store.get(appSettingProvider).developerMode).toBe(false);
});

test('a WebDAV server is bound, edited without losing the name of its file, and released', async () => {
  const { store } = await showPage(<BackupAndRestore />);
  const fill = (name: string, text: string) => page.getByRole('textbox', { name }).fill(text);
  await button('Bind').click();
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
  await expect.element(page.getByRole('img', { name: 'Disconnected' })).toBeVisible();

  await button(/^File/).click();
  await fill('File', 'phone2.zip');
  await button('Submit').click();
  await button('Edit').click();
  await fill('Account', 'you');
  await button('Save').click();
  const edited = { ...bound, user: 'you', fileName: 'phone2.zip' };
  await expect.poll(() => store.get(davSettingProvider)).toEqual(edited);

  await button('Edit').click();
  await button('Delete').click();
  await expect.element(page.getByText('Please bind WebDAV')).toBeVisible();
  expect(store.get(davSettingProvider)).toBeNull();
});
