/** The page's end of the bridge: one WebSocket to the host, opened by the first call, and again when the host is back. */
import { decode, encode } from './codec.ts';
import {
  BridgeError,
  calls,
  onlyAsks,
  type Answer,
  type Args,
  type BridgeErrorCode,
  type CallName,
  type EventName,
  type Events,
  type HostFacts,
  type HttpHead,
  type HttpRequest,
  type Part,
  type StreamName,
} from './contract.ts';
import { answerOnScreen } from './screen-calls.ts';

/** What the bridge needs of a WebSocket class: the browser's own, or the one that tests in Node hand over. */
type SocketClass = new (
  address: string,
) => Pick<WebSocket, 'binaryType' | 'send' | 'close' | 'onopen' | 'onmessage' | 'onclose'>;
export interface HostAddress {
  /** Origin of the host, for example http://127.0.0.1:7447. */
  address: string;
  facts: HostFacts;
}
export interface HttpAnswer extends HttpHead {
  body: ReadableStream<Uint8Array<ArrayBuffer>>;
}
/** Replaced: another page has taken over, and this one no longer connects by itself. */
export type ConnectionState = 'connecting' | 'connected' | 'replaced';

/** Close code by which the host says that another page has taken over. */
export const replacedCode = 4001;

interface Waiting {
  name: CallName;
  message: { args: unknown[] };
  /** False while there is no connection. */
  isSent: boolean;
  done(value: unknown): void;
  failed(error: Error): void;
  part?(value: unknown): void;
}

/** A page connects again when the host is back; workers and tests end with theirs. */
const isPage = typeof document !== 'undefined';

class HostConnection {
  readonly #socketClass: SocketClass;
  #host: HostAddress;
  #socket: InstanceType<SocketClass> | null = null;
  #state: ConnectionState = 'connecting';
  #lastId = 0;
  readonly #waiting = new Map<number, Waiting>();
  readonly #listeners = new Map<string, Set<(data: never) => void>>();
  readonly #watchers = new Set<(state: ConnectionState) => void>();

