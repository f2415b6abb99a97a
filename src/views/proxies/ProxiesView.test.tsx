/*
 * Runs the whole proxies page in a real browser against a fresh store for each test. Groups,
 * delays and providers are written straight into their atoms, in place of a running core. The
 * tests then click as a user would, and check both the page and what was stored in the profile.
 * Calls that would leave the page, such as delay tests and proxy changes, are replaced by spies
 * where a test triggers them.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { fromSeconds, now } from '../../../values/time.ts';
import { proxiesActionProvider } from '../../actions/proxies-action.ts';
import { setupActionProvider } from '../../actions/setup-action.ts';
import { newStore, type Store } from '../../common/atoms.ts';
import { deferred } from '../../common/timing.ts';
import { connectComponentHost } from '../../../testing/component-host.ts';
import { newProfile } from '../../models/profile.ts';
import { Delay, ExternalProvider, Group, Proxy, type GroupType } from '../../models/proxies.ts';
import { waitingMessages } from '../../navigation/messages.ts';
import { currentProfileProvider } from '../../providers/current-profile.ts';
import { Profiles } from '../../providers/database/profiles.ts';
import { DelayDataSource, groupsProvider, providersProvider } from '../../providers/proxies.ts';
import { sortNumProvider } from '../../providers/proxies-view.ts';
import {
  appSettingProvider,
  currentProfileIdProvider,
  proxiesStyleSettingProvider,
} from '../../providers/settings.ts';
import { showPage } from '../../../testing/show-page.tsx';
import { ProxiesView } from './ProxiesView.tsx';

/**
 * The names are numbered from 0: `proxies(3, 's')` gives 's 0', 's 1' and 's 2'.
 */
const proxies = (count: number, prefix = 'node') =>
  Array.from({ length: count }, (_, i) => Proxy({ name: `${prefix} ${i}`, type: 'Trojan' }));
const group = (name: string, type: GroupType, all: Proxy[], now = '') =>
  Group({ name, type, all, now, hidden: false, testUrl: '' });

let host: Awaited<ReturnType<typeof connectComponentHost>>;
// `void` keeps the hook from returning a value, since Vitest treats a function returned from
// `beforeAll` as a teardown.
beforeAll(async () => void (host = await connectComponentHost()));
afterAll(() => host.stop());

let store: Store;
// The profile has to be stored and made current before a test starts, because `profile()` and the
// page's actions rely on a current profile.
beforeEach(async () => {
  store = newStore();
  const profile = newProfile({ label: 'Work' });
  await store.set(Profiles.replaceAll, [profile]);
  store.set(currentProfileIdProvider, profile.id);
  vi.spyOn(store.get(setupActionProvider), 'recoverCore').mockResolvedValue(true);
});

/**
 * A function, not a constant, as each update replaces the profile object and the tests need the
 * latest one.
 */
