/** How long a failure is remembered, in milliseconds. */
const memory = 60_000;

/** The servers that responded directly after the proxy had failed. Requests to them need not wait for the proxy again. */
export class ProxyFailures {
  /** When to try the proxy again, by origin. */
  readonly #retryTimes = new Map<string, number>();

  has(url: string): boolean {
    return (this.#retryTimes.get(originOf(url)) ?? 0) > Date.now();
  }

  /** Call it for each server that was reached. If the proxy has reached any, it works again. */
  learn(url: string, isByProxy: boolean): void {
    if (isByProxy) this.#retryTimes.clear();
    else if (!this.has(url)) this.#retryTimes.set(originOf(url), Date.now() + memory);
  }

  /** Call it for each server that did not respond directly. The proxy may work again, and is tried first. */
  forget(url: string): void {
    this.#retryTimes.delete(originOf(url));
  }
}

const originOf = (url: string) => (URL.canParse(url) ? new URL(url).origin : '');
