/*
 * Runs the subscription download against local panel servers and checks which endpoint wins, which
 * failure is named and when the next endpoint is asked. One panel and one connected host serve all
 * tests, and a test that needs more endpoints starts them itself. The tests about waiting let a
 * request arrive before they move the clock or abort, so that the attempt is known to be under
 * way.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { subscriptionDocument } from '../../../sample/documents.ts';
import { startPanel, type Panel } from '../../../testing/panel/start-panel.ts';
import { subscriptionPath } from '../../../testing/panel/synced-profiles.ts';
import { disableTimeouts, shortenTimeout } from '../../../testing/shorten-timeout.ts';
import { connectHost, type TestHost } from '../../../testing/start-host.ts';
import { newStore } from '../../common/atoms.ts';
import type { BootstrapEndpoint } from '../endpoints/bootstrap-document.ts';
import { encryptedSubscriptionUrl } from './attempt.ts';
import { downloadSubscription } from './download.ts';

const key = Buffer.alloc(32, 9).toString('base64');
let panel: Panel;
let host: TestHost;
let path: string;
beforeAll(async () => {
  panel = await startPanel();
  path = subscriptionPath(panel);
  host = await connectHost({ brand: { ...panel.brand, SUBSCRIPTION_KEY: key } });
});
afterAll(() => Promise.all([host.stop(), panel.stop()]));

const usable = subscriptionDocument(key, 'proxies: []');

/**
 * A server of its own answers on the same path as the shared panel. The region is added to the
 * server object itself, so a test can pass it as an endpoint and still read its requests or make
 * it silent.
 */
async function endpoint(status: number, body: unknown, region: BootstrapEndpoint['region'] = 'cn') {
  const server = await startPanel();
  onTestFinished(() => server.stop());
  server.respond(path, status, body);
  return Object.assign(server, { region });
}

/**
 * The '/encrypted' segment is taken out because the download puts it back before the last segment.
 * Without endpoints, the shared panel is asked.
 */
const download = (
  endpoints: BootstrapEndpoint[],
  { vpnRunning = false, signal = new AbortController().signal } = {},
) =>
  downloadSubscription(newStore(), {
    subscribeUrl: panel.url + path.replace('/encrypted', ''),
    endpoints,
    vpnRunning,
    signal,
  });

// An endpoint without a port takes over 8443 from the subscribe URL, while an explicit 443 beats
// it and then vanishes as the default of https. An endpoint without a scheme is passed over, and a
// URL without a last path segment gives null.
test.each([
  [' https://a.example/t ', '', 'https://a.example/encrypted/t'],
  ['https://a.example:8443/a//b/t/?x=1', 'http://b.example', 'http://b.example:8443/a/b/encrypted/t?x=1'],
  ['https://a.example:8443/t', 'https://b.example:9000/base', 'https://b.example:9000/encrypted/t'],
  ['https://a.example:8443/t', 'https://b.example:443', 'https://b.example/encrypted/t'],
  ['http://a.example:443/t', 'https://b.example', 'https://b.example/encrypted/t'],
  ['https://a.example/t', '//b.example', 'https://b.example/encrypted/t'],
  ['https://a.example/t', 'b.example:8080', 'https://a.example/encrypted/t'],
  ['https://a.example/', 'https://b.example', null],
  ['', '', null],
])('%s on the endpoint %j is %s', (subscribeUrl, endpointUrl, expected) =>
  expect(encryptedSubscriptionUrl(subscribeUrl, endpointUrl)).toBe(expected),
);

