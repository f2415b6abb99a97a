/** Tracks the open connections and the traffic totals. */
import type { Socket } from 'node:net';

/** A connection or rejected request, in the format that the app reads. */
export interface TrackerInfo {
  id: string;
  upload: number;
  download: number;
  start: string;
  metadata: Readonly<Record<string, unknown>>;
  chains: readonly string[];
  rule: string;
  rulePayload: string;
}

export interface Bytes {
  up: number;
  down: number;
}

interface Connection {
  info: TrackerInfo;
  socket: Socket;
  isProxied: boolean;
  /** The socket's byte counts after the proxy handshake. */
  before: Bytes;
  /** Bytes already added to the counters. */
  counted: Bytes;
}

interface Counters {
  total: Bytes;
  /** Since the last tick. */
  now: Bytes;
  /** In the last full second. */
  second: Bytes;
}

const none = (): Bytes => ({ up: 0, down: 0 });
const counters = (): Counters => ({ total: none(), now: none(), second: none() });
const carried = ({ bytesWritten, bytesRead }: Socket): Bytes => ({ up: bytesWritten, down: bytesRead });

export class Traffic {
  readonly #open = new Map<string, Connection>();
  readonly #all = counters();
  readonly #proxied = counters();

  constructor() {
    setInterval(() => this.#tick(), 1000);
  }

  add(info: TrackerInfo, socket: Socket, isProxied: boolean): void {
    // Its close event may already have fired, so it would never be removed.
    if (socket.destroyed) return;
    const connection = { info, socket, isProxied, before: carried(socket), counted: none() };
    this.#open.set(info.id, connection);
    socket.once('close', () => {
      this.#count(connection);
      this.#open.delete(info.id);
    });
  }

  list(): TrackerInfo[] {
    return Array.from(this.#open.values(), (connection) => {
      const { up, down } = sinceOpened(connection);
      return { ...connection.info, upload: up, download: down };
    });
  }

  close(id: string): boolean {
    const connection = this.#open.get(id);
    connection?.socket.destroy();
    return connection !== undefined;
  }

  closeAll(): void {
    for (const { socket } of this.#open.values()) socket.destroy();
  }

  lastSecond(onlyProxied: boolean): Bytes {
    return (onlyProxied ? this.#proxied : this.#all).second;
  }

  total(onlyProxied: boolean): Bytes {
    this.#countAll();
    return (onlyProxied ? this.#proxied : this.#all).total;
  }

  reset(): void {
    this.#countAll();
    this.#all.total = none();
    this.#proxied.total = none();
  }

  #tick(): void {
    this.#countAll();
    for (const each of [this.#all, this.#proxied]) {
      each.second = each.now;
      each.now = none();
    }
  }

  #countAll(): void {
    for (const connection of this.#open.values()) this.#count(connection);
  }

  #count(connection: Connection): void {
    const { up, down } = sinceOpened(connection);
    const { counted, isProxied } = connection;
    for (const { total, now } of isProxied ? [this.#all, this.#proxied] : [this.#all])
      for (const sum of [total, now]) {
        sum.up += up - counted.up;
        sum.down += down - counted.down;
      }
    connection.counted = { up, down };
  }
}

function sinceOpened({ socket, before }: Connection): Bytes {
  const { up, down } = carried(socket);
  return { up: up - before.up, down: down - before.down };
}
