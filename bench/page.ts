/** The app as it is opened: how much it loads, and how long it takes until it can be used. */
import { resolve } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { BrowserContext } from 'playwright-core';
import { build } from 'vite';
import { closeBrowser, newContext } from '../testing/open-page.ts';
import { median, type Figure } from './figure.ts';
import { startPreparedPhone } from './prepared-phone.ts';

export async function pageFigures(): Promise<Figure[]> {
  await buildEmptyPage();
  const phone = await startPreparedPhone('rules: ["MATCH,DIRECT"]');
  try {
    const kilobytes = (await loadedScripts(phone.address)) / 1000;
    const context = await newContext();
    const times = { app: [] as number[], empty: [] as number[] };
    // The first of each loads what the browser keeps.
    for (let run = 0; run <= 15; run++) {
      const empty = await open(context, `${phone.address}/bench/empty-page/index.html`);
      const app = await open(context, phone.address);
      if (run === 0) continue;
      times.empty.push(empty);
      times.app.push(app);
    }
    return [
      { name: 'JavaScript that the home screen loads, gzipped: KB', value: kilobytes, bound: 200 },
      {
        name: 'the app opened until it can be used, against an empty React page',
        value: median(times.app) / median(times.empty),
        bound: 2.5,
      },
    ];
  } finally {
    await closeBrowser();
    await phone.stop();
  }
}

/** Beside the app's page, in the folder of this run only. */
async function buildEmptyPage(): Promise<void> {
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
}

/** What the document loads until nothing more comes. Workers run beside it. */
async function loadedScripts(address: string): Promise<number> {
  const page = await (await newContext()).newPage();
  await page.goto(address, { waitUntil: 'networkidle' });
  await page.getByLabel('Start', { exact: true }).waitFor();
  const scripts = await page.evaluate(() =>
    performance
      .getEntriesByType('resource')
      .map(({ name }) => name)
      .filter((name) => /\/(?!worker)[^/]*\.js$/.test(name)),
  );
  await page.close();
  const sizes = await Promise.all(
    [...new Set(scripts)].map(async (url) => gzipSync(await (await fetch(url)).text()).length),
  );
  return sizes.reduce((sum, size) => sum + size, 0);
}

/** Answers the milliseconds from the start of loading until a tap on the start button is answered. */
async function open(context: BrowserContext, address: string): Promise<number> {
  const page = await context.newPage();
  await page.addInitScript(tapStart);
  await page.goto(address);
  const time = await page.waitForFunction(() => (globalThis as { usableAfter?: number }).usableAfter);
  const milliseconds = (await time.jsonValue())!;
  await page.close();
  return milliseconds;
}

/** Runs in the page before its own scripts: taps the start button as soon as it is there. */
function tapStart(): void {
  const tap = (name: string) =>
    document.querySelector(`[aria-label=${name}]`)?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  const observer = new MutationObserver(() => {
    // A second tap takes the first one back, so that the proxy stays off.
    if (!tap('Stop')) return void tap('Start');
    observer.disconnect();
    const isShown = () => Object.assign(globalThis, { usableAfter: performance.now() });
    requestAnimationFrame(() => setTimeout(isShown));
  });
  observer.observe(document, { subtree: true, childList: true, attributeFilter: ['aria-label'] });
}
