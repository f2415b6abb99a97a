import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { connectHost, type TestHost } from '../../testing/start-host.ts';
import { newStore, type Store } from '../common/atoms.ts';
import { Http } from '../common/http/http.ts';
import { checkIp } from './ip-lookup.ts';
import { NetworkDetection, networkDetectionProvider } from './network-detection.ts';
import { initProvider, isListeningProvider } from './running.ts';
import { patchBraskConfigProvider } from './settings.ts';

/** Stands in for the proxy and for the one service that needs no certificate. The others cannot be reached. */
const proxy = createServer((_request, response) => void waiting.push(response));
proxy.on('connect', ({ url }, socket) => {
  if (!url?.endsWith(':80')) return socket.end('HTTP/1.1 502 Bad Gateway\r\n\r\n');
  socket.write('HTTP/1.1 200 OK\r\n\r\n');
  return proxy.emit('connection', socket);
});
let waiting: ServerResponse[] = [];
const port = () => (proxy.address() as AddressInfo).port;
const nextRequest = () => vi.waitFor(() => waiting.shift() ?? Promise.reject(new Error('no request')));
const answer = async (content: object) => (await nextRequest()).end(JSON.stringify(content));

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
  waiting = [];
  store = newStore();
  store.set(initProvider, true);
  store.set(isListeningProvider, true);
  store.set(patchBraskConfigProvider, (patch) => ({ ...patch, mixedPort: port() }));
});

test.each([
  ['the first answer counts', { query: '1.2.3.4', countryCode: 'DE' }, { ip: '1.2.3.4', countryCode: 'DE' }],
  ['an answer without an address is none', { countryCode: 'DE' }, null],
])('%s', async (_name, content, value) => {
  const result = checkIp(new Http({ proxy: `http://127.0.0.1:${port()}` }), new AbortController().signal);
  await answer(content);
  expect(await result).toEqual({ ok: true, value });
});

test('a newer check cancels the older one, and only its answer is shown', async () => {
  const older = store.set(NetworkDetection.runCheck);
  const first = await nextRequest();
  const newer = store.set(NetworkDetection.runCheck);
  await new Promise((closed) => first.once('close', closed));
  await answer({ query: '5.6.7.8', countryCode: 'FR' });
  await newer;
  const shown = { isLoading: false, ipInfo: { ip: '5.6.7.8', countryCode: 'FR' } };
  expect(store.get(networkDetectionProvider)).toEqual(shown);
  await older;
  expect(store.get(networkDetectionProvider)).toEqual(shown);
});

test('a failed check is shown as running for a while, and a reset one is forgotten', async () => {
  const failing = store.set(NetworkDetection.runCheck);
  await answer({});
  await failing;
  expect(store.get(networkDetectionProvider)).toEqual({ isLoading: false, ipInfo: null });
  const forgotten = store.set(NetworkDetection.runCheck);
  await nextRequest();
  store.set(NetworkDetection.reset);
  await forgotten;
  expect(store.get(networkDetectionProvider)).toEqual({ isLoading: true, ipInfo: null });
});

test('calls that follow each other make one check, and none before the app is ready', async () => {
  store.set(initProvider, false);
  await store.set(NetworkDetection.runCheck);
  store.set(initProvider, true);
  for (let call = 0; call < 3; call++) store.set(NetworkDetection.startCheck);
  await answer({ query: '5.6.7.8', countryCode: 'FR' });
  await vi.waitFor(() => expect(store.get(networkDetectionProvider).isLoading).toBe(false));
  expect(waiting).toEqual([]);
});
