/** The app as it is opened: how much it loads, and how long it takes until it can be used. */
import { resolve } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { BrowserContext, Page } from 'playwright-core';
import { build } from 'vite';
import { closeBrowser, newContext } from '../e2e/open-page.ts';
import { median, type Figure } from './figure.ts';
import { startPreparedPhone } from './prepared-phone.ts';

export async function pageFigures(): Promise<Figure[]> {
  await buildEmptyPage();
  const phone = await startPreparedPhone('rules: ["MATCH,DIRECT"]');
  try {
    const kilobytes = (await loadedScripts(phone.address)) / 1000;
    const context = await newContext();
    const times: Record<'app' | 'empty', number[]> = { app: [], empty: [] };
    for (let run = 0; run < 15; run++) {
      times.empty.push(
        await open(
          process.env.COLD ? await newContext() : context,
          `${phone.address}/bench/empty-page/index.html`,
        ),
      );
      times.app.push(await open(process.env.COLD ? await newContext() : context, phone.address));
    }
    console.log(times);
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

const startButton = (page: Page) => page.getByLabel('Start', { exact: true });

async function loadedScripts(address: string): Promise<number> {
  const page = await (await newContext()).newPage();
  const sizes: Promise<number>[] = [];
  page.on('response', (response) => {
    if (response.url().endsWith('.js')) sizes.push(response.body().then((body) => gzipSync(body).length));
  });
  await page.goto(address);
  await startButton(page).waitFor();
  const total = (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
  await page.close();
  return total;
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
