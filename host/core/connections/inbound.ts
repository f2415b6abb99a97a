/** The core's listening ports. Each accepts both HTTP and SOCKS5. */
import { createServer, type Server, type Socket } from 'node:net';
import { httpProxy } from './http-proxy.ts';
import type { Open } from './request.ts';
import { readBytes } from './sockets.ts';
import { acceptSocks5 } from './socks5.ts';

/** Idle timeout until a client's request is complete, in milliseconds. */
const handshakeTimeout = 30_000;

export interface ListenOn {
  port: number;
  /** Whether other computers may connect. */
  allowLan: boolean;
}

export class Inbound {
  readonly #servers = new Map<Server, ListenOn>();
  readonly #clients = new Set<Socket>();
  readonly #accept: (client: Socket) => void;

  constructor(open: Open) {
    this.#accept = clientsOf(open);
  }

  /** Switches to exactly these ports. If one cannot be opened, the previous ports are restored. */
  async listen(wanted: readonly ListenOn[]): Promise<void> {
    const before = [...this.#servers];
    const isSame = (a: ListenOn) => (b: ListenOn) => a.port === b.port && a.allowLan === b.allowLan;
    const missing = wanted.filter((each) => !before.some(([, known]) => isSame(each)(known)));
    // A port must be closed before it can be bound to other interfaces.
    const blocking = before.filter(([, { port }]) => missing.some((each) => each.port === port));
    for (const [server] of blocking) this.#close(server);
    const opened: Server[] = [];
    try {
      for (const each of missing) opened.push(await this.#listenOn(each));
    } catch (error) {
      for (const server of opened) this.#close(server);
      for (const [, known] of blocking) await this.#listenOn(known);
      throw error;
    }
    for (const [server, known] of before) if (!wanted.some(isSame(known))) this.#close(server);
  }

  /** Closes the ports and disconnects all clients. */
  stop(): void {
    for (const server of this.#servers.keys()) this.#close(server);
    for (const client of this.#clients) client.destroy();
  }

  get isOpen(): boolean {
    return this.#servers.size > 0;
  }

  #close(server: Server): void {
    this.#servers.delete(server);
    server.close();
  }

  async #listenOn(on: ListenOn): Promise<Server> {
    const server = createServer(serverOptions, (client) => {
      this.#clients.add(client);
      client.once('close', () => this.#clients.delete(client));
      this.#accept(client);
    });
    await new Promise<void>((resolve, reject) => {
      server.on('error', (error) => reject(new Error(`port ${on.port}: ${reason(error)}`)));
      server.listen({ port: on.port, ...(!on.allowLan && { host: '127.0.0.1' }) }, resolve);
    });
    this.#servers.set(server, on);
    return server;
  }
}

export const serverOptions = {
  allowHalfOpen: true,
  noDelay: true,
  // Detects peers that disappear without closing the connection.
  keepAlive: true,
  keepAliveInitialDelay: 60_000,
};

/** Returns the connection handler for a port. */
export function clientsOf(open: Open): (client: Socket) => void {
  const http = httpProxy(open, handshakeTimeout);
  const serve = async (client: Socket) => {
    const first = await readBytes(client, 1);
    client.unshift(first);
    if (first[0] === 5) await acceptSocks5(client, open);
    else http.emit('connection', client);
  };
  return (client) => {
    client.on('error', () => client.destroy());
    client.setTimeout(handshakeTimeout, () => client.destroy());
    serve(client).catch(() => client.destroy());
  };
}

function reason({ code, message }: NodeJS.ErrnoException): string {
  if (code === 'EADDRINUSE') return 'already in use';
  return code === 'EACCES' ? 'not allowed' : message;
}
