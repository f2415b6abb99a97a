/*
 * Runs the dashboard in a real browser page against a component host shared by all tests. Each
 * test works with its own store: it sets values there or clicks in the page, then checks the other
 * side, so both directions between the store and the view are covered. The actions that would
 * restart the core or start the proxy are replaced by spies on the objects held in that store, so
 * the store has to be the one passed to `showPage`.
 */
import { flushSync } from 'react-dom';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { coreActionProvider } from '../../actions/core-action.ts';
import { setupActionProvider } from '../../actions/setup-action.ts';
import { newStore } from '../../common/atoms.ts';
import { connectComponentHost } from '../../../testing/component-host.ts';
import { Profile } from '../../models/profile.ts';
import { AppSettingProps } from '../../models/settings.ts';
import { Traffic } from '../../models/traffic.ts';
import { waitingMessages } from '../../navigation/messages.ts';
import { totalTrafficProvider, Traffics } from '../../providers/activity.ts';
import { Profiles } from '../../providers/database/profiles.ts';
import { localIpProvider } from '../../providers/device.ts';
import { networkDetectionProvider } from '../../providers/network-detection.ts';
import { coreStatusProvider, runTimeProvider } from '../../providers/running.ts';
import {
  appSettingProvider,
  patchBraskConfigProvider,
  vpnSettingProvider,
} from '../../providers/settings.ts';
import { showPage } from '../../../testing/show-page.tsx';
import { CoreStatusButton } from './CoreStatusButton.tsx';
import { DashboardView } from './DashboardView.tsx';
import { StartButton } from './StartButton.tsx';

/**
 * Assigned in `beforeAll`, so it must not be used while the tests are being collected.
 */
let host: Awaited<ReturnType<typeof connectComponentHost>>;
beforeAll(async () => void (host = await connectComponentHost()));
afterAll(() => host.stop());

