/** Replaces a proxy that has died between two regular tests of its automatic group. */
import type { GroupEntry, ProxyEntry } from './config.ts';
import type { Proxies, Way } from './proxies.ts';
import { tenAtATime, type Delay, type Tester } from './tester.ts';

interface Surroundings {
  /** Null while the core is stopped. */
  proxies: () => Proxies | null;
  tester: Pick<Tester, 'measure'>;
  report: (delay: Delay) => void;
}

/** Between two searches for the same proxy, in milliseconds. While nothing works, they become as rare as the regular tests. */
const firstPause = 10_000;
const longestPause = 300_000;

export class Failover {
  readonly #around: Surroundings;
  /** By proxy, when the next search may begin. */
  readonly #searches = new Map<string, { next: number; pause: number }>();

  constructor(around: Surroundings) {
    this.#around = around;
  }

  /** Call it when a connection fails or takes long. */
  async suspect({ chain, proxy }: Way): Promise<void> {
    const proxies = this.#around.proxies();
    const { next, pause } = this.#searches.get(proxy.name) ?? { next: 0, pause: firstPause };
    if (!proxies || performance.now() < next) return;
    const groups = chain
      .flatMap((name) => proxies.groups.get(name) ?? [])
      .filter((group) => proxies.sparesFor(proxy, group).length > 0);
    if (groups.length === 0) return;
    this.#searches.set(proxy.name, { next: Infinity, pause });
    const isSolved = await this.#replace(proxies, proxy, groups.toReversed());
    this.#searches.set(proxy.name, {
      next: performance.now() + pause,
      pause: isSolved ? firstPause : Math.min(2 * pause, longestPause),
    });
  }

  /** Starts with the innermost group. Returns false if no proxy works, since then the network may be lost. */
  async #replace(proxies: Proxies, proxy: ProxyEntry, groups: readonly GroupEntry[]): Promise<boolean> {
    const { report, tester } = this.#around;
    for (const group of groups) {
      const url = proxies.testUrlOf(group);
      // The site may be at fault.
      if ((await tester.measure(proxy, url)) > 0) return true;
      let found = Infinity;
      let isBack: Promise<boolean> | undefined;
      await tenAtATime(proxies.sparesFor(proxy, group).entries(), async ([place, name]) => {
        if (isBack) return;
        const start = performance.now();
        const value = await tester.measure(proxies.follow(name).proxy, url);
        if (value < 0) return;
        // If only the network was lost or overloaded, the proxy works as well, and may need longer than this one.
        const timeout = 1000 + 2 * (performance.now() - start);
        isBack ??= tester.measure(proxy, url, timeout).then((delay) => delay > 0);
        if ((await isBack) || found < place || proxies !== this.#around.proxies()) return;
        found = place;
        proxies.replace(proxy, group, name);
        proxies.setDelay(url, name, value);
        report({ name: proxy.name, url, value: -1 });
        report({ name, url, value });
      });
      if (isBack) return true;
    }
    return false;
  }
}
