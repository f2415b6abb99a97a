/*
 * Runs the update service of a started panel app against two test panels and checks its results,
 * the published update and the requests received. The first panel's answers are set by each test,
 * while the second offers a newer build from the start, so an offer can prove that the second was
 * asked. Tests that need the second panel make it a candidate themselves.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { startPanelApp } from '../../../testing/panel/panel-app.ts';
import { startPanel } from '../../../testing/panel/start-panel.ts';
import { buildInfo } from '../config.ts';
import { availableUpdateProvider, injectedRaceControllerProvider } from '../state.ts';
import { day } from '../util/interval.ts';
import { updateServiceProvider } from './update-check.ts';

const feed = '/api/v1/guest/app/version';
const newer = { data: { version_code: buildInfo.versionCode + 1 } };
afterEach(() => void vi.useRealTimers());

/** The start-up check is over and forgotten. The second endpoint offers a newer build, but is no candidate yet. */
async function startApp() {
  const { panel, store } = await startPanelApp();
  const updates = store.get(updateServiceProvider);
  await updates.check();
  // Drops the requests made so far, so that later counts cover only the test's own.
  panel.requests.length = 0;
  const second = await startPanel({ data: panel.data });
  onTestFinished(() => second.stop());
  second.respond(feed, 200, newer);
  const race = store.get(injectedRaceControllerProvider)!;
  const offerSecond = () => race.setCandidates([{ url: second.url, region: 'cn' }], []);
  return { panel, store, updates, race, offerSecond, published: () => store.get(availableUpdateProvider) };
}

test('only a higher version code is an update, and concurrent checks share one request', async () => {
  const { panel, updates, published } = await startApp();
  // The newer build comes last, because a published update stays and each round expects none at
  // its start.
  for (const [status, body, kind] of [
    [200, { data: null }, 'UpdateNotAvailable'],
    [200, { data: { version_code: buildInfo.versionCode } }, 'UpdateNotAvailable'],
    [404, '<h1>Not Found</h1>', 'UpdateNotAvailable'],
    [403, '<h1>Sign in</h1>', 'UpdateCheckFailed'],
    [200, newer, 'UpdateAvailable'],
  ] as const) {
    expect(published()).toBeNull();
    panel.respond(feed, status, body);
    // The second call joins the request in flight, so five rounds leave five requests.
    expect(await Promise.all([updates.check(), updates.check()])).toMatchObject([
      { $kind: kind },
      { $kind: kind },
    ]);
  }
  expect(published()).toMatchObject({ versionCode: buildInfo.versionCode + 1 });
  expect(panel.received(feed)).toHaveLength(5);
});

test('the automatic check runs once in 24 hours, and not while an update is on offer', async () => {
  const { panel, updates } = await startApp();
  // Only the date is faked; real timers keep running, so requests can still finish.
  vi.useFakeTimers({ toFake: ['Date'] });
  const requestsAfter = async (time: number, automatic = true) => {
    vi.advanceTimersByTime(time);
    await updates.automaticCheck({ automatic });
    return panel.requests.splice(0).length;
  };
  // The start-up check does not start the 24 hours, so the automatic one right after it still
  // asks; one millisecond short of a day nothing is sent.
  expect([await requestsAfter(0, false), await requestsAfter(0), await requestsAfter(day - 1)]).toEqual([
    1, 1, 0,
  ]);
  panel.respond(feed, 200, newer);
  // The missing millisecond makes the check due and it finds the newer build, whose offer then
  // blocks the next check although another day has passed.
  expect([await requestsAfter(1), await requestsAfter(day)]).toEqual([1, 0]);
});

test('a failed check fails over to another endpoint, unless the panel itself says that it is overloaded', async () => {
  const { panel, updates, offerSecond } = await startApp();
  offerSecond();
  panel.respond(feed, 429, { message: 'Too Many Requests' });
  expect(await updates.check()).toMatchObject({ $kind: 'UpdateCheckFailed' });
  // The same status without a JSON message does not end the check, so the second panel is asked.
  panel.respond(feed, 429, '');
  expect(await updates.check()).toMatchObject({ $kind: 'UpdateAvailable' });
});

test('a failed automatic check is repeated once the endpoint changes, and not before', async () => {
  const { panel, updates, race, offerSecond, published } = await startApp();
  panel.respond(feed, 403, '');
  await updates.automaticCheck({ automatic: true });
  // The endpoint is still the one that failed, so this call must send nothing.
  updates.apiChanged();
  offerSecond();
  await race.raceApi();
  await expect.poll(published).not.toBeNull();
  expect(panel.received(feed)).toHaveLength(1);
});

test('the response of an endpoint that was replaced meanwhile does not count', async () => {
  const { panel, updates, race, offerSecond, published } = await startApp();
  panel.fail(feed, 'silent');
  const check = updates.automaticCheck({ automatic: true });
  // The endpoint has to change while the request is pending, so its arrival is awaited before the
  // race.
  await panel.arrival(feed);
  offerSecond();
  await race.raceApi();
  panel.release();
  await check;
  await expect.poll(published).not.toBeNull();
});
