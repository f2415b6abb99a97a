import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { connectHost, type TestHost } from '../../../e2e/start-host.ts';
import { Http } from './http.ts';

let host: TestHost;
let server: Server;
let url: string;
beforeAll(async () => {
  host = await connectHost();
  server = createServer((request, response) => {
    const { 'user-agent': agent, 'x-own': own } = request.headers;
    response.writeHead(Number(request.url?.slice(1)), { 'Content-Length': 1000 });
    response.end([agent, own].join(' ').padEnd(1000));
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

test('failures tell what happened, and whether the server can know of the request', async () => {
  await expect(http.file(`${url}/404`)).rejects.toMatchObject({
    kind: 'bad-status',
    status: 404,
    neverSent: false,
  });
  const direct = http.send({ url: 'http://127.0.0.1:1/' });
  await expect(direct).rejects.toMatchObject({ kind: 'unreachable', neverSent: true });
});
