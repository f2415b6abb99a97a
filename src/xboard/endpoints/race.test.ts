import { expect, onTestFinished, test, vi } from 'vitest';
import { deferred, pause } from '../../common/timing.ts';
import type { BootstrapEndpoint } from './bootstrap-document.ts';
import { EndpointRaceController } from './race.ts';

/** Capital letters are overseas. */
const endpoints = (urls: string): BootstrapEndpoint[] =>
  urls.split('').map((url) => ({ url, region: url < 'a' ? 'overseas' : 'cn' }));

/** A probe fails unless `up` has a result for its URL. */
function setUp(api: string, subscription = '', { vpn = false } = {}) {
  const up: Record<string, boolean | Promise<boolean>> = {};
  const probed: string[] = [];
  const events: string[] = [];
  const race = new EndpointRaceController({
    async probe(url) {
      probed.push(url);
      return up[url] ?? false;
    },
    apiInUse: () => race.currentApi ?? '',
    onApiWinner: (url) => events.push(`api ${url}`),
    retrySync: () => events.push('retry'),
    signal: new AbortController().signal,
  });
  race.setVpnActive(vpn);
  race.setCandidates(endpoints(api), endpoints(subscription));
  const order = () => race.orderedSubscriptionEndpoints().map(({ url }) => url);
  return { race, up, probed, events, order };
}

test('the first response wins, and the same winner is announced only once', async () => {
  const { race, up, events } = setUp('abc');
  const slow = deferred<boolean>();
  Object.assign(up, { a: slow.promise, c: true });
  await race.raceApi();
  await race.ready;
  await race.raceApi();
  slow.resolve(true);
  await pause();
  expect(events).toEqual(['api c']);
});

test('when nobody responds, only the end of start-up releases those who wait', async () => {
  const { race, events } = setUp('ab');
  await race.raceApi();
  expect(await Promise.race([race.ready, pause().then(() => 'waiting')])).toBe('waiting');
  race.finishStartup();
  await race.ready;
  expect([race.currentApi, race.startupPhase, events]).toEqual([null, false, []]);
});

test.each([
  ['aB', 'aB', 'B', 'B'],
  ['aB', 'a', 'Ba', 'a'],
  ['AB', '', 'ABAB', null],
])('under the VPN, of %s with "%s" up, it probes %s', async (all, alive, probes, winner) => {
  const { race, up, probed } = setUp(all, '', { vpn: true });
  for (const url of alive) up[url] = true;
  await race.raceApi();
  expect([probed.join(''), race.currentApi]).toEqual([probes, winner]);
});

test('concurrent fail-overs share one run, which skips the current endpoint', async () => {
  const { race, up, probed } = setUp('abcd');
  up.a = true;
  await race.raceApi();
  Object.assign(up, { c: true, d: true });
  probed.length = 0;
  expect(await Promise.all([race.failOverApi(), race.failOverApi()])).toEqual([true, true]);
  expect([probed.join(''), race.currentApi]).toEqual(['bc', 'c']);
});

test('a failed call waits for a network that is away for two seconds', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { race, up } = setUp('ab');
  const call = race.failOverApi();
  await vi.advanceTimersByTimeAsync(2000);
  Object.assign(up, { '': true, a: true, b: true });
  await vi.advanceTimersByTimeAsync(1000);
  expect(await call).toBe(true);
});

test('while no API endpoint responds, one search with growing pauses serves everybody', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { race, up, probed, events } = setUp('abc');
  up.b = true;
  await race.raceApi();
  up.b = false;
  probed.length = 0;
  const probesWithin = async (seconds: number) => {
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    return probed.splice(0).join('');
  };
  const calls = Promise.all([race.failOverApi(), race.failOverApi()]);
  expect(await probesWithin(3)).toBe('acb' + 'bb' + 'acb');
  expect(await calls).toEqual([false, false]);
  expect([(await probesWithin(57)).length, (await probesWithin(3600)).length]).toEqual([20, 431]);

  // A return to the app starts over, because the phone may have a network only after seconds.
  race.raceAgain();
  expect(await probesWithin(3)).toBe('abc' + 'bb' + 'acb');

  // A new call, such as after a tap, asks all of them.
  up.c = true;
  const end = race.outageEnd();
  expect(await race.failOverApi()).toBe(true);
  await end;
  expect([race.currentApi, race.isOutage, events.at(-1)]).toEqual(['c', false, 'retry']);
  probed.length = 0;
  expect(await probesWithin(60)).toBe('');
});

test('what waits for the end of an outage goes on after a minute, because some endpoints respond to no probe', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { race } = setUp('ab');
  void race.failOverApi();
  await vi.advanceTimersByTimeAsync(3000);
  const hasGoneOn = vi.fn();
  void race.outageEnd().then(hasGoneOn);
  await vi.advanceTimersByTimeAsync(59_999);
  expect(hasGoneOn).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(hasGoneOn).toHaveBeenCalled();
});

test('a failed call is also sent again if there are no candidates and the only endpoint responds', async () => {
  const { race, up, events } = setUp('');
  up[''] = true;
  expect([await race.failOverApi(), race.currentApi, events]).toEqual([true, null, []]);
});

test('a fail-over waits two seconds for an unresponsive endpoint, and then asks the next one too', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { race, up, probed } = setUp('abc');
  Object.assign(up, { a: new Promise(() => {}), b: true, c: true });
  const failOver = race.failOverApi();
  await vi.advanceTimersByTimeAsync(1999);
  expect(probed.join('')).toBe('a');
  await vi.advanceTimersByTimeAsync(1);
  await failOver;
  expect([probed.join(''), race.currentApi]).toEqual(['ab', 'b']);
});

test.each([
  [7, 1],
  [8, 0],
])('nine fail-overs %i minutes apart start %i full races', async (minutes, races) => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { race, up, probed } = setUp('abc');
  Object.assign(up, { a: true, b: true });
  for (let i = 0; i < 9; i++) {
    vi.advanceTimersByTime(minutes * 60_000);
    await race.failOverApi();
    await pause();
  }
  // Only a full race gets as far as the last endpoint.
  expect(probed.filter((url) => url === 'c')).toHaveLength(races);
});

test.each<[string, (race: EndpointRaceController) => void, string, string[]]>([
  ['a VPN start', (race) => race.setVpnActive(true), 'B', ['retry']],
  ['a successful download', (race) => race.reportSubscriptionSuccess('B'), 'B', []],
  ['new candidates', (race) => race.setCandidates([], endpoints('ca')), 'c', []],
])('%s overrules a subscription race in flight', async (_name, overrule, leader, expected) => {
  const { race, up, events, order } = setUp('', 'aB');
  const slow = deferred<boolean>();
  up.a = slow.promise;
  const first = race.raceSubscription();
  up.B = true;
  overrule(race);
  slow.resolve(true);
  await Promise.all([first, pause()]);
  expect([order()[0], events]).toEqual([leader, expected]);
});

test('the current subscription endpoint leads, under the VPN only within its region', () => {
  const { race, order } = setUp('', 'aBcBD');
  race.reportSubscriptionSuccess('c');
  race.reportSubscriptionSuccess('z');
  expect(order().join('')).toBe('caBD');
  race.setVpnActive(true);
  expect(order().join('')).toBe('BDac');
  race.reportSubscriptionSuccess('c');
  expect(order().join('')).toBe('BDca');
});
