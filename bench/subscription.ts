/** The panel module's two large downloads, in Chromium: a subscription of 5000 proxies and a package of 80 MB. */
import { createHash, randomBytes } from 'node:crypto';
import { resolve } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { build, type Rollup } from 'vite';
import { subscriptionDocument } from '../sample/documents.ts';
import { closeBrowser, newContext } from '../testing/open-page.ts';
import { startPanel, type Panel } from '../testing/panel/start-panel.ts';
import { subscriptionPath } from '../testing/panel/synced-profiles.ts';
import { startSite } from '../testing/servers.ts';
import { startHost } from '../testing/start-host.ts';
import { writeYaml } from '../values/yaml.ts';
import { median, type Figure } from './figure.ts';
import { largeProfile } from './large-profile.ts';
import type { Parts } from './subscription.page.tsx';

declare const { getLines, downloadPackage }: Parts;

/**
 * Both measurements use one signed-in page. The sync figures come first, then the package, since
 * the awaits in the array run in order. The cleanup closes the browser before the servers that its
 * page uses.
 */
export async function subscriptionFigures(): Promise<Figure[]> {
  const panel = await startPanel();
  const host = await startHost({ brand: panel.brand });
  try {
    const page = await openApp(host.address);
    return [...(await syncFigures(page, panel)), ...(await packageFigures(page))];
  } finally {
    await closeBrowser();
    await host.stop();
    await panel.stop();
  }
}

async function syncFigures(page: Page, panel: Panel): Promise<Figure[]> {
  // The same text is served in two ways: plain for adding by URL, and inside the panel's document
  // for the sync. The ratio therefore shows what the sync costs on top, not a difference in
  // content.
  const profile = writeYaml(largeProfile());
  panel.respond('/plain.yaml', 200, profile);
  panel.respond(subscriptionPath(panel), 200, JSON.stringify(subscriptionDocument(panel.data.key, profile)));
  const measure = (url: string | null) => page.evaluate((from) => getLines(from), url);
  const runs = [];
  // Each run measures both ways, so a slow spell of the machine tends to affect both sides of the
  // ratio.
  for (let run = 0; run < 6; run++)
    runs.push({ added: await measure(`${panel.url}/plain.yaml`), synced: await measure(null) });
  // The first run warms up.
  const warm = runs.slice(1);
  // Medians of 600 ms for the sync and 500 ms for adding give 1.2.
  const ratio = (time: 'stored' | 'usable') =>
    median(warm.map(({ synced }) => synced[time])) / median(warm.map(({ added }) => added[time]));
  return [
    {
      name: 'sync of 5000 proxies until its lines are available, against adding the profile by URL',
      value: ratio('usable'),
      bound: 1.5,
    },
    { name: 'the same until the profile is stored', value: ratio('stored') },
    {
      name: 'longest frame during that sync, in ms',
      value: median(warm.map(({ synced }) => synced.longestFrame)),
      bound: 100,
    },
    { name: 'the same while it is added by URL', value: median(warm.map(({ added }) => added.longestFrame)) },
  ];
}

/**
 * The engine collects array buffers only after about 64 MB of them have piled up, however large the download is. So the
 * bound applies to retained memory only.
 */
async function packageFigures(page: Page): Promise<Figure[]> {
  // Exactly 80 times 1024², the same megabyte that `memoryGrowth` divides by, so size and growth
  // can be compared directly.
  const content = randomBytes(80 * 1024 ** 2);
  const source = await startSite((_request, response) => response.end(content));
  const [url, digest] = [
    `http://127.0.0.1:${source.port}/`,
    createHash('sha256').update(content).digest('hex'),
  ];
  // Checks the outcome, so that a download that stopped early does not count as one that needs
  // little memory.
  const download = async () => {
    const result = await page.evaluate((from) => downloadPackage(from.url, from.digest), { url, digest });
    if (result !== 'success') throw new Error(`The package download ended as ${result}`);
  };
  try {
    // Collecting before each sample leaves just the memory that is still referenced. The second
    // download is sampled without that and includes whatever has not been collected yet.
    const held = await memoryGrowth(page, download, { collects: true });
    const withGarbage = await memoryGrowth(page, download, { collects: false });
    return [
      { name: 'memory that the page retains for an 80 MB package, in MB', value: held, bound: 64 },
      { name: 'the same including uncollected garbage', value: withGarbage },
    ];
  } finally {
    source.stop();
  }
}

/** The peak growth of the heap and array buffers during the work, in megabytes. */
async function memoryGrowth(page: Page, work: () => Promise<void>, { collects }: { collects: boolean }) {
  const session = await page.context().newCDPSession(page);
  const used = async (isCollected: boolean) => {
    if (isCollected) await session.send('HeapProfiler.collectGarbage');
    const { usedSize, backingStorageSize } = await session.send('Runtime.getHeapUsage');
    // The two sizes are separate: the JavaScript heap, and the storage of array buffers, which
    // lies outside it. A large download shows up mainly in the second.
    return (usedSize + backingStorageSize) / 1024 ** 2;
  };
  // The baseline is taken after a collection in both modes. Otherwise garbage from earlier work
  // would raise it and hide part of the growth.
  const before = await used(true);
  let most = before;
  // Resolves to true while the timer below resolves to false, so the race tells whether the work
  // has ended or a sample is due. If the work fails, the race rejects and the error reaches the
  // caller.
  const done = work().then(() => true);
  // Samples come every 10 ms, or every 200 ms when each one forces a collection, which itself
  // takes time from the page. A peak between two samples goes unseen.
  while (!(await Promise.race([done, setTimeout(collects ? 200 : 10, false)])))
    most = Math.max(most, await used(collects));
  return most - before;
}

/** The host's page, with the measuring script in place of the app's. */
async function openApp(address: string): Promise<Page> {
  // Unlike a build kept in memory, this one writes its files into a folder below the host's,
  // without emptying it.
  const { output } = (await build({
    configFile: false,
    logLevel: 'error',
    worker: { format: 'es' },
    build: {
      // The host must serve it: a worker from an intercepted request may not connect to 127.0.0.1.
      outDir: resolve(process.env.LUMVANE_DIST ?? 'dist', 'page'),
      emptyOutDir: false,
      copyPublicDir: false,
      target: 'es2023',
      assetsDir: 'bench',
      // The page's content policy blocks inlined fonts.
      assetsInlineLimit: 0,
      rollupOptions: { input: 'bench/subscription.page.tsx', output: { format: 'es', codeSplitting: false } },
    },
  })) as Rollup.RollupOutput;
  const context = await newContext();
  // The app's script is answered with one import of the built file, which the browser then loads
  // from the host itself. For a file name `bench/x.js` the body is `import '/bench/x.js';`.
  await context.route('**/assets/*.js', (route) =>
    route.fulfill({ contentType: 'text/javascript', body: `import '/${output[0].fileName}';` }),
  );
  const page = await context.newPage();
  await page.goto(address);
  // Importing the script does not bring in the extracted style sheets, so each is added by its
  // URL.
  for (const { fileName } of output)
    if (fileName.endsWith('.css')) await page.addStyleTag({ url: `/${fileName}` });
  // The global appears after the sign-in and the first lines, so the returned page is ready for
  // `getLines`.
  await page.waitForFunction(() => 'getLines' in globalThis);
  return page;
}
