/** The page's side of the bridge. */
import type {
  CallResult,
  Args,
  CallName,
  EventName,
  Events,
  HostFacts,
  HttpHead,
  HttpRequest,
} from './contract.ts';
import {
  HostConnection,
  type ConnectionState,
  type HostAddress,
  type SocketClass,
} from './host-connection.ts';
import { handleInPage } from './screen-calls.ts';
import { streamCall } from './stream-call.ts';

export interface HttpResponse extends HttpHead {
  body: ReadableStream<Uint8Array<ArrayBuffer>>;
}

let current: HostConnection | null = null;

function now(): HostConnection {
  return (current ??= new HostConnection({ address: location.origin, facts: factsInPage() }, WebSocket));
}

/** The host embeds the facts in the page that it serves, which saves a request. */
function factsInPage(): HostFacts {
  return JSON.parse(document.getElementById('host-facts')?.textContent ?? '') as HostFacts;
}

/** Connects a worker or test to a host. Returns a function that closes the connection. */
export function attachHost(host: HostAddress, socketClass: SocketClass = WebSocket): () => void {
  const connection = new HostConnection(host, socketClass);
  current = connection;
  return () => connection.close();
}

/** The current host's facts and URL. */
export const host = {
  get facts(): HostFacts {
    return now().facts;
  },
  /** For `attachHost` in a worker. */
  get address(): HostAddress {
    return now().host;
  },
  /** Connects early; otherwise the first call does. */
  connect(): void {
    now().open();
  },
};

/** Returns a getter for a value that is created lazily, once per host connection. */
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
  call<C extends CallName>(name: C, ...args: Args<C>): Promise<CallResult<C>> {
    return now().call(name, args).result as Promise<CallResult<C>>;
  },

  /** Calls a method of one of the device's native channels. */
  async invoke(channel: string, method: string, argument: unknown = null): Promise<unknown> {
    const result = typeof document === 'undefined' ? null : handleInPage(channel, method, argument);
    return result ?? bridge.call('channel.invoke', channel, method, argument);
  },

  /** Sends an HTTP request from the host. The body is read from the network only as fast as it is read here. */
  async fetch(request: HttpRequest, signal?: AbortSignal): Promise<HttpResponse> {
    const { first, rest } = await streamCall(now(), 'http.fetch', [request], signal);
    return { ...(first as HttpHead), body: rest as HttpResponse['body'] };
  },

  on<E extends EventName>(event: E, listener: (data: Events[E]) => void): () => void {
    return now().on(event, listener);
  },

  /** Calls the listener with the connection state, immediately and on each change. */
  onState(listener: (state: ConnectionState) => void): () => void {
    return now().watch(listener);
  },
};
