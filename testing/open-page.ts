/** The real page in Chromium, at a phone's size. One browser serves all tests of a worker. */
import { chromium, type Browser, type BrowserContext, type Page } from 'playwright-core';
import { launchOptions } from '../scripts/browser.mjs';

let started: Promise<Browser> | null = null;

const browser = () => (started ??= chromium.launch(launchOptions()));

interface Options {
  width?: number;
  height?: number;
  isDark?: boolean;
  hasTouch?: boolean;
}

export async function newContext({
  width = 390,
  height = 844,
  isDark,
  hasTouch,
}: Options = {}): Promise<BrowserContext> {
  const context = await (
    await browser()
  ).newContext({
    viewport: { width, height },
    colorScheme: isDark ? 'dark' : 'light',
    hasTouch: hasTouch ?? true,
    reducedMotion: 'reduce',
    locale: 'en-US',
  });
  context.setDefaultTimeout(60_000);
  return context;
}

export async function openPage(address: string, options?: Options): Promise<Page> {
  const page = await (await newContext(options)).newPage();
  await page.goto(`${address}/`);
  return page;
}

/** For `afterAll`, so that no browser outlives the tests. */
export async function closeBrowser(): Promise<void> {
  await (await started)?.close();
  started = null;
}
