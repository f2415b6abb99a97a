/** Every HTTP request of the app: direct or through a proxy, with limits of time, and failures that have names. */
import { bridge } from '../../../bridge/client.ts';
import {
  BridgeError,
  HttpLimits,
  HttpRequest,
  type BridgeErrorCode,
  type HttpHead,
} from '../../../bridge/contract.ts';
import { appPath } from '../app-path.ts';
import { joinBytes } from '../collections.ts';
import { FileWriter } from '../file-writer.ts';

export type HttpFailureKind = BridgeErrorCode | 'bad-status' | 'too-large';

export class HttpFailure extends Error {
  override readonly name = 'HttpFailure';
  constructor(
    readonly kind: HttpFailureKind,
    message: string,
    /** Of a bad answer. */
    readonly status: number | null = null,
  ) {
    super(message);
  }

  /** No connection was made, so sending the request again cannot do anything twice. */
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
  /** In place of a body: a file of the home folder. */
  bodyFile?: string | null;
  /** In place of those of this `Http`. */
  limits?: HttpLimits;
  signal?: AbortSignal | undefined;
}

export interface HttpOptions {
  /** Address of an HTTP proxy. 127.0.0.1 is always reached without it. */
  proxy?: string | null;
  /** Sent with each request that has none of the same name. */
  headers?: Headers;
  limits?: HttpLimits;
  /** Hears the address of each request. */
  onSend?: (url: string) => void;
}

/** A server that falls silent fails the request. Its whole time has no limit. */
const defaultLimits = HttpLimits({ connect: 60_000, send: 60_000, silence: 60_000 });

/** Limits on a body after decompression, in bytes: a small gzip response can hold gigabytes. */
const maxBytesInMemory = 64 * 1024 ** 2;
const maxBytesOnDisk = 1024 ** 3;

export class Http {
  constructor(readonly options: HttpOptions = {}) {}

  /** Answers every status, as soon as the head of the answer is there. Redirects are followed. */
  async send({
    method = 'GET',
    url,
    headers,
    body = null,
    bodyFile = null,
    limits,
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
      limits: limits ?? this.options.limits ?? defaultLimits,
    });
    this.options.onSend?.(url);
    const answer = await bridge.fetch(request, signal).catch(fail);
    return new HttpResponse(answer, answer.body);
  }

  /** The text at an address. Throws for a bad status. */
  async text(url: string, signal?: AbortSignal): Promise<string> {
    return (await this.#getOk(url, signal)).text();
  }

  /** The bytes at an address, with the headers that describe them. Throws for a bad status. */
  async file(url: string, signal?: AbortSignal): Promise<{ bytes: Uint8Array; answer: HttpResponse }> {
    const answer = await this.#getOk(url, signal);
    return { bytes: await answer.bytes(), answer };
  }

  async #getOk(url: string, signal?: AbortSignal): Promise<HttpResponse> {
    const answer = await this.send({ url, signal });
    if (answer.ok) return answer;
    await answer.cancel();
    throw new HttpFailure('bad-status', `The server answered with status ${answer.status}`, answer.status);
  }
}

interface SaveOptions {
  /** Sees each chunk before it is written, for progress or a digest. */
  onChunk?: (chunk: Uint8Array) => void;
  maxBytes?: number;
}

/** The body can be read once, in one of three ways. Each throws 'too-large' as soon as its limit is exceeded. */
export class HttpResponse {
  readonly status: number;
  /** After redirects. */
  readonly url: string;
  /** Names in lower case; a name may stand more than once. */
  readonly headers: HttpHead['headers'];
  readonly #body: ReadableStream<Uint8Array<ArrayBuffer>>;

  constructor(head: HttpHead, body: ReadableStream<Uint8Array<ArrayBuffer>>) {
    this.status = head.status;
    this.url = head.url;
    this.headers = head.headers;
    this.#body = body;
  }

  get ok(): boolean {
    return this.status >= 200 && this.status < 300;
  }

  /** The first value of a header. */
  header(name: string): string | null {
    return this.headers.find(([each]) => each === name.toLowerCase())?.[1] ?? null;
  }

  async bytes(maxBytes = maxBytesInMemory): Promise<Uint8Array<ArrayBuffer>> {
    const pieces: Uint8Array[] = [];
    for await (const piece of this.#pieces(maxBytes)) pieces.push(piece);
    return joinBytes(pieces);
  }

  /** Writes the body to the disk as it arrives. It replaces the file only when it is complete. */
  async saveTo(path: string, { onChunk, maxBytes = maxBytesOnDisk }: SaveOptions = {}): Promise<void> {
    const file = new FileWriter(appPath.temporaryFile());
    try {
      for await (const piece of this.#pieces(maxBytes)) {
        onChunk?.(piece);
        file.add(piece);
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

  /** Closes the connection of an answer that nobody wants to read. */
  async cancel(): Promise<void> {
    await this.#body.cancel();
  }

  /** The body is fetched no faster than it is read. Leaving the loop closes the connection. */
  async *#pieces(maxBytes: number): AsyncGenerator<Uint8Array> {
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

function fail(error: unknown): never {
  throw error instanceof BridgeError ? new HttpFailure(error.code, error.message) : error;
}
