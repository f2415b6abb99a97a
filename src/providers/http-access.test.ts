import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { connectHost, type TestHost } from '../../testing/start-host.ts';
import { commonPrint } from '../common/app-log.ts';
import { newStore } from '../common/atoms.ts';
import { downloadFailure, httpProvider, providerHttpProvider, userAgentText } from './http-access.ts';
import { CheckIpNum, isListeningProvider, runTimeProvider } from './running.ts';
import { patchBraskConfigProvider } from './settings.ts';

const server = createServer(({ url = '', headers }, response) => {
  if (url.startsWith('/cut')) response.writeHead(200).write('a', () => response.socket?.end());
  else response.writeHead(url.startsWith('/gone') ? 404 : 200).end(headers['user-agent']);
});

let host: TestHost;
let url: string;
beforeAll(async () => {
  host = await connectHost();
  await once(server.listen(0, '127.0.0.1'), 'listening');
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(async () => {
  server.close();
  await host.stop();
});

test('requests use the proxy only while it is listening', () => {
  const store = newStore();
  const proxy = () => store.get(httpProvider).options.proxy;
  store.set(runTimeProvider, 0);
  expect(proxy()).toBeNull();
  store.set(isListeningProvider, true);
  expect(proxy()).toBe('http://127.0.0.1:7890');
});

test('what is known of the proxy is forgotten when the way out may have changed', () => {
  const store = newStore();
  const known = () => store.get(providerHttpProvider).options.proxyFailures;
  const before = known();
  expect(store.get(httpProvider).options.proxyFailures).toBe(before);
  store.set(CheckIpNum.add);
  expect(known()).not.toBe(before);
});

test.each([
  [null, userAgentText],
  ['  ', userAgentText],
  [' mine ', 'mine'],
])('with the user agent %j in the settings, servers see %s', async (globalUa, seen) => {
  const store = newStore();
  store.set(patchBraskConfigProvider, (patch) => ({ ...patch, globalUa }));
  expect(await store.get(httpProvider).text(url)).toBe(seen);
});

test.each([
  ['{url}/gone/secret?token=secret', 'Network exception, please check your connection and try again'],
  ['{url}/cut/a secret?token=secret', 'The connection to 127.0.0.1 was interrupted'],
  ['http://ann:secret@127.0.0.1:1/secret', '127.0.0.1 cannot be reached'],
  ['http://ann:secret/@no host/secret', 'Only http and https URLs can be fetched'],
])(
  'a failed download of %s gives a readable message and is logged without secrets',
  async (address, words) => {
    const lines: string[] = [];
    onTestFinished(commonPrint.listen((line) => lines.push(line)));
    const download = newStore().get(httpProvider).file(address.replace('{url}', url));
    await expect(download.catch((error) => Promise.reject(downloadFailure(error)))).rejects.toThrow(words);
    expect(lines).toEqual(expect.arrayContaining([expect.stringMatching(/^\[APP\] find .* proxy: false$/)]));
    expect(lines.join('\n')).not.toContain('secret');
  },
);