const profile = () => store.get(currentProfileProvider)!;
/**
 * The exact match matters: without it, 'B' would also find the cards 'B 0', 'B 1' and so on.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const tab = (name: string) => page.getByRole('tab', { name });
const showList = () => store.set(proxiesStyleSettingProvider, (style) => ({ ...style, type: 'list' }));

test('the tabs follow the profile, the search and the sheet of all groups', async () => {
  const groups = ['A', 'B', 'C', 'D', 'E', 'F', 'G', 'H', 'I', 'J', 'K'].map((name) =>
    group(name, 'Selector', proxies(3, name)),
  );
  store.set(groupsProvider, groups);
  // The stored group name decides which tab is open at the start, so B shows and not the first
  // group.
  await store.set(Profiles.updateProfile, profile().id, (old) => ({ ...old, currentGroupName: 'B' }));
  await showPage(<ProxiesView />, { store });
  await expect.element(button('B 0')).toBeInViewport();

  await tab('C').click();
  await expect.poll(() => profile().currentGroupName).toBe('C');
  await button('Proxy group').click();
  await button('H').click();
  await expect.element(button('H 2')).toBeInViewport();

  await button('Search').click();
  await page.getByRole('textbox').fill('a 1');
  await expect.element(button('A 1')).toBeInViewport();
  // The search ignores case and leaves only group A, as no other group has a proxy 'A 1'. The open
  // group C or H is gone by then, so A becomes the current one.
  expect(page.getByRole('tab').elements()).toHaveLength(1);
  await page.getByRole('textbox').fill('no such');
  await expect.element(page.getByText('No Proxies yet')).toBeVisible();
  await button('Back').last().click();
  await expect.element(button('A 2')).toBeInViewport();
  // The search without a match left no group to switch to, so A was kept, and it is still current
  // once all groups are back.
  expect(profile().currentGroupName).toBe('A');
});

// 'Last' isn't among the groups at first, so the page falls back to 'Old'. Were that fallback
// stored on mount, the name 'Last' would be lost, and the page would open 'First' when the new
// groups arrive.
test("a new profile keeps its last tab while the page still shows the old profile's groups", async () => {
  store.set(groupsProvider, [group('Old', 'Selector', proxies(1, 'old'))]);
  await store.set(Profiles.updateProfile, profile().id, (old) => ({ ...old, currentGroupName: 'Last' }));
  await showPage(<ProxiesView />, { store });
  await expect.element(button('old 0')).toBeInViewport();
  store.set(groupsProvider, [
    group('First', 'Selector', proxies(1, 'first')),
    group('Last', 'Selector', proxies(1, 'last')),
  ]);
  await expect.element(button('last 0')).toBeInViewport();
});

test('a tap selects the proxy in groups that allow selection', async () => {
  // With the change mocked, no core reacts to a tap, and the `now` of each group stays as set
  // below.
  const change = vi.spyOn(store.get(proxiesActionProvider), 'changeProxyDebounce').mockReturnValue();
  store.set(groupsProvider, [
    group('Select', 'Selector', proxies(3, 's')),
    group('Auto', 'URLTest', proxies(3, 'a'), 'a 0'),
    group('Balance', 'LoadBalance', proxies(3, 'b')),
  ]);
  await showPage(<ProxiesView />, { store });
  await button('s 1').click();
  await expect.element(button('s 1')).toHaveAttribute('aria-pressed', 'true');

  await tab('Auto').click();
  const picked = () => profile().selectedMap.get('Auto');
  await button('a 2').click();
  expect(picked()).toBe('a 2');
  // The pick is stored, but the group still reports 'a 0' as the proxy in use, and in a group with
  // automatic selection that is the one highlighted. The second tap on 'a 2' finds it already
  // pinned and removes the pin.
  await expect.element(button('a 0')).toHaveAttribute('aria-pressed', 'true');
  await button('a 2').click();
  expect(picked()).toBe('');

  // A load balancing group takes no pick: the tap leads to a notice, and neither the profile nor
  // the spy sees a change.
  await tab('Balance').click();
  await button('b 0').click();
  expect(waitingMessages.notices.items.get().at(-1)?.text).toBe(
    'The current proxy group cannot be selected.',
  );
  expect(change.mock.calls).toEqual([
    ['Select', 's 1'],
    ['Auto', 'a 2'],
    ['Auto', ''],
  ]);
  expect(profile().selectedMap.has('Balance')).toBe(false);
});

test('a card shows its delay, and tests it', async () => {
  const { testUrl: url } = store.get(appSettingProvider);
  store.set(groupsProvider, [group('Select', 'Selector', proxies(5))]);
  // One value for each state around the limits: 599 is the last good delay, 600 the first slow
  // one, -1 a failure and 0 a running test. The fifth proxy gets no value and stays untested.
  const values = [599, 600, -1, 0];
  store.set(DelayDataSource.setDelay, ...values.map((value, i) => Delay({ name: `node ${i}`, url, value })));
  await showPage(<ProxiesView />, { store });
  const cells = () =>
    [...document.querySelectorAll<HTMLElement>('[data-state]')].map((cell) => [
      cell.dataset.state,
      cell.textContent,
    ]);
  await expect.poll(cells).toEqual([
    ['good', '599 ms'],
    ['slow', '600 ms'],
    ['failed', 'Timeout'],
    ['testing', ''],
    ['untested', ''],
  ]);
  const test = vi.spyOn(store.get(proxiesActionProvider), 'proxyDelayTest').mockResolvedValue([]);
  await button('599 ms').click();
  await expect.poll(() => test.mock.calls).toEqual([[['node 0'], '']]);
  // The delay button lies inside the card, so this checks that tapping it doesn't select the proxy
  // as well.
  expect(profile().selectedMap.size).toBe(0);
});

test('a group is tested 100 proxies at a time, then re-sorted', async () => {
  // Holds the first batch open, which makes it visible that the second one waits for it. Later
  // calls return the same promise, resolved by then, and pass at once.
  const first = deferred<[]>();
  const test = vi.spyOn(store.get(proxiesActionProvider), 'proxyDelayTest').mockReturnValue(first.promise);
  const tested = () => test.mock.calls.map(([names]) => names.length);
  store.set(groupsProvider, [group('Select', 'Selector', proxies(250))]);
  await showPage(<ProxiesView />, { store });
  // Untested cards carry the same label as the floating button, which comes last in the document.
  await button('Delay Test').last().click();
  await expect.poll(tested).toEqual([100]);
  first.resolve([]);
  await expect.poll(() => store.get(sortNumProvider)).toBe(1);
  // 250 proxies make batches of 100, 100 and 50. The sort number is polled first because it rises
  // after the last batch, so the list of calls is complete here.
  expect(tested()).toEqual([100, 100, 50]);
});

test("a group's header is sticky in the list, and keeps its position when it collapses", async () => {
  store.set(
    groupsProvider,
    ['A', 'B', 'C'].map((name) => group(name, 'Selector', proxies(200, name))),
  );
  await store.set(Profiles.updateProfile, profile().id, (old) => ({
    ...old,
    unfoldSet: new Set(['A', 'B', 'C']),
    selectedMap: new Map([['B', 'B 150']]),
  }));
  showList();
  await showPage(<ProxiesView />, { store });
  const list = () => document.querySelector('section')!.parentElement!.parentElement!;
  await expect.element(button('A 0')).toBeInViewport();
  // The three open groups hold 600 proxies, so fewer than 60 delay cells proves that only a part
  // is rendered.
  expect(document.querySelectorAll('[data-state]').length).toBeLessThan(60);

  // Scrolls to 16400, deep inside B. Its header can then be in view only because it sticks to the
  // top.
  list().scrollTop = 100 * 114 + 5000;
  await expect.element(button('B')).toBeInViewport();
  await button('Selected').click();
  const topOf = (name: string) => button(name).element().getBoundingClientRect().top;
  // Polled because the scroll is smooth. The selected card ends up just below the sticky header,
  // 78 pixels from top to top.
  await expect.poll(() => Math.round(topOf('B 150') - topOf('B'))).toBe(78);

  const top = topOf('B');
  await button('B').click();
  expect(profile().unfoldSet).toEqual(new Set(['A', 'C']));
  await expect.element(button('C')).toBeInViewport();
  // The header must stay under the pointer when its cards vanish, so its position is compared
  // exactly with the one before the tap.
  expect(topOf('B')).toBe(top);
});

test('the menu opens the providers, once there are any, and the settings', async () => {
  store.set(groupsProvider, [group('A', 'Selector', proxies(3))]);
  await showPage(<ProxiesView />, { store });
  const item = (name: string) => page.getByRole('menuitem', { name });
  await button('Show menu').click();
  await expect.element(item('Settings')).toBeVisible();
  expect(item('Providers').query()).toBeNull();
  await item('Settings').click();
  expect(page.getByText('Icon style').query()).toBeNull();
  await button('List').click();
  await expect.element(page.getByText('Icon style')).toBeVisible();
  // The list has no floating button, and its group is folded, so no card offers a delay test
  // either.
  await expect.element(button('Delay Test').first()).not.toBeInTheDocument();
  await button('Close').click();

  // Shared fields of both providers. 'sites' overrides the time with one before 1970, which stands
  // for never updated, so just one time text may appear.
  const provider = { path: null, subscriptionInfo: null, updateAt: now() };
  store.set(providersProvider, [
    ExternalProvider({ ...provider, name: 'nodes', type: 'Proxy', count: 3, vehicleType: 'HTTP' }),
    ExternalProvider({
      ...provider,
      name: 'sites',
      type: 'Rule',
      count: 0,
      vehicleType: 'File',
      updateAt: fromSeconds(-1e9),
    }),
  ]);
  await button('Show menu').click();
  await item('Providers').click();
  await expect.element(page.getByText('Just now  ·  3 entries')).toBeVisible();
  expect(page.getByText(/ago|Just now/).elements()).toHaveLength(1);
  expect(button('Upload').elements()).toHaveLength(2);
  // One syncs all providers, the other the only HTTP provider.
  expect(button('Sync').elements()).toHaveLength(2);
});
