import { once } from 'node:events';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { readBytes } from './sockets.ts';
import { askSocks5 } from './socks5.ts';

/** A proxy that supports one authentication method and reports success for every connection. */
async function serve(client: Socket, method: number): Promise<void> {
  const [, count = 0] = await readBytes(client, 2);
  if (!(await readBytes(client, count)).includes(method)) return void client.end(Uint8Array.of(5, 255));
  client.write(Uint8Array.of(5, method));
  if (method === 2)
    client.write(Uint8Array.of(1, String(await readBytes(client, 5)) === '\x01\x01u\x01p' ? 0 : 1));
  const [version] = await readBytes(client, 10);
  client.end(Uint8Array.of(5, version === 5 ? 0 : 1, 0, 1, 0, 0, 0, 0, 0, 0));
}

test.each([
  ['needs no login, though the profile has one', 0, 'p', 'connected'],
  ['needs the login', 2, 'p', 'connected'],
  ['needs another password', 2, 'x', 'The proxy rejected the user name or password'],
  ['needs a login that the profile lacks', 2, null, 'The proxy requires a password'],
])('an upstream that %s', async (_what, method, password, expected) => {
  const server = createServer((client) => void serve(client, method).catch(() => {})).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const socket = connect((server.address() as AddressInfo).port, '127.0.0.1');
  onTestFinished(() => void (socket.end(), server.close()));
  const login = password === null ? null : { username: 'u', password };
  const outcome = await askSocks5(socket, { host: '127.0.0.1', port: 80 }, login).then(
    () => 'connected',
    (error: Error) => error.message,
  );
  expect(outcome).toBe(expected);
});
