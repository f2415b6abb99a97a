import { once } from 'node:events';
import { createServer, type RequestListener, type Server } from 'node:http';
import { createServer as createTlsServer } from 'node:https';
import {
  connect,
  createServer as createTcpServer,
  type AddressInfo,
  type Socket,
  type Server as TcpServer,
} from 'node:net';
import { brotliCompressSync, deflateSync, gzipSync } from 'node:zlib';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { bridge } from '../../bridge/client.ts';
import { HttpTimeouts, HttpRequest } from '../../bridge/contract.ts';
import { certificate, key } from '../../testing/certificate.ts';
import { connectHost, type TestHost } from '../../testing/start-host.ts';

let host: TestHost;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());

const servers: TcpServer[] = [];
afterEach(() => {
  // splice(0) empties the list as well, so in the next test servers[0] is that test's own first
  // server.
  for (const server of servers.splice(0)) {
    server.close();
    // close() only stops new connections. HTTP servers can also drop the open ones; plain TCP
    // servers lack this method.
    if ('closeAllConnections' in server) (server as Server).closeAllConnections();
  }
});

async function listen(server: TcpServer): Promise<number> {
  servers.push(server);
  // Port 0 lets the system pick a free port, which is known only after 'listening'.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return (server.address() as AddressInfo).port;
}
const serve = async (listener: RequestListener) => `http://127.0.0.1:${await listen(createServer(listener))}`;
const textOf = (body: ReadableStream<Uint8Array<ArrayBuffer>>) => new Response(body).text();

test('a request and its response arrive unchanged', async () => {
  const url = await serve((request, response) => {
    const { method, url: path, rawHeaders } = request;
    response.writeHead(418, ['Set-Cookie', 'a=1', 'Set-Cookie', 'b=2']);
    // The echo leaves the response open, so that the 'end' handler can append what the server saw
    // of the request.
    request.pipe(response, { end: false });
    // Finding 'two' as an entry of its own shows that the repeated header was not joined into
    // "one, two".
    request.on('end', () => response.end(JSON.stringify([method, path, rawHeaders.includes('two')])));
  });
  const headers = [['X-Many', 'one'], ['X-Many', 'two']]; // prettier-ignore
  const body = 'Grüße '.repeat(50_000);
  // The body has 300,000 characters but 400,000 bytes in UTF-8, so a content length counted in
  // characters would fail here.
  const response = await bridge.fetch(HttpRequest({ method: 'PUT', url: `${url}/a%20b?c=d`, headers, body }));
  expect(response).toMatchObject({ status: 418, url: `${url}/a%20b?c=d` });
  expect(response.headers.filter(([name]) => name === 'set-cookie').map(([, value]) => value)).toEqual([
    'a=1',
    'b=2',
  ]);
  expect(await textOf(response.body)).toBe(`${body}["PUT","/a%20b?c=d",true]`);
});

test.each([
  ['gzip', gzipSync],
  ['deflate', deflateSync],
  ['br', brotliCompressSync],
])('a response compressed with %s is decompressed', async (encoding, pack) => {
  const url = await serve((_, response) => {
    response.setHeader('Content-Encoding', encoding);
    response.end(pack('content'));
  });
  expect(await textOf((await bridge.fetch(HttpRequest({ url }))).body)).toBe('content');
  // The answer to HEAD names an encoding but has no body, and must arrive as empty text instead of
  // an unpacking error.
  expect(await textOf((await bridge.fetch(HttpRequest({ url, method: 'HEAD' }))).body)).toBe('');
});

test('a redirect to another origin gets neither the credentials nor the body', async () => {
  const received: unknown[] = [];
  const target = await serve((request, response) => {
    const { authorization, cookie, 'x-own': own } = request.headers;
    let body = '';
    request.on('data', (chunk) => (body += chunk));
    request.on('end', () => {
      received.push([request.method, authorization, cookie, own, body]);
      response.end();
    });
  });
  const url = await serve((request, response) => {
    // The path chooses the answer: /307 gives status 307 to the other server, /302/invalid gives
    // 302 with a Location that cannot be parsed.
    const [, status = '', path = ''] = /^\/(\d+)(.*)$/.exec(request.url ?? '') ?? [];
    // Node writes header values as Latin-1, so this puts the UTF-8 bytes of "größe" on the wire. A
    // 301 leads to /302 on the same server first, which makes a chain of two redirects.
    const elsewhere = path === '/invalid' ? 'http://[' : Buffer.from(`${target}/größe`).toString('latin1');
    response.writeHead(Number(status), { Location: status === '301' ? '/302' : elsewhere }).end();
  });
  const headers = [['Authorization', 'secret'], ['Cookie', 'secret'], ['X-Own', 'kept']]; // prettier-ignore
  const send = async (method: string, path: string, more = {}) => {
    const body = method === 'GET' ? null : 'password';
    const request = HttpRequest({ method, url: url + path, headers, body, ...more });
    const response = await bridge.fetch(request);
    await response.body.cancel();
    return [response.status, response.url];
  };
  const moved = `${target}/gr%C3%B6%C3%9Fe`;
  expect(await send('GET', '/307')).toEqual([200, moved]);
  // The POST becomes a GET at the first step, within one origin, and loses its credentials only at
  // the second, where the origin changes.
  expect(await send('POST', '/301')).toEqual([200, moved]);
  expect(received).toEqual([
    ['GET', undefined, undefined, 'kept', ''],
    ['GET', undefined, undefined, 'kept', ''],
  ]);
  // Status 307 would repeat the POST with its body at another origin, so the redirect itself is
  // returned as the response.
  expect(await send('POST', '/307')).toEqual([307, `${url}/307`]);
  expect(await send('GET', '/302/invalid')).toEqual([302, `${url}/302/invalid`]);
  expect(await send('GET', '/307', { followRedirects: false })).toEqual([307, `${url}/307`]);
  // None of the last three requests reached the other server.
  expect(received).toHaveLength(2);
});

