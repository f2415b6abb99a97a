/** The app's HTTP client: direct or through a proxy, with timeouts and typed failures. */
import { bridge } from '../../../bridge/client.ts';
import {
  BridgeError,
  HttpTimeouts,
  HttpRequest,
  type BridgeErrorCode,
  type HttpHead,
} from '../../../bridge/contract.ts';
import { appPath } from '../app-path.ts';
import { joinBytes } from '../collections.ts';
import { FileWriter } from '../file-writer.ts';
import type { ProxyFailures } from './proxy-failures.ts';

export type HttpFailureKind = BridgeErrorCode | 'bad-status' | 'too-large';

export class HttpFailure extends Error {
  override readonly name = 'HttpFailure';
  constructor(
    readonly kind: HttpFailureKind,
    message: string,
    /** The HTTP status, for 'bad-status' failures. */
    readonly status: number | null = null,
  ) {
    super(message);
  }

  /** No connection was made, so the request is safe to retry. */
  get neverSent(): boolean {
    return this.kind === 'unreachable' || this.kind === 'connect-timeout';
  }
}

type Headers = Iterable<readonly [name: string, value: string]>;

export interface HttpSending {
  method?: string;
  url: string;
  headers?: Headers;
  body?: string | Uint8Array | null;
  /** Path of a file in the home folder to send instead of `body`. */
  bodyFile?: string | null;
  /** Overrides the client's timeouts. */
  timeouts?: HttpTimeouts;
  /** For a request that must not be repeated: the server may be closing the connections of the client's pool just now. */
  hasOwnConnection?: boolean;
  signal?: AbortSignal | undefined;
}

export interface HttpOptions {
  /** URL of an HTTP proxy. Requests to 127.0.0.1 always bypass it. */
  proxy?: string | null;
  /** Lets requests with the same value use each other's connections. */
  pool?: string;
  /** Sends a request without the proxy if the proxy cannot forward it. */
  isDirectFallback?: boolean;
  /** What the clients of one proxy know about it. */
  proxyFailures?: ProxyFailures;
  /** Default headers. A request's own header of the same name overrides them. */
  headers?: Headers;
  timeouts?: HttpTimeouts;
  /** Called for each request, and again if it takes the other way. */
  onSend?: (url: string, isProxied: boolean) => void;
}

/** A stalled server fails the request. There is no overall timeout. */
const defaultTimeouts = HttpTimeouts({ connect: 60_000, send: 60_000, idle: 60_000 });

/** Limits on a body after decompression, in bytes: a small gzip response can hold gigabytes. */
const maxBytesInMemory = 64 * 1024 ** 2;
const maxBytesOnDisk = 1024 ** 3;

export class Http {
  constructor(readonly options: HttpOptions = {}) {}

  /** Resolves as soon as the response headers arrive, whatever the status. Follows redirects. */
  async send({
    method = 'GET',
    url,
    headers,
    body = null,
    bodyFile = null,
    timeouts,
    hasOwnConnection = false,
    signal,
  }: HttpSending): Promise<HttpResponse> {
    const own = [...(headers ?? [])];
    const names = new Set(own.map(([name]) => name.toLowerCase()));
    const general = [...(this.options.headers ?? [])].filter(([name]) => !names.has(name.toLowerCase()));
    const request = HttpRequest({
      method,
      url,
      headers: [...general, ...own],
      body,
      bodyFile,
      proxy: this.options.proxy ?? null,
      pool: hasOwnConnection ? '' : (this.options.pool ?? ''),
      timeouts: timeouts ?? this.options.timeouts ?? defaultTimeouts,
    });
    return this.#fetch(request, signal);
  }

