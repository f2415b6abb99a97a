/*
 * Drives the whole sync in a running app against a local panel, from sign-in to the stored and
 * applied profile. Tests bend the panel's data or responses, or hold a request or bridge call
 * midway, then compare the outcome that the sync returns with the remembered one and with the
 * profiles in storage. Signing in starts a sync by itself, so anything that must affect the first
 * sync is set up before it. Retry and resume tests replace the timers or the clock, which are
 * restored after each test.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { bridge } from '../../../bridge/client.ts';
import { gigabyte } from '../../../sample/data.ts';
import { bootstrapDocument, subscriptionDocument } from '../../../sample/documents.ts';
import { testSiteUrl } from '../../../sample/lines.ts';
import { fillDisk } from '../../../testing/full-disk.ts';
import { holdCall } from '../../../testing/hold-call.ts';
import { startPanelApp } from '../../../testing/panel/panel-app.ts';
import { signIn } from '../../../testing/panel/start-module.ts';
import { startPanel, type Panel } from '../../../testing/panel/start-panel.ts';
import { noProfiles, storedProfiles, subscriptionPath } from '../../../testing/panel/synced-profiles.ts';
import { fetchBy, freePort } from '../../../testing/servers.ts';
import { profilesActionProvider } from '../../actions/profiles/profiles-action.ts';
import { setupActionProvider } from '../../actions/setup-action.ts';
import { appPath } from '../../common/app-path.ts';
import { service } from '../../core/service.ts';
import { currentProfileProvider } from '../../providers/current-profile.ts';
import { initProvider } from '../../providers/running.ts';
import { currentProfileIdProvider, patchBraskConfigProvider } from '../../providers/settings.ts';
import { userProfileProvider } from '../panel/account-data.ts';
import { authStateNotifierProvider } from '../session/session.ts';
import { connectBlockProvider } from '../shell/home/connect-gate.ts';
import { unavailableReasonProvider } from '../shell/nodes/unavailable-reason.ts';
import { injectedRaceControllerProvider } from '../state.ts';
import { day } from '../util/interval.ts';
import { isSyncingProvider, lastSyncOutcomeProvider, subscriptionServiceProvider } from './sync.ts';
import { SubscriptionTriggers } from './triggers.ts';

const anna = 'anna@example.com';
afterEach(() => void vi.useRealTimers());

async function startApp() {
  const app = await startPanelApp();
  const subscription = app.store.get(subscriptionServiceProvider);
  const session = app.store.get(authStateNotifierProvider);
  return { ...app, subscription, session, path: subscriptionPath(app.panel) };
}

/** Signed in, with the first sync done and its requests forgotten. */
async function startSynced() {
  const app = await startApp();
  await signIn(app.store, anna);
  expect(await app.subscription.sync()).toBe('ok');
  // The array is emptied in place, because the panel goes on recording into the same one. Tests
  // that count requests then start from zero.
  app.panel.requests.length = 0;
  return app;
}

test('signing in gives a profile that carries traffic; signing out stops the proxy and removes it', async () => {
  const { panel, store, session } = await startApp();
  await signIn(store, anna);
  // Signing in does not wait for the sync that it starts, so the profile has to be polled for.
  await expect.poll(() => store.get(currentProfileProvider)).toMatchObject({ label: '我的套餐', url: '' });

  const mixedPort = await freePort();
  store.set(patchBraskConfigProvider, (config) => ({ ...config, mixedPort }));
  const line = panel.lines[1]!.name;
  store.get(profilesActionProvider).updateCurrentSelectedMap('节点选择', line);
  await store.get(setupActionProvider).updateStatus(true);
  // The response names the line it left by, which proves that the selected node carried the
  // request and not merely that a proxy is running.
  expect(await fetchBy('http', mixedPort, testSiteUrl)).toBe(`200 This request left by ${line}\n`);

  await session.signOut();
  expect(await service.runningSince()).toBeNull();
  expect(await storedProfiles()).toEqual(noProfiles);
  expect([store.get(currentProfileIdProvider), store.get(lastSyncOutcomeProvider)]).toEqual([null, null]);
});