/**
 * Matches the whole name. Otherwise "Add" would also find "Add: VPN".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const savedCards = (store: ReturnType<typeof newStore>) => store.get(appSettingProvider).dashboardWidgets;

test('cards are removed and added in edit mode, and the last one is restored if all are removed', async () => {
  const { store, navigator } = await showPage(<DashboardView />);
  // Kept for a comparison by identity: entering edit mode must not write the setting at all, not
  // even an equal list.
  const initial = savedCards(store);
  await button('Edit').click();
  expect(savedCards(store)).toBe(initial);
  for (const card of ['Network speed', 'Traffic usage', 'Network detection', 'Intranet IP'])
    await button(`Remove ${card}`).click();
  // The first change also drops the stored cards of other platforms.
  expect(savedCards(store)).toEqual(['outboundMode']);

  // The test host counts as a phone, so the VPN card is offered and the TUN card, which is for
  // desktops, is not.
  await button('Add').click();
  await button('Add: VPN').click();
  await expect.element(button('Add: VPN')).not.toBeInTheDocument();
  // Can be checked without waiting, because the list has already been updated by the line before.
  expect(button('Add: TUN').query()).toBeNull();
  expect(savedCards(store)).toEqual(['outboundMode', 'vpnButton']);
  // Closes the sheet only. Edit mode is still on, as the remove buttons used next show.
  navigator.back();

  await button('Remove VPN').click();
  await button('Remove Outbound mode').click();
  // While editing, the dashboard may be empty. The card comes back only when editing ends.
  await expect.element(page.getByRole('radio')).not.toBeInTheDocument();
  // Leaves edit mode through the back guard. Of the two cards removed, the outbound mode card went
  // last, so it is the one restored, on screen and in the setting.
  navigator.back();
  await expect.element(button('Edit')).toBeVisible();
  await expect.element(page.getByRole('radio', { name: 'Rule' })).toBeVisible();
  expect(savedCards(store)).toEqual(['outboundMode']);
});

test('the cards show the values in the store', async () => {
  const store = newStore();
  store.set(
    appSettingProvider,
    AppSettingProps({ dashboardWidgets: ['networkSpeed', 'trafficUsage', 'networkDetection', 'intranetIp'] }),
  );
  // 1536 / 1024 = 1.5, hence the 1.5KB/s expected below.
  store.set(Traffics.add, Traffic({ up: 1536, down: 0 }));
  // Two different units: 5 * 1024 ** 3 bytes are 5GB, and 2 * 1024 ** 5 bytes are 2048TB, since
  // terabytes are the largest unit in use.
  store.set(totalTrafficProvider, Traffic({ up: 5 * 1024 ** 3, down: 2 * 1024 ** 5 }));
  store.set(localIpProvider, '');
  const { screen } = await showPage(<DashboardView />, { store });
  // The matcher collapses whitespace, so the three spaces between the two speeds in the card are a
  // single one here.
  for (const text of ['↑ 1.5KB/s ↓ 0B/s', '5GB', '2048TB', 'No network'])
    await expect.element(screen.baseElement).toHaveTextContent(text);

  // A finished detection without a result is the timeout case. The result set afterwards must
  // replace that text and bring up the flag.
  store.set(networkDetectionProvider, { isLoading: false, ipInfo: null });
  await expect.element(page.getByText('Timeout')).toBeVisible();
  store.set(networkDetectionProvider, { isLoading: false, ipInfo: { ip: '192.0.2.7', countryCode: 'de' } });
  await expect.element(page.getByText('192.0.2.7')).toBeVisible();
  await expect.element(page.getByText('🇩🇪')).toBeVisible();
});

test("a card's switch changes its setting, and the rest of the card opens related settings", async () => {
  const store = newStore();
  store.set(appSettingProvider, AppSettingProps({ dashboardWidgets: ['vpnButton'] }));
  // Read before the click, to show that the switch changes `enable` and leaves the other VPN
  // settings as they were.
  const before = store.get(vpnSettingProvider);
  await showPage(<DashboardView />, { store });
  await page.getByRole('switch', { name: 'VPN' }).click();
  expect(store.get(vpnSettingProvider)).toEqual({ ...before, enable: false });
  // The name of the card's button goes on after the label, so the exact match of `button` would
  // not find it.
  await page.getByRole('button', { name: /^VPN/ }).click();
  await expect.element(page.getByRole('dialog', { name: 'VPN' })).toHaveTextContent('System proxy');
});

test('both outbound mode cards change the mode and stay in sync', async () => {
  const store = newStore();
  store.set(appSettingProvider, AppSettingProps({ dashboardWidgets: ['outboundMode', 'outboundModeV2'] }));
  await showPage(<DashboardView />, { store });
  // Each mode exists once per card. The cards are in the order of the setting, so `first()` is the
  // card with radio buttons and `last()` the segmented control.
  const radios = (name: string) => page.getByRole('radio', { name });
  // Clicks in the first card and checks the second, then does the reverse, so that both directions
  // are covered.
  await page.getByText('Global').first().click();
  await expect.element(radios('Global').last()).toBeChecked();
  await radios('Direct').last().click();
  await expect.element(radios('Direct').first()).toBeChecked();
  expect(store.get(patchBraskConfigProvider).mode).toBe('direct');
});

test('the core restarts only after confirmation, and not while it is connecting', async () => {
  const store = newStore();
  // Resolves at once without restarting anything. It has to be in place before the button is
  // pressed.
  const restart = vi.spyOn(store.get(coreActionProvider), 'initCore').mockResolvedValue();
  store.set(coreStatusProvider, 'connecting');
  await showPage(<CoreStatusButton />, { store });
  await page.getByRole('button', { name: 'Connecting' }).click();
  // No question may be waiting: a press while connecting must end before the dialog, not just
  // before the restart.
  expect(waitingMessages.questions.items.get()).toEqual([]);

  store.set(coreStatusProvider, 'connected');
  await button('Core status').click();
  await expect.element(page.getByRole('dialog')).toHaveTextContent('force restart');
  await button('Cancel').click();
  // The status changes from connected to disconnected after the cancel, so the second question
  // comes from the other look of the button.
  store.set(coreStatusProvider, 'disconnected');
  await button('Disconnected').click();
  // Checked while the second dialog is open, so it covers both the cancelled question and the one
  // not yet answered.
  expect(restart).not.toHaveBeenCalled();
  await button('Confirm').click();
  // The restart follows once the answer has been delivered, which may be after the click returns,
  // so the check polls.
  await expect.poll(() => restart).toHaveBeenCalledOnce();
});

test('the start button applies only the last tap, and then shows the actual state', async () => {
  // While running, the button's name includes the uptime.
  const named = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) });
  const store = newStore();
  await showPage(<StartButton />, { store });
  await expect.element(named('Start')).not.toBeInTheDocument();
  // The button appears as soon as the store has a profile, without a new render from the test.
  await store.set(Profiles.putProfile, Profile({ id: 1n, autoUpdateDuration: 0 }));

  // Imitates the outcome of a real call: an uptime of 0 means started, and null means stopped.
  const updateStatus = vi
    .spyOn(store.get(setupActionProvider), 'updateStatus')
    .mockImplementation(async (start) => store.set(runTimeProvider, start ? 0 : null));
  await expect.element(named('Start')).toBeVisible();
  // The element is looked up once and reused. `tap` compares it with the result of a new query,
  // which shows that the button changes its name but is not replaced.
  const toggle = named('Start').element() as HTMLElement;
  /** Checks the new look in the same tick, so that the debounce cannot fire before it or between two taps. */
  const tap = (next: string) => {
    // `flushSync` makes React render the click before the next line, so the new name can be
    // queried without waiting.
    flushSync(() => toggle.click());
    expect(named(next).query()).toBe(toggle);
  };
  // The names are those shown after each tap. The last one is "Stop", so the state finally
  // requested is true, and exactly one call with true must follow.
  for (const next of ['Stop', 'Start', 'Stop']) tap(next);
  await expect.poll(() => updateStatus.mock.calls).toEqual([[true]]);
  await expect.element(named('Stop')).toBeVisible();
  // 3,661,000 ms are 3600 + 60 + 1 seconds, one of each unit.
  store.set(runTimeProvider, 3_661_000);
  await expect.element(page.getByText('01:01:01')).toBeVisible();

  // Simulate a failed start.
  store.set(runTimeProvider, null);
  await expect.element(named('Start')).toBeVisible();
  // A start that changes nothing leaves the button as it was.
  updateStatus.mockResolvedValue();
  // The button shows "Stop" while the request is pending. The mock now leaves the uptime at null,
  // so once the request is cleared the name must return to "Start".
  tap('Stop');
  await expect.element(named('Start')).toBeVisible();
});
