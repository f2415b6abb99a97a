/** Startup of the base app: how much it loads, and the time until it is interactive. */
import { closeBrowser } from '../testing/open-page.ts';
import type { Figure } from './figure.ts';
import { emptyPage, loadedScripts, openingTimes, startAndStop } from './opening.ts';
import { startPreparedPhone } from './prepared-phone.ts';

export async function pageFigures(): Promise<Figure[]> {
  const phone = await startPreparedPhone('rules: ["MATCH,DIRECT"]');
  try {
    const kilobytes = await loadedScripts(phone.address, (page) =>
      page.getByLabel('Start', { exact: true }).waitFor(),
    );
    const { app, empty } = await openingTimes({
      empty: await emptyPage(phone.address),
      app: { url: phone.address, taps: startAndStop },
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
    await phone.stop();
  }
}