// An undefined failure stands for success. JSON with an unusable envelope is 'decryptFailed', but
// text that is no JSON is 'network', which the sync may retry.
test.each([
  ['proxy providers', 200, subscriptionDocument(key, 'proxy-providers: {}'), undefined],
  ['an invalid envelope', 200, { data: 'proxies' }, 'decryptFailed'],
  ['no proxies', 200, subscriptionDocument(key, 'proxies: {}\nrules: []'), 'decryptFailed'],
  ['broken YAML', 200, subscriptionDocument(key, 'proxies: ['), 'decryptFailed'],
  ['plain text', 200, 'proxies: []', 'network'],
  ['no body', 200, '', 'network'],
  ['an oversized body', 200, 'A'.repeat(17_000_000), 'tooLarge'],
  ['a login code', 403, { code: '40302' }, 'unauthorized'],
  ['a server code', 500, { code: 50001 }, 'serverNotConfigured'],
  ['an unknown code', 403, { code: 40306 }, 'network'],
  ['a rate limit', 429, '', 'network'],
])('a response with %s', async (_, status, body, failure) => {
  disableTimeouts();
  panel.respond(path, status, body);
  expect(await download([])).toMatchObject(failure ? { failure } : { ok: true });
});

test('endpoints that return garbage or nothing do not keep a later one from serving', async () => {
  const silent = [await endpoint(200, usable), await endpoint(200, usable)];
  for (const each of silent) each.fail(path, 'silent');
  const [garbage, good] = [await endpoint(200, '???'), await endpoint(200, usable)];
  disableTimeouts();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const downloading = download([...silent, garbage, good]);
  await Promise.all(silent.map((each) => each.arrival(path)));
  // This is the head start of one attempt. Both workers stop waiting and take the next two
  // endpoints, while the silent requests stay open.
  vi.advanceTimersByTime(5000);
  const result = await downloading;
  expect(result.ok && [result.endpoint?.url, Buffer.from(result.bytes).toString()]).toEqual([
    good.url,
    'proxies: []',
  ]);
});

test("the panel's own verdict is preferred to other failures", async () => {
  const endpoints = [
    await endpoint(502, ''),
    await endpoint(200, '???'),
    await endpoint(403, { code: 40304 }),
  ];
  // Nothing succeeds, so all three are asked and their failures gathered. The order of the
  // failures list then decides, not the order of arrival.
  expect(await download(endpoints)).toEqual({ ok: false, failure: 'subscriptionExpired' });
});

test('through the VPN the overseas endpoints go first', async () => {
  const [near, overseas] = [await endpoint(200, usable), await endpoint(200, usable, 'overseas')];
  overseas.fail(path, 'silent');
  shortenTimeout(overseas.url + path);
  const result = download([near, overseas], { vpnRunning: true });
  await overseas.arrival(path);
  // The second worker has already taken the near endpoint, but holds it back until the overseas
  // attempt ends or 20 seconds have passed.
  expect(near.requests).toEqual([]);
  expect(await result).toMatchObject({ endpoint: { url: near.url } });
});

test('a slow overseas endpoint may take minutes, but has only the first seconds to itself', async () => {
  const [near, overseas] = [await endpoint(200, usable), await endpoint(200, usable, 'overseas')];
  for (const each of [near, overseas]) each.fail(path, 'silent');
  disableTimeouts();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const result = download([near, overseas], { vpnRunning: true });
  await overseas.arrival(path);
  vi.advanceTimersByTime(20_000);
  await near.arrival(path);
  // 20 and 250 seconds make 270, still within the total budget of 300, so the overseas attempt can
  // win once it is released.
  vi.advanceTimersByTime(250_000);
  overseas.release();
  expect(await result).toMatchObject({ ok: true, endpoint: { url: overseas.url } });
});

test('an aborted download ends at once and asks no further endpoint', async () => {
  const [near, overseas] = [await endpoint(200, usable), await endpoint(200, usable, 'overseas')];
  overseas.fail(path, 'silent');
  disableTimeouts();
  const controller = new AbortController();
  const result = download([near, overseas], { vpnRunning: true, signal: controller.signal });
  await overseas.arrival(path);
  controller.abort();
  // An aborted attempt returns before it records a failure, so the result falls back to 'network'.
  expect(await result).toEqual({ ok: false, failure: 'network' });
  expect(near.requests).toEqual([]);
});
