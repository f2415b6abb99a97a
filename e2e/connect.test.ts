/** Starting and stopping against the real host and core: whatever happens, the app shows the actual state. */
import { afterEach, beforeEach, describe, expect, onTestFinished, test } from 'vitest';
import { bridge } from '../bridge/client.ts';
import { fetchBy, startSite } from '../testing/servers.ts';
import { disconnectCore } from '../src/actions/connect/connect-core.ts';
import { coreActionProvider } from '../src/actions/core-action.ts';
import { profilesActionProvider } from '../src/actions/profiles/profiles-action.ts';
import { appPath } from '../src/common/app-path.ts';
import { coreController } from '../src/core/core-controller.ts';
import { service } from '../src/core/service.ts';
import { totalTrafficProvider } from '../src/providers/activity.ts';
import { groupsProvider } from '../src/providers/proxies.ts';
import { coreStatusProvider } from '../src/providers/running.ts';
import { currentProfileIdProvider } from '../src/providers/settings.ts';
import {
  clearNotices,
  ConnectApp,
  crashCore,
  invalidText,
  notices,
  portInUse,
  profileText,
} from './connect-app.ts';

let app: ConnectApp;

// The void drops the assigned value, so that the hook returns nothing to Vitest, which would take
// a returned function for a teardown.
beforeEach(async () => void (app = await ConnectApp.start()));
afterEach(() => app.stop());

test('a connect runs its steps in order and yields groups and traffic; a stop undoes it', async () => {
  const up = [
    'init',
    'syncState',
    'getIsInit',
    'initBrask',
    'getConfig',
    'setupConfig',
    'startListener',
    'start',
  ];
  const down = ['stopListener', 'stop', 'resetTraffic'];
  // The splice empties the log, so each call yields only what was sent since the previous one.
  // Other requests, such as those for groups or traffic, are filtered out.
  const steps = () => app.sent.splice(0).filter((name) => [...up, ...down].includes(name));
  const id = await app.addProfile('A');
  // Disconnected first, so that the start has to go through every step from init on.
  await disconnectCore(app.store);
  await app.setup.updateStatus(true);
  expect(steps()).toEqual(up);
  await app.expectRunning(true);
  await app.expectActive(id, 'A');
  // A real download makes the traffic greater than zero. Without it, the check for 0 after the
  // stop would prove nothing.
  await fetchBy('http', app.port, `${app.host.address}/facts.json`);
  await expect.poll(() => app.store.get(totalTrafficProvider).down).toBeGreaterThan(0);
  await expect.poll(() => app.store.get(coreStatusProvider)).toBe('connected');

  await app.setup.updateStatus(false);
  expect(steps()).toEqual(down);
  await app.expectRunning(false);
  expect(app.store.get(totalTrafficProvider).down).toBe(0);
  expect(notices()).toEqual([]);
});

// Each of the six steps is combined with four competing actions and a crash, which makes 30 tests.
// getRunTime is requested after the start itself, so the late phase is covered too.
describe.each(['init', 'getConfig', 'setupConfig', 'startListener', 'start', 'getRunTime'])(
  'while a start waits for %s',
  (step) => {
    // The actions are functions because app is not assigned yet when this table is built, and
    // because they may run only while the step is held. The boolean is whether the proxy runs in
    // the end: the latest request decides, and a restart of the core keeps the pending start.
    const whatHappens: [string, () => Promise<unknown>, boolean][] = [
      ['a stop', () => app.setup.updateStatus(false), false],
      ['a second start', () => app.setup.updateStatus(true), true],
      ['a stop and a start', () => Promise.all([false, true].map((on) => app.setup.updateStatus(on))), true],
      ['a restart of the core', () => app.store.get(coreActionProvider).initCore(), true],
    ];
    test.each(whatHappens)('%s decides the final state', async (_what, happen, isRunning) => {
      await app.addProfile('A');
      await disconnectCore(app.store);
      const held = app.holdResponse(step);
      const start = app.setup.updateStatus(true);
      const release = await held;
      // Not awaited yet: an action may itself have to wait for the held start, and would then
      // never finish before the release.
      const happened = happen();
      // One round trip, so that the competing action gets as far as it can before the start continues.
      await service.runningSince();
      release();
      await Promise.all([start, happened]);
      await app.expectRunning(isRunning);
      expect(notices()).toEqual([]);
    });

    test('a crash leaves it stopped', async () => {
      await app.addProfile('A');
      await disconnectCore(app.store);
      const held = app.holdResponse(step);
      const start = app.setup.updateStatus(true);
      const release = await held;
      await crashCore();
      // The host has to have noticed the crash before the release, or the start could continue as
      // if the core were still there.
      await expect.poll(() => app.host.output()).toContain('The core has crashed');
      release();
      await start;
      await app.expectRunning(false);
      expect(app.store.get(coreStatusProvider)).toBe('disconnected');
      // The notice may differ with the step that was interrupted, so only its presence is checked.
      expect(notices()).not.toEqual([]);
    });
  },
);