test('when the current endpoint returns garbage, the one that serves takes its place', async () => {
  const panel = await startPanel();
  // The mirror shares the panel's data, so it knows the same accounts and can serve the same
  // subscription.
  const mirror = await startPanel({ data: panel.data });
  onTestFinished(() => mirror.stop());
  const endpoints = { api: [panel.url], subscription: [panel.url, mirror.url] };
  panel.respond('/bootstrap.json', 200, bootstrapDocument(panel.data.key, endpoints));
  panel.respond(subscriptionPath(panel), 200, 'garbage');
  // The mirror fails its probe, so it cannot win the race.
  mirror.respond('/api/v1/guest/comm/config', 404, '');
  const { store } = await startPanelApp({ panel, email: anna });
  expect(await store.get(subscriptionServiceProvider).sync()).toBe('ok');
  // The sync reports the endpoint that served, which moves the mirror ahead of the panel although
  // the bootstrap document lists it second.
  expect(store.get(injectedRaceControllerProvider)?.orderedSubscriptionEndpoints()[0]?.url).toBe(mirror.url);
});

test('without a subscribe URL, the account tells a missing plan from a failure', async () => {
  const { panel, subscription } = await startSynced();
  const syncWithoutUrl = () => {
    // Only one request is rejected, so the question about the account that follows it gets an
    // answer. With a plan the outcome stays 'failed'; without one it is 'noSubscription'.
    panel.fail('/api/v1/user/getSubscribe', 'rejection', 1);
    return subscription.sync();
  };
  expect(await syncWithoutUrl()).toBe('failed');
  panel.data.accounts[0]!.planId = null;
  expect(await syncWithoutUrl()).toBe('noSubscription');

  panel.requests.length = 0;
  panel.respond('/api/v1/user/getSubscribe', 429, { message: 'Too Many Requests' });
  expect(await subscription.sync()).toBe('failed');
  // A rate limit skips the question about the account, since that would only add to the load. A
  // second request here would mean that the check for it is gone.
  expect(panel.received('/api/v1/user/getSubscribe'), 'requests to an overloaded panel').toHaveLength(1);
});

test('an unusable response fails and leaves the working profile untouched', async () => {
  const { panel, store, subscription, path } = await startSynced();
  const before = await storedProfiles();
  const sealed = (profile: string) => subscriptionDocument(panel.data.key, profile);
  const changed = Buffer.from(sealed('proxies: []').encrypted, 'base64');
  changed[14]! ^= 1;
  // The bodies fail at different depths. The changed byte differs by a single bit. The oversized
  // one has 13,000,000 characters, which base64 turns into more than 17,000,000. The last one
  // decrypts and has proxies, but its rule names a target that does not exist, so only the core's
  // validation can turn it down.
  const bodies = {
    'wrong key': subscriptionDocument(Buffer.alloc(32).toString('base64'), 'proxies: []'),
    'changed byte': { encrypted: changed.toString('base64') },
    'HTML page': '<html><body><h1>Sign in to this Wi-Fi</h1></body></html>',
    oversized: sealed(`proxies: []\n#${'x'.repeat(13_000_000)}`),
    'rejected by the core': sealed('proxies: []\nrules: ["MATCH,Nowhere"]'),
  };
  for (const [name, body] of Object.entries(bodies)) {
    panel.respond(path, 200, body);
    expect(await subscription.sync(), name).toBe('failed');
    expect(await storedProfiles(), name).toEqual(before);
  }
  expect(store.get(currentProfileProvider)).toEqual(before.rows[0]);
});

test("the plan's state is the outcome, and is remembered until the panel says otherwise", async () => {
  const { panel, store, subscription, path } = await startSynced();
  const account = panel.data.accounts[0]!;
  const original = { ...account };
  for (const [change, outcome] of [
    [{ expiredAt: 1 }, 'subscriptionExpired'],
    [{ planId: null }, 'noSubscription'],
    [{ download: 100_000 * gigabyte }, 'trafficExhausted'],
  ] as const) {
    // The original values are put back first, so that each case changes one thing only and the
    // cases do not pile up.
    Object.assign(account, original, change);
    expect(await subscription.sync()).toBe(outcome);
  }
  panel.respond(path, 429, '');
  expect(await subscription.sync()).toBe('failed');
  // The failed request returned 'failed' to its caller, but says nothing about the plan, so the
  // last state that the panel gave, from the final case of the loop, stays.
  expect(store.get(lastSyncOutcomeProvider)).toBe('trafficExhausted');

  panel.recover();
  Object.assign(account, original);
  SubscriptionTriggers.afterPayment(store);
  await expect.poll(() => store.get(lastSyncOutcomeProvider)).toBe('ok');
});