test('every host except 127.0.0.1 is reached through the proxy', async () => {
  const targets: string[] = [];
  const url = new URL(await serve((_, response) => response.end('content')));
  // Every tunnel ends at the one content server, whatever host was asked for, so site.test needs
  // no DNS entry. The list of targets shows which requests came this way.
  const proxy = createServer().on('connect', (request, socket) => {
    targets.push(request.url ?? '');
    const target = connect(Number(url.port), '127.0.0.1', () => {
      socket.write('HTTP/1.1 200 OK\r\n\r\n');
      socket.pipe(target).pipe(socket);
    });
  });
  const proxyAddress = `http://127.0.0.1:${await listen(proxy)}`;
  const get = async (address: string) =>
    textOf((await bridge.fetch(HttpRequest({ url: address, proxy: proxyAddress }))).body);
  expect(await get('http://site.test/a')).toBe('content');
  expect(await get(url.href)).toBe('content');
  expect(targets).toEqual(['site.test:80']);
});

test('only requests of one pool, to one server, use a connection again', async () => {
  // The client's port identifies the connection: the same number twice means that it was used
  // again.
  const server = createServer((request, response) => void response.end(String(request.socket.remotePort)));
  const url = `http://127.0.0.1:${await listen(server)}`;
  const get = async (pool: string, more = {}) =>
    textOf((await bridge.fetch(HttpRequest({ url, pool, ...more }))).body);
  const first = await get('a');
  expect(await get('a')).toBe(first);
  // Pool b has a key of its own, and connections of the empty pool are not kept.
  for (const other of [await get('b'), await get(''), await get('')]) expect(other).not.toBe(first);
  // A POST does not take a kept connection, even though one is idle in its pool.
  expect(await get('a', { method: 'POST' })).not.toBe(first);
  // A connection leaves the idle set while in use, so two requests at once cannot share it.
  const [one, two] = await Promise.all([get('a'), get('a')]);
  expect(one).not.toBe(two);
});

test('when the server closes a kept connection, a request is sent over another one', async () => {
  const requests: string[] = [];
  const server = createServer(({ method = '', socket }, response) => {
    requests.push(method);
    // The second request arrives over the kept connection and gets no answer. The host repeats it
    // over a new one, so three calls make four requests at the server.
    if (requests.length === 2) socket.destroy();
    else response.end();
  });
  const url = `http://127.0.0.1:${await listen(server)}`;
  for (const method of ['GET', 'GET', 'POST'])
    await textOf((await bridge.fetch(HttpRequest({ url, pool: 'a', method }))).body);
  expect(requests).toEqual(['GET', 'GET', 'GET', 'POST']);
});

test('the network is read only as fast as the page reads, and cancelling closes the connection', async () => {
  let sent = 0;
  let closed = () => {};
  const hasClosed = new Promise<void>((resolve) => (closed = resolve));
  const url = await serve((_, response) => {
    const more = () => {
      // write() returns false when the server's buffer is full, and 'drain' continues the loop.
      // The response never ends by itself.
      while (!response.destroyed && response.write(Buffer.alloc(100_000))) sent += 100_000;
    };
    response.on('drain', more).on('close', closed);
    more();
  });
  const { body } = await bridge.fetch(HttpRequest({ url }));
  const reader = body.getReader();
  await reader.read();
  let before = -1;
  // After one read the page stops reading. The bridge calls let time pass, and the loop ends once
  // a whole round of 20 has brought no further progress.
  while (before !== sent) {
    before = sent;
    for (let i = 0; i < 20; i++) await bridge.call('file.stat', '.');
  }
  // Leaves room for what the buffers along the way may hold.
  expect(sent).toBeLessThan(30_000_000);
  await reader.cancel();
  await hasClosed;
});

/** A port that nothing listens on. */
const unused = 1;
const within = (stage: 'connect' | 'send' | 'idle' | 'total' | 'trickle') => ({
  timeouts: HttpTimeouts({ [stage]: 150 }),
});

