/*
 * Loads a running core with corrupt and broken-off connections over real sockets, then checks that
 * it still serves a request and holds no connection open. Both tests share one core and one site,
 * started once, so the first must end without open connections for the count of 1000 in the second
 * to be right.
 */
import { once } from 'node:events';
import { connect, type Socket } from 'node:net';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { randomFrom } from '../../../testing/random.ts';
import { fetchBy, startSite, type TestServer } from '../../../testing/servers.ts';
import { startTestCore, type TestCore } from '../../../testing/test-core.ts';

let core: TestCore;
let site: TestServer;
beforeAll(async () => {
  [core, site] = await Promise.all([
    startTestCore(),
    startSite((_request, response) => response.end('hello')),
  ]);
  await core.init();
  // A corrupt request may name any address, and none may leave this computer.
  const rule = `AND,((IP-CIDR,127.0.0.1/32,no-resolve),(DST-PORT,${site.port})),DIRECT`;
  await core.setUp(`rules: ["${rule}", "MATCH,REJECT"]`);
  await core.call('startListener');
});
afterAll(async () => {
  site.stop();
  await core.stop();
});

const openConnections = async () =>
  ((await core.callJson('getConnections')) as { connections: unknown[] }).connections.length;
const stillWorks = () => fetchBy('http', core.port, `http://127.0.0.1:${site.port}/`);

test('the core survives thousands of corrupt requests and closes them all', async () => {
  const next = randomFrom(7);
  const random = (below: number) => Math.floor(next() * below);
  const target = `127.0.0.1:${site.port}`;
  const port = [site.port >> 8, site.port & 255];
  const good = [
    Buffer.from(`CONNECT ${target} HTTP/1.1\r\nHost: ${target}\r\n\r\nGET / HTTP/1.1\r\n\r\n`),
    Buffer.from(`POST http://${target}/ HTTP/1.1\r\nHost: ${target}\r\nContent-Length: 3\r\n\r\nabc`),
    Buffer.from([5, 1, 0, 5, 1, 0, 1, 127, 0, 0, 1, ...port, 71, 69, 84]),
    Buffer.from([5, 2, 0, 2, 1, 1, 97, 1, 98, 5, 1, 0, 3, 9, ...Buffer.from('localhost'), ...port]),
  ];
  // A random position stays below the length of the data, so a request that is cut short lacks at
  // least its last byte.
  const corruptions = [
    (data: Buffer) => data.subarray(0, random(data.length)),
    (data: Buffer) => data.map((byte) => (random(8) === 0 ? random(256) : byte)),
    (data: Buffer) =>
      Buffer.concat([data.subarray(0, random(data.length)), Buffer.alloc(random(100_000), 97)]),
    (data: Buffer) => Buffer.concat([data.subarray(random(data.length)), data]),
  ];
  // The random numbers are drawn before the first await, so attacks that run at the same time
  // still take them in a fixed order.
  const attack = async () => {
    const data = corruptions[random(corruptions.length)]!(good[random(good.length)]!);
    const socket = connect(core.port, '127.0.0.1').resume();
    // Resets are expected here, and an error event without a listener would throw.
    socket.on('error', () => {});
    socket.end(data);
    // If the core kept a socket open, this would wait until the test times out.
    await new Promise((closed) => socket.once('close', closed));
  };
  // 4000 requests in all, with at most 100 at a time.
  for (let round = 0; round < 40; round++) await Promise.all(Array.from({ length: 100 }, attack));
  expect(await stillWorks()).toBe('200 hello');
  await vi.waitFor(async () => expect(await openConnections()).toBe(0));
  expect(core.events('crash')).toEqual([]);
});

test('none of 1000 concurrent connections leaks when half of them are reset', async () => {
  const clients = await Promise.all(
    Array.from({ length: 1000 }, async () => {
      const client = connect(core.port, '127.0.0.1');
      client.on('error', () => {});
      client.write(`CONNECT 127.0.0.1:${site.port} HTTP/1.1\r\n\r\n`);
      // The answer to CONNECT shows that the core has handled the request, so the connections can
      // be counted afterwards.
      await once(client, 'data');
      return client;
    }),
  );
  expect(await openConnections()).toBe(1000);
  const finish = (client: Socket, i: number) => {
    // Odd clients break off without a proper end; even ones send a request through the tunnel that
    // asks the site to close after its answer.
    if (i % 2) client.resetAndDestroy();
    else client.end('GET / HTTP/1.1\r\nHost: a\r\nConnection: close\r\n\r\n');
  };
  for (const [i, client] of clients.entries()) finish(client.resume(), i);
  await vi.waitFor(async () => {
    const openClients = clients.filter((client) => !client.destroyed).length;
    // A leak may be on either side of the core, so its own list, the sockets of the site and the
    // clients must all reach zero.
    expect([await openConnections(), site.sockets.size, openClients]).toEqual([0, 0, 0]);
  });
  expect(await stillWorks()).toBe('200 hello');
});
