/** The proxies screen with 5000 proxies, in Chromium. */
import type { Page } from 'playwright-core';
import { build, type Rollup } from 'vite';
import { closeBrowser, newContext } from '../e2e/open-page.ts';
import { startHost } from '../e2e/start-host.ts';
import { median, type Figure } from './figure.ts';
import type { Parts } from './proxies.page.tsx';

declare const { scrollThrough, showDelays }: Parts;

export async function proxiesFigures(): Promise<Figure[]> {
  const host = await startHost();
  try {
    const page = await openScreen(host.address);
    const longFrames: number[] = [];
    for (let run = 0; run < 3; run++) {
      const frames = await page.evaluate(() => scrollThrough());
      longFrames.push((100 * frames.filter((time) => time > 33.4).length) / frames.length);
    }
    const one: number[] = [];
    const many: number[] = [];
    for (let delay = 100; delay < 140; delay += 2) {
      one.push(await page.evaluate((value) => showDelays(1, value), delay));
      many.push(await page.evaluate((value) => showDelays(100, value), delay + 1));
    }
    return [
      {
        name: '5000 proxy cards scrolled through: percent of frames longer than 33 ms',
        value: median(longFrames),
        bound: 1,
      },
      {
        name: '100 delays in one burst until the cards show them, against one',
        value: median(many) / median(one),
        bound: 5,
      },
    ];
  } finally {
    await closeBrowser();
    await host.stop();
  }
}

/** The host's page with only this screen in place of the app. */
async function openScreen(address: string): Promise<Page> {
  const { script, styles } = await buildScreen();
  const page = await (await newContext()).newPage();
  await page.emulateMedia({ reducedMotion: 'no-preference' });
  await page.route('**/assets/*.js', (route) =>
    route.fulfill({ contentType: 'text/javascript', body: script }),
  );
  await page.goto(address);
  await page.addStyleTag({ content: styles });
  await page.getByRole('tab').waitFor();
  return page;
}

async function buildScreen() {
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
