/** Measures how a page opens: how much it loads, and how long it takes until it responds. */
import { resolve } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { BrowserContext, ConsoleMessage, Page } from 'playwright-core';
import { build } from 'vite';
import { newContext } from '../testing/open-page.ts';
import { median } from './figure.ts';

export interface Opening {
  url: string;
  /** XPath expressions of the elements to tap, each as soon as it appears. Timing ends after the last. */
  taps: readonly string[];
  /** Runs before the page is opened, outside the measured time. */
  prepare?: () => void;
}

/** The second tap undoes the first, so that the proxy stays off. */
export const startAndStop = ['//*[@aria-label="Start"]', '//*[@aria-label="Stop"]'];

/** Builds the empty React page next to the app's page, in this run's build folder. */
export async function emptyPage(address: string): Promise<Opening> {
  await build({
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    build: {
      outDir: resolve(process.env.LUMVANE_DIST ?? 'dist', 'page'),
      emptyOutDir: false,
      target: 'es2023',
      rollupOptions: { input: 'bench/empty-page/index.html' },
    },
  });
  return { url: `${address}/bench/empty-page/index.html`, taps: startAndStop };
}

/** Gzipped kilobytes of JavaScript loaded until the page is ready and idle. Excludes workers. */
export async function loadedScripts(url: string, ready: (page: Page) => Promise<void>): Promise<number> {
  const page = await (await newContext()).newPage();
  const scripts = new Set<string>();
  await page.addInitScript(() => performance.setResourceTimingBufferSize(10_000));
  await page.goto(url, { waitUntil: 'networkidle' });
  await ready(page);
  for (const name of await page.evaluate(() => performance.getEntriesByType('resource').map((it) => it.name)))
    if (/\/(?!worker)[^/]*\.js$/.test(name)) scripts.add(name);
  await page.close();
  const sizes = await Promise.all(
    [...scripts].map(async (script) => gzipSync(await (await fetch(script)).text()).length),
  );
  return sizes.reduce((sum, size) => sum + size, 0) / 1000;
}

/** Returns each median in milliseconds. Runs are interleaved, so load affects all alike. */
export async function openingTimes<N extends string>(
  openings: Record<N, Opening>,
): Promise<Record<N, number>> {
  const context = await newContext();
  const runs = Object.entries<Opening>(openings).map(([name, opening]) => ({ name, opening, times: [] as number[] })); // prettier-ignore
  for (let run = 0; run <= 15; run++)
    for (const { opening, times } of runs) times.push(await open(context, opening));
  // The first run fills the browser's cache.
  return Object.fromEntries(runs.map(({ name, times }) => [name, median(times.slice(1))])) as Record<
    N,
    number
  >;
}

const report = 'Usable after ';

async function open(context: BrowserContext, { url, taps, prepare }: Opening): Promise<number> {
  prepare?.();
  const page = await context.newPage();
  await page.addInitScript(tapInOrder, { taps: [...taps], report });
  // Not by evaluating anything in the page: Playwright would first load its own scripts there, in the measured time.
  const isReport = (message: ConsoleMessage) => message.text().startsWith(report);
  const reported = page.waitForEvent('console', isReport);
  await page.goto(url);
  const milliseconds = Number((await reported).text().slice(report.length));
  await page.close();
  return milliseconds;
}

/** Runs in the page before its own scripts. */
function tapInOrder({ taps, report }: { taps: string[]; report: string }): void {
  const observer = new MutationObserver(() => {
    const element = document.evaluate(taps[0]!, document).iterateNext();
    if (!element) return;
    element.dispatchEvent(new MouseEvent('click', { bubbles: true }));
    taps.shift();
    if (taps.length > 0) return;
    observer.disconnect();
    requestAnimationFrame(() => setTimeout(() => console.log(report + performance.now())));
  });
  observer.observe(document, { subtree: true, childList: true, attributes: true });
}
