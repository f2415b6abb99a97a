/**
 * Overriding a profile of 5000 proxies and 20,000 rules, in the real page. The figures are pessimistic: the
 * browser copies each bridge message for its test driver, which takes two thirds of the frame in which the
 * profile arrives.
 */
import type { Page } from 'playwright-core';
import { closeBrowser, openPage } from '../testing/open-page.ts';
import { median, type Figure } from './figure.ts';
import { largeProfile } from './large-profile.ts';
import { startPreparedHost } from './prepared-host.ts';

export async function overwriteFigures(): Promise<Figure[]> {
  const content = JSON.stringify(largeProfile());
  const runs = [await measure(content), await measure(content), await measure(content)];
  return Object.keys(steps).map((name, index) => ({
    name: `20,000 rules ${name}: longest frame in ms`,
    value: median(runs.map((frames) => frames[index]!)),
    bound: 100,
  }));
}

/** Returns the longest frame of each step. */
async function measure(content: string): Promise<number[]> {
  const host = await startPreparedHost(content);
  try {
    const page = await openPage(host.address);
    await waitUntilReady(page);
    const frames: number[] = [];
    for (const step of Object.values(steps)) frames.push(await longestFrame(page, () => step(page)));
    return frames;
  } finally {
    await closeBrowser();
    await host.stop();
  }
}

/** The core has read the profile and the page shows its groups. */
async function waitUntilReady(page: Page): Promise<void> {
  await page.getByRole('navigation').getByRole('button', { name: 'Proxies' }).click();
  await page.getByText('Hong Kong 0').first().waitFor();
  await page.getByRole('navigation').getByRole('button', { name: 'Profiles' }).click();
  await page.waitForTimeout(1000);
}

/** Each step continues from the previous one. */
const steps: Record<string, (page: Page) => Promise<void>> = {
  async 'opened for override'(page) {
    for (const name of ['Show menu', 'More', 'Override', 'Custom']) await press(page, name);
    await see(page, 'Quick fill');
  },
  async 'copied from the configuration'(page) {
    await press(page, 'Quick fill');
    await press(page, 'Confirm');
    await see(page, 'Rule20000');
  },
  async listed(page) {
    await press(page, 'Rule20000');
    await see(page, 'site0.example');
  },
  async searched(page) {
    await press(page, 'Search');
    await page.keyboard.type('site19999');
    await see(page, 'site19999.example');
    await press(page, 'Back');
    await see(page, 'site0.example');
  },
  async 'with one moved'(page) {
    await press(page, 'site0.example');
    await press(page, 'Close');
    await page.keyboard.press('Alt+ArrowDown');
    await page.getByText('2 / 20000').waitFor();
  },
  async 'with one retargeted to another of 5000 proxies'(page) {
    await press(page, 'site0.example');
    await press(page, 'Split strategy');
    await page.locator('input[type=search]').focus();
    await page.keyboard.type('Kong 4999');
    await press(page, 'Kong 4999');
    await press(page, 'Save');
    await see(page, 'Hong Kong 4999');
  },
  async 'with one of 5000 proxies added to a group'(page) {
    for (const name of ['Back', 'Proxy group200', 'Group 0', 'Select proxies', 'Add'])
      await press(page, name);
    await page.locator('input[type=search]').focus();
    await page.keyboard.type('Kong 4999');
    for (const name of ['Kong 4999', 'Back', 'Back', 'Save']) await press(page, name);
    await see(page, 'Group 0');
  },
};

const see = (page: Page, name: string) => page.waitForFunction(findButton, name);

async function press(page: Page, name: string): Promise<void> {
  const button = await see(page, name);
  await button.evaluate((element) => element?.focus());
  await page.keyboard.press('Enter');
}

/** Runs in the page. `getByRole` would take longer than the work being measured. */
function findButton(name: string): HTMLElement | undefined {
  const buttons = document.querySelectorAll<HTMLElement>('button:not([inert] *)');
  const nameOf = (button: HTMLElement) =>
    button.ariaLabel ??
    document.getElementById(button.getAttribute('aria-labelledby') ?? '')?.textContent ??
    button.textContent;
  return [...buttons].find((button) => nameOf(button).includes(name) && button.checkVisibility());
}

/** The longest frame from the start of the step until the stored lists have had time to reload. */
async function longestFrame(page: Page, step: () => Promise<void>): Promise<number> {
  await page.evaluate(() => {
    const watch = { longest: 0, last: performance.now() };
    const next = (now: number) => {
      watch.longest = Math.max(watch.longest, now - watch.last);
      watch.last = now;
      requestAnimationFrame(next);
    };
    requestAnimationFrame(next);
    Object.assign(globalThis, { watch });
  });
  await step();
  await page.waitForTimeout(1500);
  return page.evaluate(() => (globalThis as unknown as { watch: { longest: number } }).watch.longest);
}
