/** Startup of the base app: how much it loads, and the time until it is interactive. */
import { closeBrowser } from '../testing/open-page.ts';
import type { Figure } from './figure.ts';
import { emptyPage, loadedScripts, openingTimes, startAndStop } from './opening.ts';
import { startPreparedHost } from './prepared-host.ts';

export async function pageFigures(): Promise<Figure[]> {
  // A profile with a single rule keeps the profile's own share of the startup small.
  const host = await startPreparedHost('rules: ["MATCH,DIRECT"]');
  try {
    // Scripts count until the Start button is visible, including those loaded after the network
    // first went idle.
    const kilobytes = await loadedScripts(host.address, (page) =>
      page.getByLabel('Start', { exact: true }).waitFor(),
    );
    // Both pages come from the same host and get the same two taps. The empty page is built while
    // the arguments are evaluated, so before any timing starts.
    const { app, empty } = await openingTimes({
      empty: await emptyPage(host.address),
      app: { url: host.address, taps: startAndStop },
    });
    return [
      { name: 'JavaScript that the home screen loads, gzipped: KB', value: kilobytes, bound: 200 },
      {
        name: 'time until the app is interactive, against an empty React page',
        value: app / empty,
        bound: 2.5,
      },
    ];
  } finally {
    await closeBrowser();
    await host.stop();
  }
}
