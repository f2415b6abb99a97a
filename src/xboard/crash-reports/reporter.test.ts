/*
 * Drives crash reports from the caught error to the envelope that reaches the test panel. Sending
 * is asynchronous, so the tests wait for an arrival at the sink before they look at what was
 * received or logged. That nothing was sent is shown by sending one last known report and finding
 * it alone in the log. `SentryBootstrap` is a single shared object, and starting a new run on it
 * ends the one before.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { bridge } from '../../../bridge/client.ts';
import { fillDisk } from '../../../testing/full-disk.ts';
import { startPanelApp } from '../../../testing/panel/panel-app.ts';
import type { Panel } from '../../../testing/panel/start-panel.ts';
import { skipBackoff } from '../../../testing/panel/skip-backoff.ts';
import type { Store } from '../../common/atoms.ts';
import { preferences } from '../../native/preferences.ts';
import { xboardSdkProvider } from '../state.ts';
import { startCrashReports } from './early-start.ts';
import {
  sentryReportingPreferenceNotifierProvider,
  sentryReportingPreferenceProvider,
} from './preference.ts';
import { SentryBootstrap } from './reporter.ts';

const sink = '/api/1/envelope/';
const key = 'xb_sentry_reporting_enabled_v1';

/**
 * An envelope has one JSON text per line: its own header, the item's header, then the event, hence
 * index 2.
 */
const events = (panel: Panel) => panel.received(sink).map(({ text }) => JSON.parse(text.split('\n')[2]!));

/** Sends a last report from a run that is on. Whatever was sent before it has arrived by then. */
async function expectNothingSent(panel: Panel) {
  // Replaces the run under test by one that does not depend on the stored preference.
  SentryBootstrap.start(panel.brand.SENTRY_DSN!, 'test', Promise.resolve(true));
  SentryBootstrap.reportSwallowed(new Error('last'));
  await panel.arrival(sink);
  expect(panel.logs).toEqual(['Crash report: Error: last']);
}

async function openSwitch(store: Store) {
  const notifier = store.get(sentryReportingPreferenceNotifierProvider);
  // Until the state is loaded, `setEnabled` would only answer 'unavailable'.
  await notifier.load();
  return { notifier, state: () => store.get(sentryReportingPreferenceProvider) };
}

test('a report arrives with its stack, cause, tags and breadcrumbs, and without secrets', async () => {
  const { panel, store } = await startPanelApp({ email: 'anna@example.com' });
  startCrashReports();
  const sdk = store.get(xboardSdkProvider)!;
  const token = (await sdk.getToken())!;
  const { subscribeToken } = panel.data.accounts[0]!;
  await sdk.user.getUserInfo();
  // The panel refuses this login, which leaves the breadcrumb expected below.
  await sdk.auth.login('anna@example.com', 'mistyped-phrase');

  // The app has seen these two secrets, so they can be masked by value.
  const cause = new TypeError(`GET ${panel.url}/s/encrypted/${subscribeToken} failed for ${token}`);
  // The app has never seen these, so only their surroundings give them away. The password runs to
  // the end of its line, which takes "sesame" along with "open"; the others follow a quoted name,
  // "Bearer" and "/s/".
  const text = 'bad line\n  password: open sesame\n{"auth_data":"unseen-1"} Bearer unseen-2 /s/unseen-3';
  SentryBootstrap.reportSwallowed(new Error(text, { cause }), 'api:test');
  // Not an Error, and nothing in the value itself looks secret: it is masked because its key is
  // `password`.
  SentryBootstrap.reportSwallowed({ email: 'x', password: 'unseen-4' });
  await panel.arrival(sink, 2);

  const sent = panel.received(sink).map((request) => request.text);
  for (const secret of [token, subscribeToken, 'mistyped-phrase', 'sesame', 'unseen'])
    expect(sent.join()).not.toContain(secret);
  // Found by its tag, so the order of arrival does not matter.
  const event = events(panel).find(({ tags }) => tags['swallowed.where'] === 'api:test');
  expect(event).toMatchObject({
    release: 'sample@0.0.1+32',
    tags: { 'flavor.id': 'sample', 'endpoint.current': panel.url, 'auth.state': 'authenticated' },
    breadcrumbs: [{ category: 'sdk.http.business_rejection', data: { path: '/api/v1/passport/auth/login' } }],
    exception: { values: [{ type: 'TypeError', value: `GET ${panel.url} failed for …` }, { type: 'Error' }] },
  });
  // The cause comes first in the list, and the last frame is the innermost call, here the line
  // that made the TypeError.
  expect(event.exception.values[0].stacktrace.frames.at(-1).filename).toContain('reporter.test.ts');
});