test('a start waits for a slow stop before it, which would turn its VPN off', async () => {
  await app.addProfile('A');
  await app.setup.updateStatus(true);
  const stopHeld = app.holdResponse('stopListener');
  // Both are requested without a pause in between, so the start arrives while the stop is still in
  // progress.
  const both = Promise.all([app.setup.updateStatus(false), app.setup.updateStatus(true)]);
  const releaseStop = await stopHeld;
  // Time enough for a start that does not wait.
  for (let i = 0; i < 3; i++) await coreController.getIsInit();
  releaseStop();
  await both;
  await app.expectRunning(true);
});

describe('a start with a profile that the core has accepted', () => {
  const steps = () => app.sent.filter((name) => ['setupConfig', 'startListener', 'start'].includes(name));

  test('listens first and applies the profile afterwards', async () => {
    await app.addProfile('A');
    // This set-up is what makes the core accept A. Its requests are then cleared from the log, so
    // the setupConfig expected below belongs to the start.
    await app.setup.prepareCore();
    app.sent.length = 0;
    await app.setup.updateStatus(true);
    await app.expectRunning(true);
    // Polled, because updateStatus may return before the profile has been applied.
    await expect.poll(steps).toEqual(['startListener', 'start', 'setupConfig']);
  });

  test('applies changed settings first, since the old ones may be why it could not start', async () => {
    const other = await startSite((_request, response) => response.end());
    onTestFinished(() => other.stop());
    // A taken SOCKS port makes the first start fail although the profile is valid.
    app.changeSettings({ socksPort: other.port });
    await app.addProfile('A');
    await app.setup.updateStatus(true);
    await app.expectRunning(false);
    // The core still has the taken port from the failed start. If it listened first, as in the
    // previous test, it would fail again, so the new value has to be sent before.
    app.changeSettings({ socksPort: 0 });
    await app.setup.updateStatus(true);
    await app.expectRunning(true);
  });
});

test('a failed switch while stopped reverts to the last profile, or lists no groups if that is gone', async () => {
  const [first, broken] = [await app.addProfile('A'), await app.addProfile('B', invalidText)];
  // Gives the core A's configuration without starting the proxy, so there is a profile to revert
  // to.
  await app.setup.prepareCore();
  app.store.set(currentProfileIdProvider, broken);
  await app.expectActive(first, 'A');
  await app.store.get(profilesActionProvider).deleteProfile(first);
  // The switch back to B cannot succeed and A no longer exists. The groups have to go, while B
  // stays selected.
  await expect.poll(() => app.store.get(groupsProvider)).toEqual([]);
  expect(app.store.get(currentProfileIdProvider)).toBe(broken);
});

