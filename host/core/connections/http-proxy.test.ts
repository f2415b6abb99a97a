/*
 * Sends requests through the proxy to a bare TCP server that answers with scripted bytes, and
 * checks which malformed responses are repaired and which become errors. A test sets the shared
 * `respond` before it calls `get`, because the site runs whatever function is current when the
 * first bytes arrive. `get` resolves once the headers are in, so the body is read separately. Both
 * servers listen on loopback ports that the system picks.
 */
import { once } from 'node:events';
import { request, type IncomingMessage } from 'node:http';
import { connect, createServer, type AddressInfo, type Server, type Socket } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { clientsOf, serverOptions } from './inbound.ts';
import { dial } from './sockets.ts';

/** Sends each connection's raw response, and records the requests. */
let respond: (client: Socket) => unknown;
const received: string[] = [];
const site = createServer({ noDelay: true }, (socket) => {
  // Without an error listener, a reset from the proxy, as when it gives up on a response, would be
  // an uncaught exception.
  socket
    .on('error', () => {})
    .once('data', (data) => {
      received.push(data.toString());
      respond(socket);
    });
});
/**
 * Takes the port from the request and ignores the host, so `site.test` leads to the local site
 * without a DNS lookup.
 */
const proxy = createServer(
  serverOptions,
  clientsOf(({ port }) => dial({ host: '127.0.0.1', port }, { keepAlive: 0 })),
);
const portOf = (server: Server) => (server.address() as AddressInfo).port;

beforeAll(() => Promise.all([site, proxy].map((each) => once(each.listen(0, '127.0.0.1'), 'listening'))));
afterAll(() => void [site, proxy].map((each) => each.close()));

async function get(): Promise<IncomingMessage> {
  const sent = request({
    port: portOf(proxy),
    path: `http://site.test:${portOf(site)}/`,
    agent: false,
  }).end();
  const [response] = (await once(sent, 'response')) as [IncomingMessage];
  return response;
}

test.each([
  [
    'bare line feeds, also between chunks',
    'HTTP/1.1 200 OK\nX-Note: b à\nTransfer-Encoding: chunked\n\n2 \nok\n0\n\n',
  ],
  ['a folded header, and no length', 'HTTP/1.0 200\r\nX-Note: b\r\n\tà\r\n\r\nok'],
  [
    'a length together with chunks',
    'HTTP/1.1 200 OK\r\nContent-Length: 1\r\nX-Note: b à\r\nTransfer-Encoding: chunked\r\n\r\n2\r\nok\r\n0\r\n\r\n',
  ],
  [
    'equal lengths',
    'HTTP/1.1 200 OK\r\nContent-Length: 2\r\nX-Note: b à\r\nContent-Length: 2, 2\r\n\r\nok, and more',
  ],
  [
    'invalid characters and lines',
    'HTTP/1.1 200 OK\r\nX-Note : b\0 à\x7f\r\nWarning at line 1\r\nContent-Length: 2\r\n\r\nok',
  ],
  [
    'a preliminary response',
    'HTTP/1.1 100 Continue\n\nHTTP/1.1 200 OK\r\nContent-Length: 2\r\nX-Note: b à\r\n\r\nok',
  ],
])('a response with %s is repaired', async (_what, raw) => {
  // Byte by byte, since a line may arrive in pieces.
  respond = async (client) => {
    // The callback also runs when a write fails, so the loop ends even if the proxy has hung up,
    // as it may after the first two body bytes of `ok, and more`.
    for (const byte of Buffer.from(raw)) await new Promise((sent) => client.write(Buffer.of(byte), sent));
    client.end();
  };
  const response = await get();
  expect(await text(response)).toBe('ok');
  // Node decodes header values as Latin-1, so the two UTF-8 bytes of à arrive as two characters.
  // Encoding them back restores the text.
  expect(Buffer.from(response.headers['x-note'] as string, 'latin1').toString()).toBe('b à');
});

test.each(['Content-Length: 2\r\n\r\nok', 'Transfer-Encoding: chunked\r\n\r\n0\r\n\r\n', '\r\n'])(
  'a 205 has no body, although the site sends %j',
  async (raw) => {
    // The connection stays open, so a proxy that read the body until the site closes would never
    // finish the third case.
    respond = (client) => client.write(`HTTP/1.1 205 Reset Content\r\n${raw}`);
    const response = await get();
    expect(response.headers).toMatchObject({ 'content-length': '0' });
    expect(await text(response)).toBe('');
  },
);

test.each([
  ['with different lengths', 'HTTP/1.1 200 OK\r\nContent-Length: 2\r\nContent-Length: 3\r\n\r\nok'],
  ['with endless headers', `HTTP/1.1 200 OK\r\n${'X-Note: à\r\n'.repeat(30_000)}`],
  ['with an endless status line', `HTTP/1.1 200${' '.repeat(250_000)}\x01\r\n\r\n`],
  ['after endless blank lines', '\n'.repeat(300_000)],
  ['after endless preliminary responses', 'HTTP/1.1 100 Continue\r\n\r\n'.repeat(15_000)],
])(
  'a response %s is soon an error',
  async (_what, raw) => {
    respond = (client) => client.write(raw);
    expect((await get()).statusCode).toBe(502);
  },
  10_000,
);

// Without a length or chunks, an orderly close is the regular end of the body, so in the last case
// a reset has to show the break.
test.each([
  ['a length', 'Content-Length: 9\r\n', (client: Socket) => client.end()],
  ['chunks', 'Transfer-Encoding: chunked\r\n', (client: Socket) => client.end()],
  ['neither', '', (client: Socket) => client.resetAndDestroy()],
])(
  'a response with %s that breaks off never looks complete, and its headers do not wait',
  async (_what, header, end) => {
    let client!: Socket;
    respond = (socket) => void (client = socket).write(`HTTP/1.1 200 OK\r\n${header}\r\n`);
    const response = await get();
    end(client);
    await expect(text(response)).rejects.toThrow('aborted');
  },
);

test('a request whose length is ambiguous never reaches the site', async () => {
  received.length = 0;
  const client = connect(portOf(proxy), '127.0.0.1');
  // Both framings end the body at the same place, since the final chunk is five bytes long. The
  // mere presence of both headers has to be refused.
  client.write(
    `POST http://site.test:${portOf(site)}/ HTTP/1.1\r\nHost: a\r\nContent-Length: 5\r\nTransfer-Encoding: chunked\r\n\r\n0\r\n\r\n`,
  );
  expect(await text(client)).toMatch(/^HTTP\/1.1 400 /);
  expect(received).toEqual([]);
});