/**
 * Only the first request is held, so a later one from another session gets through.
 */
const holdRequest = (panel: Panel, path: string) => {
  panel.fail(path, 'silent', 1);
  return { reached: panel.arrival(path), release: () => panel.release() };
};

const stages = {
  'the subscribe URL': (panel: Panel) => holdRequest(panel, '/api/v1/user/getSubscribe'),
  'the download': (panel: Panel) => holdRequest(panel, subscriptionPath(panel)),
  'the index row': () => holdCall(/insert into .*xboard_profile_index/),
  'the validation': () => holdCall(/validateConfig/),
  'the profile row': () => holdCall(/insert into ..profiles/),
};

test.each(
  Object.entries(stages).flatMap(([stage, hold]) => [
    { stage, hold, event: 'a sign-out' },
    { stage, hold, event: 'another sign-in' },
  ]),
)('$event during $stage leaves nothing of the first account', async ({ hold, event }) => {
  const { panel, store, subscription, session } = await startApp();
  // The hold must be in place before the sign-in, which already starts the sync that is to be
  // caught.
  const { reached, release } = hold(panel);
  await signIn(store, anna);
  const first = subscription.sync();
  await reached;

  const ended = event === 'a sign-out' ? session.signOut() : signIn(store, 'boris@example.com');
  // The sync has to count as ended while its request or call is still held. Only then is it
  // released, to show that the late answer stores nothing.
  await expect.poll(() => store.get(isSyncingProvider)).toBe(false);
  release();
  await ended;
  expect(await first).toBe('skipped');
  // The second account has no plan, so its own sync stores no profile either, and whatever is
  // found in storage would be left from the first account.
  const outcome = event === 'a sign-out' ? null : 'noSubscription';
  await expect.poll(() => store.get(lastSyncOutcomeProvider)).toBe(outcome);
  expect(await storedProfiles()).toEqual(noProfiles);
  expect(store.get(currentProfileIdProvider)).toBeNull();
});

// The first two downloads are held, and during each a forced and a plain sync are asked for. Each
// forced one discards the download under way and causes another, which makes three downloads for
// five calls. All five callers get the result of the last.
test('a forced sync gets a download that began after it, also during a rerun', async () => {
  const { panel, subscription, path } = await startSynced();
  panel.data.accounts[0]!.expiredAt = 1;
  panel.fail(path, 'silent', 2);
  const outcomes = [subscription.sync()];
  for (const count of [1, 2]) {
    await panel.arrival(path, count);
    // The account is renewed only after the second download has reached the panel, so the third is
    // the one that must see the change.
    if (count === 2) panel.data.accounts[0]!.expiredAt = null;
    outcomes.push(subscription.sync({ force: true }), subscription.sync());
    panel.release();
  }
  expect(new Set(await Promise.all(outcomes))).toEqual(new Set(['ok']));
  expect(panel.received(path)).toHaveLength(3);
});

test('a sync replaces and applies the profile, and keeps a node that was picked meanwhile', async () => {
  const { panel, store, subscription, path } = await startSynced();
  store.set(initProvider, true);
  const id = store.get(currentProfileIdProvider);
  const changed = 'rules: ["DOMAIN,new.test,DIRECT"]\nproxies: []';
  panel.respond(path, 200, subscriptionDocument(panel.data.key, changed));
  const { reached, release } = holdCall(/validateConfig/);
  const outcome = subscription.sync();
  await reached;
  // The pick is made while the sync is between download and storage. If the sync wrote back a row
  // that it had read earlier, this choice would be lost.
  store.get(profilesActionProvider).updateCurrentSelectedMap('节点选择', '故障转移');
  release();
  expect(await outcome).toBe('ok');
  expect(await storedProfiles()).toMatchObject({
    rows: [{ id, label: '我的套餐', selectedMap: new Map([['节点选择', '故障转移']]) }],
    files: [changed],
  });
  // The outcome may arrive before the new configuration has been written, so the file is polled.
  const applied = () => bridge.call('file.readText', appPath.config);
  await expect.poll(applied).toEqual(expect.stringContaining('new.test'));
});

