/** The bridge against a bare WebSocket echo, both from Node. */
import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { WebSocket } from 'ws';
import { bridge } from '../bridge/client.ts';
import { Statement } from '../bridge/contract.ts';
import { connectHost } from '../testing/start-host.ts';
import { compare, type Figure } from './figure.ts';

export async function bridgeFigures(): Promise<Figure[]> {
  const host = await connectHost();
  const echo = await startEcho();
  try {
    const text = 'Lumvane 🇭🇰 '.repeat(330_000).slice(0, 5_000_000);
    const small = JSON.stringify({ id: 1, call: 'phone.takeLink', args: [] });
    const one = await compare(2000, {
      bridge: () => bridge.call('phone.takeLink'),
      echo: () => echo.send(small),
    });
    const many = await compare(20, {
      bridge: () => Promise.all(Array.from({ length: 1000 }, () => bridge.call('phone.takeLink'))),
      echo: () => Promise.all(Array.from({ length: 1000 }, () => echo.send(small))),
    });
    const large = await compare(9, {
      // The query echoes its argument without touching the disk.
      bridge: () => bridge.call('sql.run', 'echo.sqlite', [Statement({ sql: 'SELECT ?', values: [text] })]),
      echo: () => echo.send(text),
    });
    return [
      { name: 'a small call, against a bare echo', value: one.bridge / one.echo, bound: 2 },
      { name: '1000 concurrent calls, against bare echoes', value: many.bridge / many.echo, bound: 2.5 },
      { name: '5 MB of text, against a bare echo', value: large.bridge / large.echo, bound: 4 },
    ];
  } finally {
    echo.close();
    await host.stop();
  }
}

/** Runs outside this thread, like the host, so that each message has to wake the other side. */
const echoServer = `
  const { WebSocketServer } = require('ws');
  const { parentPort } = require('node:worker_threads');
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 });
  server.on('connection', (socket) =>
    socket.on('message', (data, isBinary) => socket.send(data, { binary: isBinary })));
  server.once('listening', () => parentPort.postMessage(server.address().port));
`;

/** Responses arrive in order, so each one resolves the oldest pending call. */
async function startEcho() {
  const server = new Worker(echoServer, { eval: true });
  const [port] = (await once(server, 'message')) as [number];
  const socket = new WebSocket(`ws://127.0.0.1:${port}`);
  await once(socket, 'open');
  const waiting: (() => void)[] = [];
  // Uses `onmessage`, the browser API that the bridge uses too.
  socket.onmessage = () => waiting.shift()?.();
  return {
    send: (text: string) =>
      new Promise<void>((resolve) => {
        waiting.push(resolve);
        socket.send(text);
      }),
    close() {
      socket.close();
      void server.terminate();
    },
  };
}