  constructor(host: HostAddress, socketClass: SocketClass) {
    this.#host = host;
    this.#socketClass = socketClass;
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
    const answer = new Promise<unknown>((resolve, reject) => {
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
    return { id, answer };
  }

  /** Tells the host that a part of a streamed answer has been read. */
  more(id: number): void {
    this.#post({ id, more: 1 });
  }

  on(event: string, heard: (data: never) => void): () => void {
    const all = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, all.add(heard));
    this.open();
    return () => void all.delete(heard);
  }

  watch(heard: (state: ConnectionState) => void): () => void {
    this.#watchers.add(heard);
    heard(this.#state);
    return () => void this.#watchers.delete(heard);
  }

  open(): void {
    if (this.#socket || this.#state === 'replaced') return;
    const { address, facts } = this.#host;
    // Only a page hears events; the workers' connections are opened beside it.
    const wantsEvents = !('WorkerGlobalScope' in globalThis);
    const url = `${address.replace('http', 'ws')}/bridge?token=${facts.token}${wantsEvents ? '&events' : ''}`;
    const socket = new this.#socketClass(url);
    this.#socket = socket;
    socket.binaryType = 'arraybuffer';
    socket.onopen = () => {
      this.#setState('connected');
      for (const call of this.#waiting.values()) {
        if (!call.isSent) this.#post(call.message);
        call.isSent = true;
      }
    };
    socket.onmessage = ({ data }: { data: string | ArrayBuffer }) =>
      this.#receive(decode(typeof data === 'string' ? data : new Uint8Array(data)) as Incoming);
    socket.onclose = ({ code }) => {
      this.#socket = null;
      for (const [id, call] of this.#waiting) {
        if (!call.isSent) continue;
        call.isSent = !(isPage && onlyAsks(call.name, call.message.args));
        if (!call.isSent) continue;
        this.#waiting.delete(id);
        call.failed(new BridgeError('lost', 'The connection to the phone was lost'));
      }
      if (this.#state !== 'replaced') this.#setState(code === replacedCode ? 'replaced' : 'connecting');
      if (this.#state === 'connecting' && isPage) void this.#findHost();
    };
  }

  /** For good: calls under way are never answered, as after the page itself is closed. */
  close(): void {
    this.#state = 'replaced';
    this.#waiting.clear();
    this.#socket?.close();
  }

  /** A host that was started again has a new secret. */
  async #findHost(): Promise<void> {
    for (;;) {
      try {
        this.#host = await findHost(this.#host.address);
        this.open();
        return;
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
      for (const heard of this.#listeners.get(message.event) ?? []) heard(message.data as never);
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
    for (const heard of this.#watchers) heard(state);
  }
}

type Incoming =
  | { event: EventName; data: unknown }
  | { id: number; part: unknown }
  | { id: number; ok: unknown }
  | { id: number; error: { code: BridgeErrorCode; message: string } };

const cancelled = () => new BridgeError('cancelled', 'Cancelled');

/** Asks a host what it is. Browsers let only its own page read the answer. */
export async function findHost(address: string): Promise<HostAddress> {
  const answer = await fetch(`${address}/facts.json`, { cache: 'no-store' });
  return { address, facts: (await answer.json()) as HostFacts };
}

let current: HostConnection | null = null;

function now(): HostConnection {
  return (current ??= new HostConnection({ address: location.origin, facts: factsInPage() }, WebSocket));
}

/** The host writes them into the page as it serves it, which saves a request. */
function factsInPage(): HostFacts {
  return JSON.parse(document.getElementById('host-facts')?.textContent ?? '') as HostFacts;
}

/** Workers and tests begin with it. Answers the function that ends the connection. */
export function useHost(host: HostAddress, socketClass: SocketClass = WebSocket): () => void {
  const connection = new HostConnection(host, socketClass);
  current = connection;
  return () => connection.close();
}

/** What the host told of itself, and where it is. */
export const host = {
  get facts(): HostFacts {
    return now().facts;
  },
  /** For `useHost` in a worker. */
  get address(): HostAddress {
    return now().host;
  },
};

/** Made once for each host and kept as long as that host is in use. */
export function perHost<T>(make: () => T): () => T {
  const made = new WeakMap<HostConnection, { value: T }>();
  return () => {
    const connection = now();
    let entry = made.get(connection);
    if (!entry) made.set(connection, (entry = { value: make() }));
    return entry.value;
  };
}

export const bridge = {
  call<C extends CallName>(name: C, ...args: Args<C>): Promise<Answer<C>> {
    return now().call(name, args).answer as Promise<Answer<C>>;
  },

  /** Calls a method of one of the phone's native channels. */
  async invoke(channel: string, method: string, argument: unknown = null): Promise<unknown> {
    const answer = typeof document === 'undefined' ? null : answerOnScreen(channel, method, argument);
    return answer ?? bridge.call('channel.invoke', channel, method, argument);
  },

  /** Sends an HTTP request from the host. The body is read from the network only as fast as it is read here. */
  async fetch(request: HttpRequest, signal?: AbortSignal): Promise<HttpAnswer> {
    const { first, rest } = await stream('http.fetch', [request], signal);
    return { ...(first as HttpHead), body: rest as HttpAnswer['body'] };
  },

  on<E extends EventName>(event: E, heard: (data: Events[E]) => void): () => void {
    return now().on(event, heard);
  },

  /** Tells the state of the connection, now and after each change. */
  onState(heard: (state: ConnectionState) => void): () => void {
    return now().watch(heard);
  },
};

/** Makes a call that answers in parts: resolves with the first one, the others follow when they are read. */
async function stream<C extends StreamName>(name: C, args: unknown[], signal?: AbortSignal) {
  const connection = now();
  const stop = new AbortController();
  const ended = signal ? AbortSignal.any([signal, stop.signal]) : stop.signal;
  const parts: Part<C>[] = [];
  let wake = () => {};
  let outcome: { error?: unknown } | null = null;
  const settle = (result: { error?: unknown }) => {
    outcome = result;
    wake();
  };
  const { id, answer } = connection.call(name, args, ended, (part) => {
    parts.push(part as Part<C>);
    wake();
  });
  answer.then(
    () => settle({}),
    (error: unknown) => settle({ error }),
  );
  const next = async (): Promise<Part<C> | undefined> => {
    while (parts.length === 0 && !outcome) await new Promise<void>((resolve) => (wake = resolve));
    if (parts.length > 0) {
      if (!outcome) connection.more(id);
      return parts.shift();
    }
    const { error } = outcome as unknown as { error?: unknown };
    if (error) throw error;
    return undefined;
  };
  const first = await next();
  const rest = new ReadableStream<Part<C>>(
    {
      async pull(controller) {
        const part = await next();
        if (part === undefined) controller.close();
        else controller.enqueue(part);
      },
      cancel: () => stop.abort(),
    },
    { highWaterMark: 0 },
  );
  return { first, rest };
}
