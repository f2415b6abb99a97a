/*
 * Tests `openSocket` with real connections on the local machine, and with lookups that are passed
 * in, so that no name server is involved. A blocked worker thread plays the address that stays
 * silent, and a port without a listener the one that refuses. The timings depend on the 250 ms
 * head start and the 1500 ms last chance in `openSocket`.
 */
import { once } from 'node:events';
import { connect, type Socket } from 'node:net';
import { Worker } from 'node:worker_threads';
import { expect, onTestFinished, test } from 'vitest';
import { freePort } from '../testing/servers.ts';
import { openSocket } from './open-socket.ts';

const lookUp = async () => [
  { address: '127.0.0.1', family: 4 },
  { address: '::1', family: 6 },
];

/** A server whose thread accepts nothing until it is released, so that its full queue drops further connections. */
const busyServer = `
const { workerData, parentPort } = require('node:worker_threads');
const server = require('node:net').createServer((socket) => socket.on('error', () => {}));
server.listen({ host: '127.0.0.1', port: workerData.port, backlog: 1 }, () => {
  parentPort.postMessage('listening');
  Atomics.wait(workerData.gate, 0, 0);
});`;

/** Returns the port, and a function that makes the server accept connections. */
async function startBusyServer() {
  const port = await freePort();
  // The worker sleeps for as long as this shared number is 0.
  const gate = new Int32Array(new SharedArrayBuffer(4));
  const server = new Worker(busyServer, { eval: true, workerData: { port, gate } });
  onTestFinished(async () => {
    await server.terminate();
  });
  await once(server, 'message');
  // Far more connections than the backlog of 1 allows. Those that fail need a listener, or their
  // errors would end the test run.
  const queue: Socket[] = Array.from({ length: 10 }, () => connect(port, '127.0.0.1').on('error', () => {}));
  onTestFinished(() => queue.forEach((socket) => socket.destroy()));
  // The system completes this connection for the queue, although the thread accepts nothing.
  await once(queue[0]!, 'connect');
  return {
    port,
    release: () => {
      // Stored before the wake-up, so that a wait that begins only afterwards returns at once,
      // too.
      Atomics.store(gate, 0, 1);
      Atomics.notify(gate, 0);
    },
  };
}

test('a slow address is not given up when another one fails', async () => {
  const { port, release } = await startBusyServer();
  let isOpen = false;
  const opening = openSocket({ host: 'site.test', port, lookUp, timeout: 0 }).finally(() => (isOpen = true));
  // Longer than the head start and the last chance together (1750 ms). The last chance must not
  // begin here, as the address still being tried is IPv4.
  await new Promise((resolve) => setTimeout(resolve, 2000));
  expect(isOpen).toBe(false);
  release();
  const socket = await opening;
  expect(socket.remoteAddress).toBe('127.0.0.1');
  socket.destroy();
});

test('a server that refuses on IPv4 is not awaited on a silent IPv6 address', async () => {
  const { port } = await startBusyServer();
  // Not every computer has IPv6, so an IPv4 address stands in for it.
  const withIPv6 = async () => [
    { address: '127.0.0.2', family: 4 },
    { address: '127.0.0.1', family: 6 },
  ];
  const start = performance.now();
  const opening = openSocket({ host: 'site.test', port, lookUp: withIPv6, timeout: 0 });
  await expect(opening).rejects.toThrow('ECONNREFUSED');
  // The refusal comes almost at once, and the last chance ends 1500 ms later. That leaves about a
  // second for a slow computer.
  expect(performance.now() - start).toBeLessThan(2500);
});

test('the time limit includes the lookup', async () => {
  const opening = openSocket({
    host: 'site.test',
    port: 1,
    // Never settles, so no connection is tried, and only the timer set before the lookup can end
    // this.
    lookUp: () => new Promise(() => {}),
    timeout: 50,
  });
  await expect(opening).rejects.toThrow('No response from site.test');
});