test('a failure that may pass is retried after growing delays, or at once on request; others are not', async () => {
  const { panel, store, subscription, path } = await startSynced();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let hasStarted = false;
  // On a busy machine, a sync may have ended before its step returns.
  store.sub(isSyncingProvider, () => void (hasStarted ||= store.get(isSyncingProvider)));
  // Tells whether a step started a sync. One that is still running is waited for by joining it, so
  // that its follow-up timer is set before the next step moves the clock.
  const syncsAfter = async (step: () => unknown) => {
    hasStarted = false;
    await step();
    if (store.get(isSyncingProvider)) await subscription.sync();
    return hasStarted;
  };
  const wait = (time: number) => syncsAfter(() => vi.advanceTimersByTimeAsync(time));

  // The last case is a 200 without an envelope, which counts as a passing network failure, unlike
  // the garbage envelope further down.
  for (const [failing, status] of [
    ['/api/v1/user/getSubscribe', 429],
    [path, 429],
    [path, 502],
    [path, 200],
  ] as const) {
    panel.recover();
    panel.respond(failing, status, { message: 'Later' });
    // A sync that is asked for starts the delays afresh, so each case begins at 3 seconds again.
    await subscription.sync();
    for (const delay of [3000, 15_000, 75_000])
      expect([await wait(delay - 1), await wait(1)], `${status} ${delay}`).toEqual([false, true]);
  }

  await subscription.sync();
  panel.respond(path, 200, { data: 'garbage' });
  // The failure before left a retry pending, which is brought forward. It ends in a failure that
  // will not pass by itself, so the second request finds nothing to retry, and a whole day brings
  // no sync.
  expect(await syncsAfter(() => subscription.retryNow())).toBe(true);
  expect(await syncsAfter(() => subscription.retryNow())).toBe(false);
  expect(await wait(day)).toBe(false);
});

test('a full disk is named, not the plan or the network, and there is a sync once it has room', async () => {
  const { panel, store, subscription, path } = await startApp();
  store.set(initProvider, true);
  panel.data.accounts[0]!.expiredAt = 1;
  await signIn(store, anna);
  expect(await subscription.sync()).toBe('subscriptionExpired');

  panel.data.accounts[0]!.expiredAt = null;
  // The account data is fetched again, so that the expired plan is no longer a reason that could
  // hide the full disk.
  await store.set(userProfileProvider);
  // Only file writes fail, which is what the trial write before storing the profile runs into.
  const disk = fillDisk((name) => name === 'file.write');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  expect(await subscription.sync()).toBe('diskFull');
  expect(store.get(unavailableReasonProvider)).toBe('diskFull');
  expect(store.get(connectBlockProvider)?.message).toContain('存储空间不足');

  disk.free();
  panel.requests.length = 0;
  vi.advanceTimersByTime(5000);
  await expect.poll(() => store.get(lastSyncOutcomeProvider)).toBe('ok');
  expect(store.get(connectBlockProvider)).toBeNull();
  // Finding out that there is room again costs no download; the single request belongs to the sync
  // that follows.
  expect(panel.received(path)).toHaveLength(1);
});

test('a resume syncs once in 24 hours, and again in a new session or when the clock went back', async () => {
  const { store, subscription, session } = await startSynced();
  vi.useFakeTimers({ toFake: ['Date'] });
  // The hours add up from call to call: 0 syncs, 23 is too early, and one more makes 24. Going
  // back an hour puts the clock before the last sync, which counts as due. The syncing state is
  // read right after the resume, so the sync must start within that call.
  const syncsOnResume = async (hoursLater: number) => {
    vi.setSystemTime(Date.now() + hoursLater * 3_600_000);
    SubscriptionTriggers.onResume(store);
    const hasStarted = store.get(isSyncingProvider);
    if (hasStarted) await subscription.sync();
    return hasStarted;
  };
  for (const [hours, expected] of [
    [0, true],
    [23, false],
    [1, true],
    [-1, true],
  ] as const)
    expect(await syncsOnResume(hours), `${hours} hours later`).toBe(expected);

  await session.signOut();
  expect(await syncsOnResume(0)).toBe(false);
  await signIn(store, anna);
  await subscription.sync();
  // The clock has not moved since the last resume, so only the new session can make this sync due.
  expect(await syncsOnResume(0)).toBe(true);
});
