/** The WebSocket to the host. The first call opens it, and a page reconnects automatically. */
import { decode, encode } from './codec.ts';
import {
  BridgeError,
  calls,
  isReadOnly,
  outdatedCode,
  replacedCode,
  type BridgeErrorCode,
  type CallName,
  type EventName,
  type HostFacts,
} from './contract.ts';

/** What the bridge needs from a WebSocket class: the browser's, or the one that Node tests pass in. */
export type SocketClass = new (
  address: string,
) => Pick<WebSocket, 'binaryType' | 'send' | 'close' | 'onopen' | 'onmessage' | 'onclose'>;

export interface HostAddress {
  /** Origin of the host, for example http://127.0.0.1:7447. */
  address: string;
  facts: HostFacts;
}

/**
 * The last two are final. 'replaced': another page has taken over. 'outdated': the host that responds has other data than
 * this page has loaded.
 */
export type ConnectionState = 'connecting' | 'connected' | 'replaced' | 'outdated';

interface Waiting {
  name: CallName;
  message: { args: unknown[] };
  /** False while there is no connection. */
  isSent: boolean;
  done(value: unknown): void;
  failed(error: Error): void;
  part?(value: unknown): void;
}

/** Only a page reconnects; workers and tests do not outlive their host. */
const isPage = typeof document !== 'undefined';

/** Only the page subscribes to events; a worker that did so would replace it. */
const wantsEvents = !('WorkerGlobalScope' in globalThis);

export class HostConnection {
  readonly #socketClass: SocketClass;
  #host: HostAddress;
  #socket: InstanceType<SocketClass> | null = null;
  #state: ConnectionState = 'connecting';
  #isSearching = false;
  /** What this page has seen of the data, in the host's words. At first only that the host has served it. */
  #seen: string;
  #lastId = 0;
  readonly #waiting = new Map<number, Waiting>();
  readonly #listeners = new Map<string, Set<(data: never) => void>>();
  readonly #watchers = new Set<(state: ConnectionState) => void>();

  constructor(host: HostAddress, socketClass: SocketClass) {
    this.#host = host;
    this.#socketClass = socketClass;
    this.#seen = host.facts.token;
  }

  get facts(): HostFacts {
    return this.#host.facts;
  }

  get host(): HostAddress {
    return this.#host;
  }

  get isConnected(): boolean {
    return this.#state === 'connected';
  }

  call(name: CallName, args: unknown[], signal?: AbortSignal, part?: (value: unknown) => void) {
    const id = ++this.#lastId;
    const result = new Promise<unknown>((resolve, reject) => {
      if (signal?.aborted) throw cancelled();
      const cancel = () => {
        this.#waiting.delete(id);
        this.#post({ id, cancel: true });
        reject(cancelled());
      };
      const settle =
        <T>(end: (value: T) => void) =>
        (value: T) => {
          signal?.removeEventListener('abort', cancel);
          end(value);
        };
      const kinds = calls[name].args;
      const message = {
        id,
        call: name,
        args: args.map((value, i) => (value === null ? null : kinds[i]!.write(value as never))),
      };
      const isSent = this.isConnected;
      const ends = { done: settle(resolve), failed: settle(reject), ...(part && { part }) };
      this.#waiting.set(id, { name, message, isSent, ...ends });
      signal?.addEventListener('abort', cancel);
      this.#post(message);
      this.open();
    });
    return { id, result };
  }

  /** Acknowledges one part of a streamed response, so that the host may send another. */
  more(id: number): void {
    this.#post({ id, more: 1 });
  }

