/*
 * Runs the public IP check against a local server that plays both the proxy and the lookup
 * service, so no request leaves the machine. An HTTP client opens a CONNECT tunnel to it, the
 * request inside the tunnel reaches the same server, and its response waits in a queue until the
 * test answers it. Holding responses back lets a test overlap checks, reset one in flight or count
 * requests. The server and host are shared by the tests, while each test gets a new store and an
 * empty queue.
 */
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { connectHost, type TestHost } from '../../testing/start-host.ts';
import { newStore, type Store } from '../common/atoms.ts';
import { Http } from '../common/http/http.ts';
import { checkIp } from './ip-lookup.ts';
import { NetworkDetection, networkDetectionProvider } from './network-detection.ts';
import { initProvider, isListeningProvider } from './running.ts';
import { patchBraskConfigProvider } from './settings.ts';

/** Acts as the proxy and as the one plain-HTTP service. The other services are unreachable. */
const proxy = createServer((_request, response) => void waiting.push(response));
// Answers 502 to a tunnel for a port other than 80, which makes those lookups fail at once. For
// port 80 the socket is handed back to this server as a new connection, so the tunnelled request
// arrives at the handler above.
proxy.on('connect', ({ url }, socket) => {
  if (!url?.endsWith(':80')) return socket.end('HTTP/1.1 502 Bad Gateway\r\n\r\n');
  socket.write('HTTP/1.1 200 OK\r\n\r\n');
  return proxy.emit('connection', socket);
});
/**
 * The request handler reads this variable at call time, so replacing the array before each test
 * also empties the queue for it.
 */
let waiting: ServerResponse[] = [];
/**
 * Valid only once the server listens, because the system picks the port (0 is requested) and
 * `address()` is null before that.
 */
const port = () => (proxy.address() as AddressInfo).port;
/**
 * The rejection makes `waitFor` try again until a response is queued, so a test need not know when
 * the request arrives.
 */
const nextRequest = () => vi.waitFor(() => waiting.shift() ?? Promise.reject(new Error('no request')));
const respond = async (content: object) => (await nextRequest()).end(JSON.stringify(content));

let host: TestHost;
beforeAll(async () => {
  host = await connectHost();
  await new Promise<void>((done) => void proxy.listen(0, '127.0.0.1', done));
});
afterAll(async () => {
  proxy.closeAllConnections();
  proxy.close();
  await host.stop();
});

let store: Store;
beforeEach(() => {
  // The first request of a host on a busy machine can take longer than a lookup may.
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(new AbortController().signal);
  onTestFinished(() => timeout.mockRestore());
  waiting = [];
  store = newStore();
  store.set(initProvider, true);
  store.set(isListeningProvider, true);
  store.set(patchBraskConfigProvider, (patch) => ({ ...patch, mixedPort: port() }));
});

test.each([
  ['the first response wins', { query: '1.2.3.4', countryCode: 'DE' }, { ip: '1.2.3.4', countryCode: 'DE' }],
  ['a response without an IP address is ignored', { countryCode: 'DE' }, null],
])('%s', async (_name, content, value) => {
  const result = checkIp(new Http({ proxy: `http://127.0.0.1:${port()}` }), new AbortController().signal);
  await respond(content);
  expect(await result).toEqual({ ok: true, value });
});

test('a newer check cancels the older one, and only its result is shown', async () => {
  const older = store.set(NetworkDetection.runCheck);
  const first = await nextRequest();
  // The proxy counts as stopped here, so a repeated check is skipped only when an address is
  // already known. None is yet, so this call goes ahead and aborts the first.
  const newer = store.set(NetworkDetection.runCheck);
  // The held response was never answered, so its closing shows that the abort reached the
  // connection.
  await new Promise((closed) => first.once('close', closed));
  await respond({ query: '5.6.7.8', countryCode: 'FR' });
  await newer;
  const shown = { isLoading: false, ipInfo: { ip: '5.6.7.8', countryCode: 'FR' } };
  expect(store.get(networkDetectionProvider)).toEqual(shown);
  // The aborted check finishes without writing its state, so the newer result must still stand.
  await older;
  expect(store.get(networkDetectionProvider)).toEqual(shown);
});

test('a failed check keeps loading for a while, and a reset discards the check in flight', async () => {
  // Only `setTimeout` is faked; the rest of the real clock functions stay in place.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const failing = store.set(NetworkDetection.runCheck);
  // Without `query` there is no address, so the check counts as failed and starts its grace timer.
  await respond({});
  // With no interval, waiting does not advance the fake clock.
  await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1), { interval: 0 });
  // The grace period is 2000 ms: at 1999 the state still shows loading, and one more millisecond
  // ends it.
  await vi.advanceTimersByTimeAsync(1999);
  expect(store.get(networkDetectionProvider)).toEqual({ isLoading: true, ipInfo: null });
  await vi.advanceTimersByTimeAsync(1);
  await failing;
  expect(store.get(networkDetectionProvider)).toEqual({ isLoading: false, ipInfo: null });
  const forgotten = store.set(NetworkDetection.runCheck);
  await nextRequest();
  store.set(NetworkDetection.reset);
  // An aborted check skips the grace timer, so this resolves although nobody advances the fake
  // clock.
  await forgotten;
  expect(store.get(networkDetectionProvider)).toEqual({ isLoading: true, ipInfo: null });
});

test('rapid calls are debounced into one check, and none runs before the app is ready', async () => {
  store.set(initProvider, false);
  await store.set(NetworkDetection.runCheck);
  store.set(initProvider, true);
  for (let call = 0; call < 3; call++) store.set(NetworkDetection.startCheck);
  await respond({ query: '5.6.7.8', countryCode: 'FR' });
  await vi.waitFor(() => expect(store.get(networkDetectionProvider).isLoading).toBe(false));
  // `respond` took the only expected request, so one from a second check would still be queued
  // here.
  expect(waiting).toEqual([]);
});
