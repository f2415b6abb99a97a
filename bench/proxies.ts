/** The proxies, requests and logs screens with long lists, in Chromium. */
import type { Page } from 'playwright-core';
import { build, type Rollup } from 'vite';
import { closeBrowser, newContext } from '../testing/open-page.ts';
import { startHost } from '../testing/start-host.ts';
import { median, type Figure } from './figure.ts';
import type { Parts, Screen } from './proxies.page.tsx';
import { medianLongFramePercent } from './scrolling.ts';

/**
 * These functions exist only as globals of the page, and the declaration gives them types here.
 * Callbacks given to `page.evaluate` run in the browser and cannot capture variables of this
 * module, so the screen, the count's delay value and the like travel as arguments.
 */
declare const { show, longList, showDelays }: Parts;

const lists: [screen: Screen, name: string][] = [
  ['tab', '5000 proxy cards in a tab'],
  ['list', '5000 proxy cards in the list'],
  ['requests', '1000 requests'],
  ['logs', '1000 log lines'],
];

export async function proxiesFigures(): Promise<Figure[]> {
  const host = await startHost();
  try {
    const page = await openScreens(host.address);
    const figures: Figure[] = [];
    // The screens take turns because they share one page and one React root; measured in parallel,
    // they would replace each other.
    for (const [screen, name] of lists) figures.push(await scrollFigure(page, screen, name));
    return [...figures, await burstFigure(page)];
  } finally {
    await closeBrowser();
    await host.stop();
  }
}

/**
 * `show` returns with the screen already committed, and `longList` then waits for its layout, so
 * the handle belongs to the screen just chosen.
 */
async function scrollFigure(page: Page, screen: Screen, name: string): Promise<Figure> {
  await page.evaluate((shown) => show(shown), screen);
  return {
    name: `${name} scrolled through: percent of frames longer than 33 ms`,
    value: await medianLongFramePercent(await page.evaluateHandle(() => longList())),
    bound: 1,
  };
}

async function burstFigure(page: Page): Promise<Figure> {
  await page.evaluate(() => show('tab'));
  await page.getByRole('button', { name: 'Hong Kong 0' }).waitFor();
  const one: number[] = [];
  const many: number[] = [];
  // Twenty rounds. The single delay takes the even values 100 to 138, and the burst the odd value
  // after it, 101 to 139. No value repeats, so text left by an earlier call cannot end a later
  // wait.
  for (let delay = 100; delay < 140; delay += 2) {
    one.push(await page.evaluate((value) => showDelays(1, value), delay));
    many.push(await page.evaluate((value) => showDelays(100, value), delay + 1));
  }
  return {
    name: 'time to show a burst of 100 delays, against a single delay',
    value: median(many) / median(one),
    bound: 5,
  };
}

/** The host's page with only these screens in place of the app. */
async function openScreens(address: string): Promise<Page> {
  const { script, styles } = await buildScreens();
  const page = await (await newContext()).newPage();
  await page.emulateMedia({ reducedMotion: 'no-preference' });
  // Registered before the navigation, or the page would start the app's own script.
  await page.route('**/assets/*.js', (route) =>
    route.fulfill({ contentType: 'text/javascript', body: script }),
  );
  await page.goto(address);
  await page.addStyleTag({ content: styles });
  await page.waitForFunction(() => 'longList' in globalThis);
  return page;
}

/**
 * The result stays in memory. Without code splitting the first output holds the whole script,
 * which matters because the route above answers with a single body.
 */
async function buildScreens() {
  const { output } = (await build({
    configFile: false,
    logLevel: 'error',
    build: {
      write: false,
      target: 'es2023',
      rollupOptions: { input: 'bench/proxies.page.tsx', output: { format: 'es', codeSplitting: false } },
    },
  })) as Rollup.RollupOutput;
  const styles = output.find(({ fileName }) => fileName.endsWith('.css')) as Rollup.OutputAsset;
  return { script: output[0].code, styles: String(styles.source) };
}