  on(event: string, listener: (data: never) => void): () => void {
    const all = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, all.add(listener));
    this.open();
    return () => void all.delete(listener);
  }

  watch(listener: (state: ConnectionState) => void): () => void {
    this.#watchers.add(listener);
    listener(this.#state);
    return () => void this.#watchers.delete(listener);
  }

  open(): void {
    if (this.#state === 'connecting' && !this.#socket && !this.#isSearching) this.#connect(this.#host);
  }

  #connect(host: HostAddress): void {
    const { address, facts } = host;
    const url = `${address.replace('http', 'ws')}/bridge?token=${facts.token}`;
    const socket = new this.#socketClass(wantsEvents ? `${url}&seen=${this.#seen}` : url);
    this.#socket = socket;
    socket.binaryType = 'arraybuffer';
    const begin = () => {
      // Workers get the host from here, so it must have accepted this page.
      this.#host = host;
      this.#setState('connected');
      for (const call of this.#waiting.values()) {
        if (!call.isSent) this.#post(call.message);
        call.isSent = true;
      }
    };
    if (!wantsEvents) socket.onopen = begin;
    socket.onmessage = ({ data }: { data: string | ArrayBuffer }) => {
      const message = decode(typeof data === 'string' ? data : new Uint8Array(data)) as Incoming | Seen;
      if (!('seen' in message)) return this.#receive(message);
      this.#seen = message.seen;
      if (!this.isConnected) begin();
    };
    socket.onclose = ({ code }) => {
      this.#socket = null;
      for (const [id, call] of this.#waiting) {
        if (!call.isSent) continue;
        call.isSent = !(isPage && isReadOnly(call.name, call.message.args));
        if (!call.isSent) continue;
        this.#waiting.delete(id);
        call.failed(new BridgeError('lost', 'The connection to the host was lost'));
      }
      if (this.#state !== 'replaced') this.#setState(finalStates[code] ?? 'connecting');
      if (this.#state === 'connecting' && isPage) void this.#findHost();
    };
  }

  /** Closes permanently. Calls in flight never settle, as if the page had been closed. */
  close(): void {
    this.#state = 'replaced';
    this.#waiting.clear();
    this.#socket?.close();
  }

  /** Polls until the host is back, and fetches its facts, since a restarted host has a new token. */
  async #findHost(): Promise<void> {
    this.#isSearching = true;
    while (this.#state === 'connecting') {
      try {
        // The timeout keeps a hanging request from stalling the loop.
        const host = await findHost(this.#host.address, AbortSignal.timeout(10_000));
        this.#isSearching = false;
        return this.#connect(host);
      } catch {
        await new Promise((resolve) => setTimeout(resolve, 500));
      }
    }
  }

  #post(message: object): void {
    if (this.#state === 'connected') this.#socket?.send(encode(message));
  }

  #receive(message: Incoming): void {
    if ('event' in message) {
      for (const listener of this.#listeners.get(message.event) ?? []) listener(message.data as never);
      return;
    }
    const call = this.#waiting.get(message.id);
    if (!call) return;
    if ('part' in message) {
      call.part?.(message.part);
      return;
    }
    this.#waiting.delete(message.id);
    if ('error' in message) call.failed(new BridgeError(message.error.code, message.error.message));
    else call.done(message.ok);
  }

  #setState(state: ConnectionState): void {
    if (state === this.#state) return;
    this.#state = state;
    for (const listener of this.#watchers) listener(state);
  }
}

const finalStates: Readonly<Record<number, ConnectionState>> = {
  [replacedCode]: 'replaced',
  [outdatedCode]: 'outdated',
};

/** Sent to pages only: first in each connection, and after each change of the data. */
interface Seen {
  seen: string;
}

type Incoming =
  | { event: EventName; data: unknown }
  | { id: number; part: unknown }
  | { id: number; ok: unknown }
  | { id: number; error: { code: BridgeErrorCode; message: string } };

const cancelled = () => new BridgeError('cancelled', 'Cancelled');

/** Fetches a host's facts. The same-origin policy lets only its own page read the response. */
export async function findHost(address: string, signal: AbortSignal | null = null): Promise<HostAddress> {
  const response = await fetch(`${address}/facts.json`, { cache: 'no-store', signal });
  return { address, facts: (await response.json()) as HostFacts };
}
