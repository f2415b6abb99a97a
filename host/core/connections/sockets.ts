/** What both sides of the core do with sockets. */
import { connect, type LookupFunction, type Socket } from 'node:net';
import { endpointText, type Endpoint } from './request.ts';

/** Waits for exactly so many bytes. What follows them stays in the socket. */
export function readBytes(socket: Socket, count: number): Promise<Buffer> {
  if (count === 0) return Promise.resolve(Buffer.alloc(0));
  const events = ['readable', 'end', 'close'];
  return new Promise((resolve, reject) => {
    const look = () => {
      const bytes = socket.read(count) as Buffer | null;
      if (!bytes && !socket.readableEnded && !socket.destroyed) return;
      for (const event of events) socket.off(event, look);
      if (bytes?.length === count) resolve(bytes);
      else reject(new Error('The connection ended early'));
    };
    for (const event of events) socket.on(event, look);
    look();
  });
}

/** Milliseconds of silence after which a connection ends that one side has already left. */
const halfOpenTimeout = 60_000;

/** Carries everything between the two until both have ended. */
export function join(client: Socket, remote: Socket): void {
  for (const [from, to] of [
    [client, remote],
    [remote, client],
  ] as const) {
    from.pipe(to);
    from.once('end', () => to.setTimeout(halfOpenTimeout, () => to.destroy()));
    // What was received before one side broke off is still handed over.
    from.once('close', () => to.destroySoon());
    if (from.destroyed) to.destroy();
  }
}

export interface Network {
  lookup: LookupFunction;
  /** Seconds between signs of life on an idle connection; 0 for none. */
  keepAlive: number;
}

/** Milliseconds that a connection may take to stand. */
export const connectTimeout = 10_000;

export function dial(to: Endpoint, { lookup, keepAlive }: Network): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const socket = connect({
      ...to,
      lookup,
      allowHalfOpen: true,
      noDelay: true,
      keepAlive: keepAlive > 0,
      keepAliveInitialDelay: keepAlive * 1000,
    });
    const late = setTimeout(
      () => socket.destroy(new Error(`No answer from ${endpointText(to)}`)),
      connectTimeout,
    );
    socket.once('connect', () => resolve(socket));
    socket.once('close', () => reject(new Error(`No connection to ${endpointText(to)}`)));
    // It stays, because an error without a listener would end the core.
    socket.on('error', reject);
    for (const event of ['connect', 'close']) socket.once(event, () => clearTimeout(late));
  });
}