describe('a start that fails ends stopped and says why', () => {
  test.each([
    ['an invalid configuration', invalidText, 'proxy group "X": "Nope" not found'],
    ['a missing file', null, 'The file is missing. Update the profile or add it again.'],
  ])('%s, even when the core still has an older one', async (_what, text, reason) => {
    const file = appPath.profile(await app.addProfile('B'));
    // With the intact file, the core gets a working configuration of B. The second set-up, after
    // the file is damaged or deleted, fails and leaves the core with that older one.
    await app.setup.prepareCore();
    await (text === null ? bridge.call('file.delete', file) : bridge.call('file.write', file, text));
    await app.setup.prepareCore();
    // The failed set-up has already given its reason. Clearing it shows that the start states the
    // reason again by itself.
    clearNotices();
    await app.setup.updateStatus(true);
    await app.expectRunning(false);
    expect(app.sent).not.toContain('start');
    expect(notices()).toEqual([`The profile “B” cannot be used: ${reason}`]);
  });

  test('port in use', async () => {
    await app.addProfile('A');
    const unblock = await app.blockPort();
    await app.setup.updateStatus(true);
    // The port is freed before the check, which could otherwise find the blocker there instead of
    // the proxy.
    await unblock();
    await app.expectRunning(false);
    expect(notices()).toEqual([portInUse(app.port)]);
  });

  // The failures take different forms: init returns the error text that becomes the notice, null
  // stands for no answer, and start reports failure with false.
  test.each([
    ['init', 'The core cannot be loaded', 'The core cannot be loaded'],
    ['initBrask', null, 'The core is not responding'],
    ['getConfig', null, 'The core is not responding'],
    ['setupConfig', null, 'The core is not responding'],
    ['startListener', null, 'The core is not responding'],
    ['start', false, 'The proxy could not be started'],
  ])('%s returns %s; the next start works', async (step, response, notice) => {
    await app.addProfile('A');
    await disconnectCore(app.store);
    app.stubs.set(step, async () => response);
    await app.setup.updateStatus(true);
    await app.expectRunning(false);
    expect(notices()).toEqual([notice]);
    // Nothing is repaired in between, so the failed start must not leave a state behind that
    // blocks this one.
    await app.setup.updateStatus(true);
    await app.expectRunning(true);
    // Asked of the core itself, since initBrask may have been the step that failed the first time.
    expect(await coreController.getIsInit()).toBe(true);
  });
});

test('a missing file is downloaded again, not through the proxy port that is still closed', async () => {
  const site = await startSite((_request, response) => response.end(profileText('A')));
  onTestFinished(() => site.stop());
  // A request to 127.0.0.1 would go direct in any case.
  const id = await app.addProfile('A', null, `http://localhost:${site.port}/`);
  // The start finds no file and downloads it while the port is still closed. A request sent
  // through that port would fail and leave a notice.
  await app.setup.updateStatus(true);
  expect(notices()).toEqual([]);
  await app.expectRunning(true);
  await app.expectActive(id, 'A');
});

test.each([
  [
    'another profile is chosen',
    async (other: bigint) => app.store.set(currentProfileIdProvider, other),
    true,
  ],
  ['the proxy is stopped', () => app.setup.updateStatus(false), false],
])('a stalled download of a missing file is aborted when %s', async (_when, happen, isRunning) => {
  // A handler that never answers keeps the download open until the app gives up.
  const site = await startSite(() => {});
  onTestFinished(() => site.stop());
  await app.addProfile('A', null, `http://127.0.0.1:${site.port}/`);
  const other = await app.addProfile('B');
  const start = app.setup.updateStatus(true);
  // The request has to have reached the site first, or there would be no download to abort.
  await expect.poll(() => site.hosts).toHaveLength(1);
  await happen(other);
  // Well before the download's own timeout.
  await expect.poll(() => site.sockets.size, { timeout: 20_000 }).toBe(0);
  await start;
  // A new choice of profile redirects the start to B, so the proxy runs. A stop ends the start
  // together with its download, and neither counts as an error.
  await app.expectRunning(isRunning);
  expect(notices()).toEqual([]);
});

describe('a page that finds the core still running from the previous page', () => {
  beforeEach(async () => {
    await app.addProfile('A');
    await app.setup.prepareCore();
    // Called on the core directly, so the port is open without the app having started anything.
    await coreController.startListener();
    // The new page has no connection yet, but the core lives on.
    app.stubs.set('shutdown', async () => true);
    // The stubbed shutdown only reports success, so this drops the app's connection and leaves the
    // core running with its port open.
    await disconnectCore(app.store);
  });

  test('can stop the VPN before it has connected', async () => {
    // The VPN is on while the app has no connection to the core, and the stop has to work without
    // a start before it.
    await service.startVpn();
    await app.setup.updateStatus(false);
    await app.expectRunning(false);
  });

  test('closes the port of a start that was left half done', async () => {
    // The port is open but the VPN was not started, so this state must not be taken for a running
    // proxy.
    await app.setup.initStatus();
    await app.expectRunning(false);
  });
});
