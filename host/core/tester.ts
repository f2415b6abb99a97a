/** Delay tests: those that the app requests, and the periodic ones of automatic groups. */
import type { Socket } from 'node:net';
import type { GroupEntry, ProxyEntry } from './config.ts';
import { measureDelay } from './delay-test.ts';
import { isAutomatic, type Delays, type Proxies } from './proxies.ts';
import type { Endpoint } from './connections/request.ts';

export interface Delay {
  name: string;
  url: string;
  value: number;
}

interface Surroundings {
  delays: Delays;
  connect: (proxy: ProxyEntry, target: Endpoint) => Promise<Socket>;
  isUnified: () => boolean;
  report: (delay: Delay) => void;
}

const ownTimeout = 5000;
/** In milliseconds. Node runs a timer with a longer interval every millisecond. */
const minInterval = 30_000;
const maxInterval = 2 ** 31 - 1;

export class Tester {
  readonly #around: Surroundings;
  #running = new AbortController();
  readonly #timers: NodeJS.Timeout[] = [];
  #tested: Proxies | null = null;

  constructor(around: Surroundings) {
    this.#around = around;
  }

  async test(proxies: Proxies, name: string, url: string, timeout: number): Promise<Delay> {
    const { delays, report } = this.#around;
    // The host matters: it decides which member of a load-balance group is used.
    const { proxy } = proxies.follow(name, URL.canParse(url) ? new URL(url).hostname : '');
    delays.running++;
    const value = await this.measure(proxy, url, timeout);
    delays.running--;
    proxies.setDelay(url, proxy.name, value);
    const delay = { name, url, value };
    report(delay);
    return delay;
  }

  /** Returns the delay in milliseconds, or -1, and does not store it. */
  measure(proxy: ProxyEntry, url: string, timeout = ownTimeout): Promise<number> {
    const { connect, isUnified } = this.#around;
    return measureDelay(url, (target) => connect(proxy, target), { timeout, isUnified: isUnified() });
  }

  /** Tests the members of url-test and fallback groups, immediately and then periodically. */
  start(proxies: Proxies): void {
    if (proxies === this.#tested) return;
    this.stop();
    this.#tested = proxies;
    const { signal } = (this.#running = new AbortController());
    for (const group of proxies.groups.values()) {
      if (!isAutomatic(group)) continue;
      let round: Promise<void> | null = null;
      // With many dead members, a round may outlast the interval.
      const test = () => void (round ??= this.#testAll(proxies, group, signal).finally(() => (round = null)));
      const interval = Math.min(Math.max(minInterval, group.interval * 1000), maxInterval);
      this.#timers.push(setInterval(test, interval));
      test();
    }
  }

  /** Restarts the tests after a provider has loaded, so that new members need not wait for the next round. */
  testAgain(proxies: Proxies): void {
    if (proxies !== this.#tested) return;
    this.stop();
    this.start(proxies);
  }

  stop(): void {
    this.#running.abort();
    for (const timer of this.#timers.splice(0)) clearInterval(timer);
    this.#tested = null;
  }

  async #testAll(proxies: Proxies, group: GroupEntry, signal: AbortSignal): Promise<void> {
    const { delays } = this.#around;
    delays.running++;
    await tenAtATime(proxies.endsOf(group).values(), async (name) => {
      if (!signal.aborted) await this.test(proxies, name, proxies.testUrlOf(group), ownTimeout);
    });
    delays.running--;
  }
}

/** `items` is an iterator, from which ten workers take. */
export async function tenAtATime<T>(
  items: IterableIterator<T>,
  work: (item: T) => Promise<void>,
): Promise<void> {
  const worker = async () => {
    for (const item of items) await work(item);
  };
  await Promise.all(Array.from({ length: 10 }, worker));
}