  /** The second way is tried only if the first one led to no server, so none gets a request twice. */
  async #fetch(request: HttpRequest, signal: AbortSignal | undefined): Promise<HttpResponse> {
    const { isDirectFallback, onSend } = this.options;
    const { url, proxy } = request;
    const ways = isDirectFallback && proxy !== null ? [proxy, null] : [proxy];
    const proxyFailures = proxy === null ? undefined : this.options.proxyFailures;
    if (proxyFailures?.has(url)) ways.reverse();
    const start = performance.now();
    for (;;) {
      const way = ways.shift() ?? null;
      onSend?.(url, way !== null);
      const outcome = await bridge.fetch({ ...request, proxy: way }, signal).catch(failureOf);
      const isReached = !(outcome instanceof HttpFailure && outcome.neverSent);
      if (way !== null && isReached && !signal?.aborted) proxyFailures?.clear();
      if (way === null && outcome instanceof HttpFailure && !signal?.aborted) proxyFailures?.forget(url);
      if (!isReached && ways.length > 0) continue;
      if (outcome instanceof HttpFailure) throw outcome;
      const delay = performance.now() - start;
      const learn = (body: Uint8Array) => proxyFailures?.learn(url, { status: outcome.status, body, delay });
      return new HttpResponse(outcome, outcome.body, way === null ? learn : undefined);
    }
  }

  /** GETs a URL as a string. Throws on a non-2xx status. */
  async text(url: string, signal?: AbortSignal): Promise<string> {
    return (await this.#getOk(url, signal)).text();
  }

  /** GETs a URL as bytes, along with the response for its headers. Throws on a non-2xx status. */
  async file(url: string, signal?: AbortSignal): Promise<{ bytes: Uint8Array; response: HttpResponse }> {
    const response = await this.#getOk(url, signal);
    return { bytes: await response.bytes(), response };
  }

  async #getOk(url: string, signal?: AbortSignal): Promise<HttpResponse> {
    const response = await this.send({ url, signal });
    if (response.ok) return response;
    await response.cancel();
    throw new HttpFailure(
      'bad-status',
      `The server responded with status ${response.status}`,
      response.status,
    );
  }
}

interface SaveOptions {
  /** Called with each chunk before it is written, for progress or a digest. */
  onChunk?: (chunk: Uint8Array) => void;
  maxBytes?: number;
}

/** The body can be read once, in one of three ways. Each throws 'too-large' as soon as its limit is exceeded. */
export class HttpResponse {
  readonly status: number;
  /** The final URL, after redirects. */
  readonly url: string;
  /** Names are lower case and may repeat. */
  readonly headers: HttpHead['headers'];
  readonly #body: ReadableStream<Uint8Array<ArrayBuffer>>;
  readonly #onRead: ((body: Uint8Array) => void) | undefined;

  constructor(
    head: HttpHead,
    body: ReadableStream<Uint8Array<ArrayBuffer>>,
    onRead?: (body: Uint8Array) => void,
  ) {
    this.status = head.status;
    this.url = head.url;
    this.headers = head.headers;
    this.#body = body;
    this.#onRead = onRead;
  }

  get ok(): boolean {
    return this.status >= 200 && this.status < 300;
  }

  /** The first value of a header. */
  header(name: string): string | null {
    return this.headers.find(([each]) => each === name.toLowerCase())?.[1] ?? null;
  }

  async bytes(maxBytes = maxBytesInMemory): Promise<Uint8Array<ArrayBuffer>> {
    const chunks: Uint8Array[] = [];
    for await (const chunk of this.#chunks(maxBytes)) chunks.push(chunk);
    const body = joinBytes(chunks);
    this.#onRead?.(body);
    return body;
  }

  /** Streams the body to disk. The file is replaced only once the body is complete. */
  async saveTo(path: string, { onChunk, maxBytes = maxBytesOnDisk }: SaveOptions = {}): Promise<void> {
    const file = new FileWriter(appPath.temporaryFile());
    try {
      for await (const chunk of this.#chunks(maxBytes)) {
        onChunk?.(chunk);
        file.add(chunk);
        await file.writeWhenFull();
      }
      await file.end();
      await bridge.call('file.move', file.path, path);
    } finally {
      await bridge.call('file.delete', file.path);
    }
  }

  async text(): Promise<string> {
    return new TextDecoder().decode(await this.bytes());
  }

  /** Discards the body and closes the connection. */
  async cancel(): Promise<void> {
    await this.#body.cancel();
  }

  /** The body is fetched no faster than it is read. Leaving the loop closes the connection. */
  async *#chunks(maxBytes: number): AsyncGenerator<Uint8Array> {
    const reader = this.#body.getReader();
    let length = 0;
    try {
      for (;;) {
        const { done, value } = await reader.read().catch(fail);
        if (done) return;
        length += value.length;
        if (length > maxBytes) throw new HttpFailure('too-large', 'The response is too large');
        yield value;
      }
    } finally {
      await reader.cancel().catch(() => {});
    }
  }
}

function failureOf(error: unknown): HttpFailure {
  if (error instanceof BridgeError) return new HttpFailure(error.code, error.message);
  throw error;
}

function fail(error: unknown): never {
  throw failureOf(error);
}
