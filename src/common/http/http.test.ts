import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import { connect, type AddressInfo } from 'node:net';
import { gzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { bridge } from '../../../bridge/client.ts';
import { startSite } from '../../../testing/servers.ts';
import { connectHost, type TestHost } from '../../../testing/start-host.ts';
import { Http } from './http.ts';
import { ProxyFailures } from './proxy-failures.ts';

let host: TestHost;
let server: Server;
let url: string;
beforeAll(async () => {
  host = await connectHost();
  server = createServer((request, response) => {
    const { 'user-agent': agent, 'x-own': own } = request.headers;
    const [path, failure] = (request.url ?? '').split('?');
    const [, status, thousands = 1] = path!.split('/').map(Number);
    if (failure === 'reset') return void request.destroy();
    response.writeHead(status!, { 'Content-Length': thousands * 1000 });
    const start = { page: '<html>', json: '{}' }[failure ?? ''] ?? '';
    const body = [start + agent, own].join(' ').padEnd(thousands * 1000);
    if (failure && !start) response.write(body.slice(1), () => failure === 'cut' && response.socket?.end());
    else response.end(body);
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(async () => {
  server.close();
  await host.stop();
});

const http = new Http({ headers: [['User-Agent', 'Lumvane'], ['X-Own', 'general']] }); // prettier-ignore

test('a request sends the default headers and its own', async () => {
  const response = await http.send({ url: `${url}/500`, headers: new Map([['x-own', 'special']]) });
  expect([response.status, (await response.text()).trim()]).toEqual([500, 'Lumvane special']);
  expect((await http.text(`${url}/200`)).trim()).toBe('Lumvane general');
});

test('a large response is saved to its file, and a truncated one leaves the file unchanged', async () => {
  await (await http.send({ url: `${url}/200/5000` })).saveTo('long');
  const cut = await http.send({ url: `${url}/200/3000?cut` });
  await expect(cut.saveTo('long')).rejects.toMatchObject({ kind: 'interrupted' });
  expect(await bridge.call('file.stat', 'long')).toMatchObject({ size: 5_000_000 });
  expect(await bridge.call('file.list', 'temporary')).toEqual([]);
});

test('a small response that decompresses past the limit fails, in memory and on disk', async () => {
  const megabyte = gzipSync(new Uint8Array(1024 ** 2));
  const bomb = await startSite((_request, response) =>
    response.writeHead(200, { 'Content-Encoding': 'gzip' }).end(Buffer.concat(Array(100).fill(megabyte))),
  );
  onTestFinished(() => bomb.stop());
  const bombUrl = `http://127.0.0.1:${bomb.port}/`;
  await expect(http.file(bombUrl).then(() => 'read')).rejects.toMatchObject({ kind: 'too-large' });
  const saved = (await http.send({ url: bombUrl })).saveTo('bomb', { maxBytes: 3_000_000 });
  await expect(saved).rejects.toMatchObject({ kind: 'too-large' });
  expect(await bridge.call('file.stat', 'bomb')).toBeNull();
  expect(await bridge.call('file.list', 'temporary')).toEqual([]);
});

test('a stalled download times out after a minute', async () => {
  // Apply the request's own idle timeout, scaled down.
  const send = bridge.fetch.bind(bridge);
  const faster = vi.spyOn(bridge, 'fetch').mockImplementation((request) => {
    const idle = request.timeouts.idle / 600;
    return send({ ...request, timeouts: { ...request.timeouts, idle } });
  });
  onTestFinished(() => faster.mockRestore());
  await expect(http.file(`${url}/200/1?silent`)).rejects.toMatchObject({
    kind: 'idle-timeout',
    message: '127.0.0.1 sent nothing for 0.1 seconds',
  });
});

test('only a client with a direct fallback gets past a proxy that forwards nothing, and remembers which servers respond directly', async () => {
  const site = url.replace('127.0.0.1', 'localhost');
  const tunnels: string[] = [];
  let isForwarding = false;
  let wait = 0;
  const proxy = createServer().on('connect', ({ url: target = '' }, client) => {
    tunnels.push(target);
    vi.advanceTimersByTime(wait);
    if (!isForwarding) return void client.end('HTTP/1.1 502 Bad Gateway\r\n\r\n');
    client.write('HTTP/1.1 200 OK\r\n\r\n');
    client.pipe(connect(Number(new URL(url).port), '127.0.0.1')).pipe(client);
  });
  await once(proxy.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void proxy.close());
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const options = {
    proxy: `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`,
    proxyFailures: new ProxyFailures(),
    headers: [['User-Agent', 'Lumvane']] as const,
  };
  const proxied = new Http(options);
  const direct = new Http({ ...options, isDirectFallback: true });
  const tunnelsOf = async (http: Http) => {
    tunnels.length = 0;
    expect(await http.text(`${site}/200`)).toMatch('Lumvane');
    return tunnels.length;
  };
  await expect(proxied.text(`${site}/200`)).rejects.toMatchObject({ kind: 'unreachable' });
  expect([await tunnelsOf(direct), await tunnelsOf(direct)]).toEqual([1, 1]);
  wait = 1001;
  expect([await tunnelsOf(direct), await tunnelsOf(direct)]).toEqual([1, 0]);
  // The clock may be set back meanwhile.
  vi.setSystemTime(0);
  vi.advanceTimersByTime(60_000);
  expect([await tunnelsOf(direct), await tunnelsOf(direct)]).toEqual([1, 0]);
  for (const [path, count] of [
    ['/200?page', 1],
    ['/403?page', 1],
    ['/200?reset', 1],
    ['/404?page', 0],
    ['/403', 1],
    ['/500?json', 0],
  ] as const) {
    await direct
      .send({ url: site + path })
      .then((response) => response.text())
      .catch(() => {});
    expect([await tunnelsOf(direct), await tunnelsOf(direct)], path).toEqual([count, 0]);
  }
  isForwarding = true;
  expect([await tunnelsOf(proxied), await tunnelsOf(direct)]).toEqual([1, 1]);
});

test('failures have a kind and say whether the request may have reached the server', async () => {
  await expect(http.file(`${url}/404`)).rejects.toMatchObject({
    kind: 'bad-status',
    status: 404,
    neverSent: false,
  });
  const direct = http.send({ url: 'http://127.0.0.1:1/' });
  await expect(direct).rejects.toMatchObject({ kind: 'unreachable', neverSent: true });
});
