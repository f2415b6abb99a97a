/*
 * Tests the host's web server over real connections: who may open the bridge, how one page takes
 * over from another, and what happens to malformed requests and calls. Most tests share one host;
 * the takeover test starts its own, because its outcome depends on which page is connected.
 * WebSocket clients set their own Origin header, and raw sockets send what an HTTP client would
 * correct or refuse.
 */
import { once } from 'node:events';
import { connect } from 'node:net';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';
import { bridge } from '../bridge/client.ts';
import { encode } from '../bridge/codec.ts';
import { connectHost, startHost, type TestHost } from '../testing/start-host.ts';

let host: TestHost;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());

const opens = (address: string, origin: string) =>
  new Promise<boolean>((resolve) => {
    const socket = new WebSocket(address, { origin });
    socket.once('open', () => (socket.close(), resolve(true)));
    socket.once('error', () => resolve(false));
  });

test('only the page that this host served may connect', async () => {
  const bridgeAddress = `${host.address.replace('http', 'ws')}/bridge?token=`;
  const { token } = host.facts;
  expect(await opens(bridgeAddress + token, host.address)).toBe(true);
  expect(await opens(bridgeAddress + token, 'http://other.example')).toBe(false);
  // Changes just the last digit: a token ending in 0 gets a 1, another one a 0. The length stays
  // equal, so the comparison of the contents is what has to reject it.
  const wrongToken = token.slice(0, -1) + (token.endsWith('0') ? '1' : '0');
  expect(await opens(bridgeAddress + wrongToken, host.address)).toBe(false);
  expect(await opens(bridgeAddress, host.address)).toBe(false);
});

test('a page of an earlier version stays open until another one is, but can change nothing', async () => {
  const own = await startHost();
  onTestFinished(() => own.stop());
  const open = (query: string) => {
    const url = `${own.address.replace('http', 'ws')}/bridge?token=${own.facts.token}&${query}`;
    return new WebSocket(url, { origin: own.address });
  };
  // Without seen, this counts as a page of an earlier version. It is admitted because no other
  // page is connected to this host yet; the awaited message is the first one after admission.
  const earlier = open('events');
  await once(earlier, 'message');
  earlier.send(encode({ id: 1, call: 'file.delete', args: ['config.yaml'] }));
  expect(String(await once(earlier, 'message'))).toContain('reload this page');
  // Listens before the next page connects, or the close event could be missed.
  const closed = once(earlier, 'close');
  // A page that names the current token as seen takes over, which closes the earlier one with
  // 4001.
  await once(open(`seen=${own.facts.token}`), 'message');
  expect(await closed).toMatchObject([4001, {}]);
  // With a page now in use, another earlier one is turned away at once.
  expect(await once(open('events'), 'close')).toMatchObject([4001, {}]);
});

/** Sends raw bytes, for requests that no HTTP client would produce. */
const rawRequest = (text: string) =>
  new Promise<string>((resolve) => {
    // The promise resolves when the server closes the connection, so a request must ask for that
    // or be one after which the server closes by itself.
    const socket = connect(host.port, '127.0.0.1', () => socket.write(text));
    let response = '';
    socket.on('data', (data) => (response += data.toString()));
    socket.on('close', () => resolve(response));
  });

// Some requests are functions because host.port is unknown while this table is built, before
// beforeAll runs. The path // and the escape %ff make URL parsing and decoding throw, which ends
// as 400. The encoded traversal decodes to a name with two dots and gets 404.
test.each([
  [
    'a foreign Host header',
    'GET /facts.json HTTP/1.1\r\nHost: lumvane.example\r\nConnection: close\r\n\r\n',
    '403',
  ],
  ['a missing Host header', 'GET / HTTP/1.0\r\n\r\n', '403'],
  [
    'the path //',
    () => `GET // HTTP/1.1\r\nHost: 127.0.0.1:${host.port}\r\nConnection: close\r\n\r\n`,
    '400',
  ],
  [
    'an invalid percent escape',
    () => `GET /%ff HTTP/1.1\r\nHost: 127.0.0.1:${host.port}\r\nConnection: close\r\n\r\n`,
    '400',
  ],
  [
    'path traversal',
    () =>
      `GET /assets/%2e%2e%2f%2e%2e%2fhost/main.js HTTP/1.1\r\nHost: 127.0.0.1:${host.port}\r\nConnection: close\r\n\r\n`,
    '404',
  ],
  ['a non-HTTP request', 'noise\r\n\r\n', '400'],
])('%s is rejected, and the host keeps running', async (_what, request, status) => {
  expect(await rawRequest(typeof request === 'string' ? request : request())).toContain(`HTTP/1.1 ${status}`);
  expect(await bridge.call('phone.takeLink')).toBeNull();
});

test('invalid arguments and unknown calls are rejected with bad-argument', async () => {
  // The address has neither seen nor events, so this connection is not the page and gets no pushed
  // messages that ask could mistake for a reply.
  const socket = new WebSocket(`${host.address.replace('http', 'ws')}/bridge?token=${host.facts.token}`, {
    origin: host.address,
  });
  await new Promise((resolve) => socket.once('open', resolve));
  const ask = (message: object) =>
    new Promise<unknown>((resolve) => {
      socket.once('message', (data: Buffer) => resolve(JSON.parse(data.toString())));
      socket.send(JSON.stringify(message));
    });
  // Asked one after another, since ask takes the next message as its answer. toString is inherited
  // by ordinary objects, so a plain lookup in a table of handlers would find it.
  for (const message of [
    { id: 1, call: 'file.read', args: [5] },
    { id: 1, call: 'file.read', args: 'x' },
    { id: 1, call: 'file.read', args: ['a', 0, null, 1] },
    { id: 1, call: 'toString', args: [] },
  ])
    expect(await ask(message)).toMatchObject({ id: 1, error: { code: 'bad-argument' } });
  socket.close();
});