test("the SDK's warnings are reported once, shortened and without e-mail addresses", async () => {
  skipBackoff();
  const { panel, store } = await startPanelApp();
  startCrashReports();
  const { auth, config } = store.get(xboardSdkProvider)!;
  const login = '/api/v1/passport/auth/login';
  for (const request of [1, 2]) {
    // The two messages differ only in the request number. The reporter turns numbers into 0 and
    // compares just the first 300 characters, so both have the same key and the second is dropped.
    const message = `Out of order, request ${request}, anna@example.com, ${'x'.repeat(300_000)}`;
    panel.respond(login, 500, { message });
    await auth.login('anna@example.com', 'password');
  }
  panel.respond('/api/v1/guest/comm/config', 404, { message: 'Another failure' });
  await config.getConfig().catch(() => {});
  await panel.arrival(sink, 2);
  expect(events(panel)).toMatchObject([
    { level: 'warning', message: expect.stringContaining('Out of order') },
    { message: expect.stringContaining('Another failure') },
  ]);
  const [report] = panel.received(sink).map(({ text }) => text);
  expect(report).not.toContain('example.com');
  // Each text is cut to 1000 characters, so the 300,000 of the message cannot get through.
  expect(report!.length).toBeLessThan(5000);
});

test('an error that returns is reported once per place', async () => {
  const { panel } = await startPanelApp();
  startCrashReports();
  // "try 0" and "try 1" from 'timer' share the key of "try 0". "try 2" comes from 'sync', and the
  // place is part of the key, so it is sent.
  const places = ['timer', 'timer', 'sync'];
  for (const [i, where] of places.entries()) SentryBootstrap.reportSwallowed(new Error(`try ${i}`), where);
  SentryBootstrap.reportSwallowed(new Error('last'));
  await panel.arrival(sink, 3);
  expect(panel.logs).toEqual(['try 0', 'try 2', 'last'].map((text) => `Crash report: Error: ${text}`));
});

test('turning reports off stops them at once, and holds after a restart', async () => {
  const { panel, store } = await startPanelApp();
  startCrashReports();
  const { notifier, state } = await openSwitch(store);
  // Both calls start before either save ends: the first has already marked the state as saving
  // when the second looks.
  expect(await Promise.all([notifier.setEnabled(false), notifier.setEnabled(false)])).toEqual([
    'restartRequired',
    'busy',
  ]);
  SentryBootstrap.reportSwallowed(new Error('after the switch'));
  // Turning it back on is refused while a restart is due, so the stored choice stays false.
  expect(await notifier.setEnabled(true)).toBe('restartRequired');
  expect(state()).toMatchObject({ enabled: false, saving: false, restartRequired: true });

  // Stands for the restart: it reads the preference anew, finds false, and the run drops its
  // reports.
  startCrashReports();
  SentryBootstrap.reportSwallowed(new Error('after the restart'));
  expect(await preferences.get(key)).toBe(false);
  await expectNothingSent(panel);
});

test('a choice that cannot be saved changes nothing', async () => {
  const { panel, store } = await startPanelApp();
  startCrashReports();
  const { notifier, state } = await openSwitch(store);
  fillDisk(() => true);
  // The save fails before `setEnabled` gets to stopping the reporter, so the run goes on.
  expect(await notifier.setEnabled(false)).toBe('persistenceFailed');
  expect(state()).toMatchObject({ enabled: true, saving: false, restartRequired: false });
  SentryBootstrap.reportSwallowed(new Error('still on'));
  await panel.arrival(sink);
});

// The failed read left this run off. A stored true therefore needs a restart, while a stored false
// already agrees with the run.
test.each([
  [true, 'restartRequired'],
  [false, 'success'],
])('an unreadable preference turns reports off; a retry that reads %s gives %s', async (stored, result) => {
  const { panel, store } = await startPanelApp();
  await preferences.set(key, stored);
  // Rejects just the next bridge call, which is the start-up read. It has to come after the `set`
  // above, or that call would take the failure.
  const call = vi.spyOn(bridge, 'call').mockRejectedValueOnce(new Error('unreadable'));
  onTestFinished(() => call.mockRestore());
  startCrashReports();
  const { notifier, state } = await openSwitch(store);
  expect(state()).toBe('failed');
  expect(await notifier.retry()).toBe(result);
  expect(state()).toMatchObject({ enabled: stored });
  SentryBootstrap.reportSwallowed(new Error('unwanted'));
  // Starting the next run aborts what the old one is still sending. Waiting for one read first
  // gives an unwanted report the chance to show up.
  await preferences.get(key);
  await expectNothingSent(panel);
});

// Neither text passes `isDsn`: one is empty, the other has no key before the host.
test.each(['', 'https://no-key.test/1'])('with the DSN "%s" the switch is unavailable', async (dsn) => {
  const { store } = await startPanelApp({ brand: { SENTRY_DSN: dsn } });
  startCrashReports();
  const { notifier, state } = await openSwitch(store);
  expect(state()).toMatchObject({ configured: false });
  expect(await notifier.setEnabled(false)).toBe('unavailable');
});
