/** The real page in Chromium, at a phone's size. One browser serves all tests of a worker. */
import { chromium, type Browser, type BrowserContext, type Locator, type Page } from 'playwright-core';
import { launchOptions } from '../scripts/browser.mjs';

let started: Promise<Browser> | null = null;

const browser = () => (started ??= chromium.launch(launchOptions()));

interface Options {
  width?: number;
  height?: number;
  isDark?: boolean;
  hasTouch?: boolean;
  /** Disables every Content Security Policy. */
  bypassCSP?: boolean;
  /** Installs `page.clock`, which keeps running but lets the test skip ahead. */
  hasClock?: boolean;
}

export async function newContext({
  width = 390,
  height = 844,
  isDark,
  hasTouch,
  bypassCSP = false,
  hasClock = false,
}: Options = {}): Promise<BrowserContext> {
  const context = await (
    await browser()
  ).newContext({
    viewport: { width, height },
    colorScheme: isDark ? 'dark' : 'light',
    hasTouch: hasTouch ?? true,
    bypassCSP,
    reducedMotion: 'reduce',
    locale: 'en-US',
  });
  context.setDefaultTimeout(60_000);
  if (hasClock) await context.clock.install();
  return context;
}

export async function openPage(address: string, options?: Options): Promise<Page> {
  const page = await (await newContext(options)).newPage();
  await page.goto(`${address}/`);
  return page;
}

/** Excludes inert elements: those under the top page or dialog, or in other tabs. Playwright's locators match them too. */
export const interactive = (locator: Locator): Locator =>
  locator.and(locator.page().locator(':not([inert] *)'));

/** Skips ahead a second at a time until the element is visible. The page needs `hasClock`. */
export async function skipUntilVisible(locator: Locator): Promise<void> {
  for (let seconds = 0; seconds < 600 && !(await locator.isVisible()); seconds++)
    await locator.page().clock.fastForward(1000);
  await locator.waitFor();
}

/** For `afterAll`, so that no browser outlives the tests. */
export async function closeBrowser(): Promise<void> {
  await (await started)?.close();
  started = null;
}
