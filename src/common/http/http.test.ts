import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { bridge } from '../../../bridge/client.ts';
import { connectHost, type TestHost } from '../../../e2e/start-host.ts';
import { Http } from './http.ts';

let host: TestHost;
let server: Server;
let url: string;
beforeAll(async () => {
  host = await connectHost();
  server = createServer((request, response) => {
    const { 'user-agent': agent, 'x-own': own } = request.headers;
    const [, status, thousands = 1] = (request.url ?? '').split('/').map(Number);
    response.writeHead(status!, { 'Content-Length': thousands * 1000 });
    response.end([agent, own].join(' ').padEnd(thousands * 1000));
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(async () => {
  server.close();
  await host.stop();
});

const http = new Http({ headers: [['User-Agent', 'Lumvane'], ['X-Own', 'general']] }); // prettier-ignore

test('a request carries the general headers and its own, and tells how far its answer is', async () => {
  const answer = await http.send({ url: `${url}/500`, headers: new Map([['x-own', 'special']]) });
  const progress: [number, number | null][] = [];
  const bytes = await answer.bytes((...now) => progress.push(now));
  expect([answer.status, new TextDecoder().decode(bytes).trim()]).toEqual([500, 'Lumvane special']);
  expect(progress.at(-1)).toEqual([1000, 1000]);
  expect((await http.text(`${url}/200`)).trim()).toBe('Lumvane general');
});

test('a long answer goes to its file as it arrives', async () => {
  const answer = await http.send({ url: `${url}/200/5000` });
  let heard = 0;
  await answer.saveTo('temporary/long', undefined, (piece) => (heard += piece.length));
  expect(heard).toBe(5_000_000);
  expect(await bridge.call('file.stat', 'temporary/long')).toMatchObject({ size: 5_000_000 });
});

test('failures tell what happened, and whether the server can know of the request', async () => {
  await expect(http.file(`${url}/404`)).rejects.toMatchObject({
    kind: 'bad-status',
    status: 404,
    neverSent: false,
  });
  const direct = http.send({ url: 'http://127.0.0.1:1/' });
  await expect(direct).rejects.toMatchObject({ kind: 'unreachable', neverSent: true });
});
