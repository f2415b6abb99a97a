/** How long a failure is remembered, in milliseconds. */
const memory = 60_000;
/** A proxy that fails sooner costs little to try again, and may work the next time. In milliseconds. */
const shortDelay = 1000;

interface DirectResponse {
  status: number;
  body: Uint8Array;
  /** Since the request was first sent by any way, in milliseconds. */
  delay: number;
}

/** The servers that responded directly after the proxy had failed. Requests to them need not wait for the proxy again. */
export class ProxyFailures {
  /** When to try the proxy again, by origin. As `performance.now()`, because the clock may be set back. */
  readonly #retryTimes = new Map<string, number>();

  has(url: string): boolean {
    return (this.#retryTimes.get(originOf(url)) ?? 0) > performance.now();
  }

  /** Call it for each server that responded directly. */
  learn(url: string, { status, body, delay }: DirectResponse): void {
    const [start = ''] = new TextDecoder().decode(body.subarray(0, 100)).trimStart();
    // Where a server is blocked, a web page or an error comes in its place. A missing page may be the server's own.
    const isFromServer = /[{[]/.test(start) || (status < 300 && start !== '<');
    if (!isFromServer && status !== 404) this.forget(url);
    else if (isFromServer && delay > shortDelay && !this.has(url))
      this.#retryTimes.set(originOf(url), performance.now() + memory);
  }

  /** Call it for each server that did not respond directly. The proxy may work again, and is tried first. */
  forget(url: string): void {
    this.#retryTimes.delete(originOf(url));
  }

  /** Call it when the proxy has reached any server, and so works again. */
  clear(): void {
    this.#retryTimes.clear();
  }
}

const originOf = (url: string) => (URL.canParse(url) ? new URL(url).origin : '');
