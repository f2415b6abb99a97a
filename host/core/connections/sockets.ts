/** Socket helpers shared by inbound and outbound connections. */
import type { Socket } from 'node:net';
import { openSocket } from '../../open-socket.ts';
import type { Endpoint } from './request.ts';
import type { Resolver } from './resolver.ts';

/** Reads exactly `count` bytes. Any further data stays in the socket. */
export function readBytes(socket: Socket, count: number): Promise<Buffer> {
  if (count === 0) return Promise.resolve(Buffer.alloc(0));
  const events = ['readable', 'end', 'close'];
  return new Promise((resolve, reject) => {
    const tryRead = () => {
      const bytes = socket.read(count) as Buffer | null;
      if (!bytes && !socket.readableEnded && !socket.destroyed) return;
      for (const event of events) socket.off(event, tryRead);
      if (bytes?.length === count) resolve(bytes);
      else reject(new Error('The connection ended early'));
    };
    for (const event of events) socket.on(event, tryRead);
    tryRead();
  });
}

/** Idle timeout of a half-closed connection, in milliseconds. */
const halfOpenTimeout = 60_000;

/** Pipes data both ways until both sides have ended. */
export function join(client: Socket, remote: Socket): void {
  for (const [from, to] of [
    [client, remote],
    [remote, client],
  ] as const) {
    from.pipe(to);
    from.once('end', () => to.setTimeout(halfOpenTimeout, () => to.destroy()));
    // Flush data that was received before the other side closed.
    from.once('close', () => to.destroySoon());
    if (from.destroyed) to.destroy();
  }
}

export interface Network extends Partial<Pick<Resolver, 'lookUp' | 'forget'>> {
  /** TCP keep-alive interval, in seconds; 0 disables it. */
  keepAlive: number;
}

/** In milliseconds. */
export const connectTimeout = 10_000;

export function dial(to: Endpoint, { lookUp, forget, keepAlive }: Network): Promise<Socket> {
  const socket = openSocket({
    ...to,
    lookUp,
    timeout: connectTimeout,
    allowHalfOpen: true,
    noDelay: true,
    keepAlive: keepAlive > 0,
    keepAliveInitialDelay: keepAlive * 1000,
  });
  socket.catch(() => forget?.(to.host));
  return socket;
}
