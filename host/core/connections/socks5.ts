/** Both ends of SOCKS5 (RFC 1928 and 1929): as a server for clients, and as a client of other proxies. */
import { isIPv4, isIPv6, type Socket } from 'node:net';
import { addressBytes } from '../address.ts';
import { Refused, readEndpoint, requestFrom, type Endpoint, type Open } from './request.ts';
import { join, readBytes } from './sockets.ts';

const version = 5;
const method = { none: 0, password: 2, unacceptable: 0xff };
const connectCommand = 1;
const kind = { ipv4: 1, name: 3, ipv6: 4 };
const reply = { done: 0, failed: 1, forbidden: 2, unreachable: 4, refused: 5, unknownCommand: 7 };

/** Serves a client whose first byte has been peeked at but not consumed. */
export async function acceptSocks5(client: Socket, open: Open): Promise<void> {
  const [, count = 0] = await readBytes(client, 2);
  const offered = await readBytes(client, count);
  const chosen = [method.password, method.none].find((each) => offered.includes(each));
  client.write(Uint8Array.of(version, chosen ?? method.unacceptable));
  if (chosen === undefined) return client.destroySoon();
  const user = chosen === method.password ? await acceptUser(client) : '';

  const [again, command] = await readBytes(client, 3);
  if (again !== version) throw new Error('Not a SOCKS5 request');
  const target = await readTarget(client);
  const sendReply = (code: number) =>
    client.write(Uint8Array.of(version, code, 0, kind.ipv4, 0, 0, 0, 0, 0, 0));
  if (command !== connectCommand) {
    sendReply(reply.unknownCommand);
    return client.destroySoon();
  }
  client.setTimeout(0);
  try {
    const remote = await open(requestFrom(client, target, 'SOCKS5', user));
    sendReply(reply.done);
    join(client, remote);
  } catch (error) {
    sendReply(replyFor(error));
    client.destroySoon();
  }
}

/** Accepts any password: the user name only identifies the caller. */
async function acceptUser(client: Socket): Promise<string> {
  const [, length = 0] = await readBytes(client, 2);
  const user = await readBytes(client, length);
  const [passwordLength = 0] = await readBytes(client, 1);
  await readBytes(client, passwordLength);
  client.write(Uint8Array.of(1, 0));
  return user.toString();
}

function replyFor(error: unknown): number {
  if (error instanceof Refused) return reply.forbidden;
  return (error as NodeJS.ErrnoException).code === 'ECONNREFUSED' ? reply.refused : reply.unreachable;
}

async function readTarget(socket: Socket): Promise<Endpoint> {
  const host = await readHost(socket);
  return readEndpoint(`${host}:${(await readBytes(socket, 2)).readUInt16BE()}`);
}

async function readHost(socket: Socket): Promise<string> {
  const [type] = await readBytes(socket, 1);
  if (type === kind.ipv4) return (await readBytes(socket, 4)).join('.');
  if (type === kind.ipv6)
    return `[${(await readBytes(socket, 16)).toString('hex').replace(/....(?!$)/g, '$&:')}]`;
  if (type !== kind.name) throw new Error('Unknown address type');
  const [length = 0] = await readBytes(socket, 1);
  return (await readBytes(socket, length)).toString();
}

/** Asks the SOCKS5 proxy at the other end of the socket to connect it with the target. */
export async function askSocks5(
  socket: Socket,
  target: Endpoint,
  login: { username: string; password: string } | null,
): Promise<void> {
  const offered = login ? [method.none, method.password] : [method.none];
  socket.write(Uint8Array.of(version, offered.length, ...offered));
  const [, chosen = method.unacceptable] = await readBytes(socket, 2);
  if (!offered.includes(chosen))
    throw new Error(
      login ? 'The proxy requires another authentication method' : 'The proxy requires a password',
    );
  if (login && chosen === method.password) {
    socket.write(
      Buffer.concat([Uint8Array.of(1), lengthPrefixed(login.username), lengthPrefixed(login.password)]),
    );
    const [, status] = await readBytes(socket, 2);
    if (status !== 0) throw new Error('The proxy rejected the user name or password');
  }
  socket.write(Buffer.concat([Uint8Array.of(version, connectCommand, 0), targetBytes(target)]));
  const [, code] = await readBytes(socket, 3);
  if (code !== reply.done) throw new Error(`The proxy could not connect (SOCKS5 code ${code})`);
  await skipAddress(socket);
}

/** Skips the bound address of a reply without validating it; it may even be an empty name. */
async function skipAddress(socket: Socket): Promise<void> {
  const [type] = await readBytes(socket, 1);
  const length = type === kind.ipv4 ? 4 : type === kind.ipv6 ? 16 : (await readBytes(socket, 1))[0]!;
  await readBytes(socket, length + 2);
}

function targetBytes({ host, port }: Endpoint): Buffer {
  const type = isIPv4(host) ? kind.ipv4 : isIPv6(host) ? kind.ipv6 : kind.name;
  const address = type === kind.name ? lengthPrefixed(host) : addressBytes(host);
  return Buffer.concat([Uint8Array.of(type), address, Uint8Array.of(port >> 8, port & 255)]);
}

function lengthPrefixed(text: string): Buffer {
  const bytes = Buffer.from(text);
  if (bytes.length > 255) throw new Error('Too long for SOCKS5');
  return Buffer.concat([Uint8Array.of(bytes.length), bytes]);
}