test('each kind of failure has its own error code', async () => {
  const silent = await listen(createTcpServer((socket) => socket.resume().on('error', () => {})));
  // Never reads from its sockets, so the buffers fill up and a body of 30 MB gets stuck while it
  // is being sent.
  const deaf = await listen(
    createTcpServer({ pauseOnConnect: true }, (socket) => socket.on('error', () => {})),
  );
  const rude = await listen(createTcpServer((socket) => socket.destroy()));
  // Promises 100 bytes and hangs up after 4, so the failure comes after the head, while the body
  // is read.
  const short = await serve((_, response) => {
    response.writeHead(200, { 'Content-Length': 100 }).write('half');
    setTimeout(() => response.destroy(), 20);
  });
  const stalled = await serve((_, response) => response.writeHead(200).write('half'));
  // One byte every 30 ms keeps the idle timer from expiring, but not the total and trickle limits.
  const dripping = await serve((_, response) => {
    const timer = setInterval(() => response.write(' '), 30);
    response.on('close', () => clearInterval(timer));
  });
  const untrusted = await listen(createTlsServer({ key, cert: certificate }));
  // Redirects to itself: ten redirects are followed, and the eleventh response ends in `failed`.
  const loop = await serve((_, response) => response.writeHead(302, { Location: '/' }).end());
  const toHost = await serve((_, response) =>
    response.writeHead(302, { Location: `${host.address}/facts.json` }).end(),
  );
  // The first server has already received the request, so the unreachable second one is reported
  // as `interrupted`.
  const toNowhere = await serve((_, response) =>
    response.writeHead(302, { Location: `http://127.0.0.1:${unused}` }).end(),
  );

  const at = (port: number, scheme = 'http') => `${scheme}://127.0.0.1:${port}/`;
  const fetchAll = async (url: string, more = {}) =>
    textOf((await bridge.fetch(HttpRequest({ url, ...more }))).body);
  // All requests start while this array is built and run side by side. A proxy that accepts the
  // connection but never answers CONNECT counts as a connect timeout, and 127.1 is the host's own
  // address once the URL is parsed.
  const cases: [string, Promise<string>][] = [
    ['unreachable', fetchAll(at(unused), { method: 'POST', body: 'x' })],
    ['unreachable', fetchAll('http://site.test/', { proxy: at(unused) })],
    ['connect-timeout', fetchAll('http://site.test/', { proxy: at(silent), ...within('connect') })],
    [
      'send-timeout',
      fetchAll(at(deaf), { method: 'POST', body: new Uint8Array(30_000_000), ...within('send') }),
    ],
    ['idle-timeout', fetchAll(at(silent), within('idle'))],
    ['idle-timeout', fetchAll(at(silent), { method: 'POST', body: 'x', ...within('idle') })],
    ['idle-timeout', fetchAll(stalled, within('idle'))],
    ['total-timeout', fetchAll(dripping, within('total'))],
    ['total-timeout', fetchAll(dripping, within('trickle'))],
    ['interrupted', fetchAll(at(rude))],
    ['interrupted', fetchAll(short)],
    ['interrupted', fetchAll(toNowhere)],
    ['bad-certificate', fetchAll(at(untrusted, 'https'))],
    ['failed', fetchAll(loop)],
    ['bad-argument', fetchAll('file:///etc/passwd')],
    ['bad-argument', fetchAll('//')],
    ['forbidden', fetchAll(`${host.address}/facts.json`)],
    ['forbidden', fetchAll(`http://127.1:${host.port}/facts.json`)],
    ['forbidden', fetchAll(toHost)],
  ];
  const failures = await Promise.allSettled(cases.map(([, response]) => response));
  // A request that succeeds by mistake puts its text in place of a code, so the comparison shows
  // what came back.
  const codes = failures.map((result) =>
    result.status === 'rejected' ? (result.reason as { code: string }).code : result.value,
  );
  expect(codes).toEqual(cases.map(([code]) => code));
});

test('a steady response may take any time', async () => {
  const url = await serve((_, response) => {
    // 30 writes of 10,000 bytes, 20 ms apart, take about 600 ms, four times the trickle limit of
    // 150 ms, but far faster than a kilobyte a second.
    let left = 30;
    const timer = setInterval(() => {
      response.write('x'.repeat(10_000));
      if (--left > 0) return;
      clearInterval(timer);
      response.end();
    }, 20);
  });
  const { body } = await bridge.fetch(HttpRequest({ url, ...within('trickle') }));
  expect(await textOf(body)).toHaveLength(300_000);
});

test('a cancelled request ends at once', async () => {
  const port = await listen(createTcpServer((socket) => socket.resume().on('error', () => {})));
  const stop = new AbortController();
  const response = bridge.fetch(HttpRequest({ url: `http://127.0.0.1:${port}` }), stop.signal);
  // Waiting for the connection makes sure that the abort meets a request under way. The socket's
  // 'close' then shows that the host gave up the connection too.
  const [socket] = (await once(servers[0]!, 'connection')) as [Socket];
  stop.abort();
  await expect(response).rejects.toMatchObject({ code: 'cancelled' });
  await once(socket, 'close');
});
