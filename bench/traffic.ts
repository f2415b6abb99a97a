/** The app under traffic: how fast the proxy starts, and what many requests cost the page. */
import { once } from 'node:events';
import { connect } from 'node:net';
import type { CDPSession, Page } from 'playwright-core';
import { closeBrowser, openPage } from '../testing/open-page.ts';
import { fetchBy, startSite, type TestServer } from '../testing/servers.ts';
import { compare, median, type Figure } from './figure.ts';
import { largeProfile } from './large-profile.ts';
import { startPreparedHost, type PreparedHost } from './prepared-host.ts';

/**
 * Ends in the same direct rule that is added to the large profile, so in both cases requests can
 * reach the local site without a working proxy.
 */
const smallProfile = {
  proxies: largeProfile().proxies.slice(0, 2),
  'proxy-groups': [{ name: 'Proxy', type: 'select', 'include-all': true }],
  rules: ['MATCH,DIRECT'],
};

interface OpenApp {
  host: PreparedHost;
  page: Page;
}

/**
 * Starts a prepared host and a page for each of two profiles, compares how soon traffic flows, and
 * then loads the large one with requests. Both apps stay open until the end.
 */
export async function trafficFigures(): Promise<Figure[]> {
  const { rules, ...rest } = largeProfile();
  const site = await startSite((_request, response) => response.end());
  const hosts: PreparedHost[] = [];
  const openApp = async (profile: object): Promise<OpenApp> => {
    const host = await startPreparedHost(JSON.stringify(profile));
    // Recorded before the page opens, so the host is stopped even if opening the page fails.
    hosts.push(host);
    // Wide enough for the navigation rail to show the Requests page.
    return { host, page: await openPage(host.address, { width: 1000 }) };
  };
  try {
    const large = await openApp({ ...rest, rules: [...rules, 'MATCH,DIRECT'] });
    const start = await startFigure(large, await openApp(smallProfile), site);
    // The comparison ends with the proxy stopped, and the requests need it running.
    await switchTo(true, large, site);
    return [start, ...(await requestFigures(large.page, () => request(large.host, site)))];
  } finally {
    await closeBrowser();
    site.stop();
    await Promise.all(hosts.map((host) => host.stop()));
  }
}

/**
 * Turns a failed fetch into false instead of an error, because a refused connection is an expected
 * answer while the proxy is off.
 */
const isFlowing = ({ proxyPort }: PreparedHost, site: TestServer) =>
  fetchBy('http', proxyPort, `http://127.0.0.1:${site.port}`).then(
    () => true,
    () => false,
  );

async function switchTo(isOn: boolean, { host, page }: OpenApp, site: TestServer): Promise<void> {
  await page.getByLabel(isOn ? 'Start' : 'Stop', { exact: true }).click();
  // Asks again without a pause until traffic agrees with the wanted state. The measured time thus
  // ends with the first matching answer, not with a change on the screen.
  while ((await isFlowing(host, site)) !== isOn);
}

async function startFigure(large: OpenApp, small: OpenApp, site: TestServer): Promise<Figure> {
  // Each start is paired with a stop, so that the next round finds the Start button again. The
  // times of the stops are not used.
  const times = await compare(5, {
    large: () => switchTo(true, large, site),
    stopLarge: () => switchTo(false, large, site),
    small: () => switchTo(true, small, site),
    stopSmall: () => switchTo(false, small, site),
  });
  return {
    name: 'time from tapping start until traffic flows with 5000 proxies and 20,000 rules, against a profile of two proxies',
    value: times.large / times.small,
    bound: 1.5,
  };
}

async function requestFigures(page: Page, send: () => Promise<void>): Promise<Figure[]> {
  await page.getByRole('button', { name: 'Requests' }).click();
  const session = await page.context().newCDPSession(page);
  // Counts processor time of the thread rather than elapsed time, so waiting for a turn on a busy
  // machine does not count as work.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const busy: number[] = [];
  const sendThousand = async () => {
    const before = await busyTime(session);
    await spread(1000, send);
    // Processor seconds for one thousand requests, as a percentage of one second: 0.3 s gives 30.
    // The divisor stays one second even if `spread` took longer.
    busy.push(((await busyTime(session)) - before) * 100);
  };
  await sendThousand();
  // Taken after the first thousand, when the page already holds requests. Nine more rounds bring
  // the total to 10,000, so a ratio near 1 means that memory does not grow with their number.
  const memory = await memoryOf(session);
  for (let thousand = 2; thousand <= 10; thousand++) await sendThousand();
  return [
    {
      name: 'main thread busy at 1000 requests per second: %',
      value: median(busy),
      bound: 50,
    },
    {
      name: 'memory of the page after 10,000 requests, against after 1000',
      value: (await memoryOf(session)) / memory,
      bound: 1.1,
    },
  ];
}

/** Runs `work` `count` times spread over one second, or longer on a busy machine. */
async function spread(count: number, work: () => Promise<void>): Promise<void> {
  // Twenty portions of at least 50 ms make one second: a count of 1000 sends 50 at a time. A
  // portion also waits for its own requests, which is how a busy machine stretches the second. The
  // count should be a multiple of 20, as the portion becomes an array length.
  const portion = count / 20;
  for (let done = 0; done < count; done += portion)
    await Promise.all([
      new Promise((resolve) => setTimeout(resolve, 50)),
      ...Array.from({ length: portion }, work),
    ]);
}

/** A connection through the proxy, which the core reports as one request. */
async function request({ proxyPort }: PreparedHost, site: TestServer): Promise<void> {
  const socket = connect(proxyPort, '127.0.0.1');
  socket.write(`CONNECT 127.0.0.1:${site.port} HTTP/1.1\r\n\r\n`);
  // The first data is the proxy's reply to CONNECT, and nothing is sent through the tunnel after
  // it. An error on the socket rejects here and fails the run.
  await once(socket, 'data');
  socket.destroy();
}

/** Processor time of the page's main thread, in seconds. */
async function busyTime(session: CDPSession): Promise<number> {
  // A running total, so callers subtract an earlier reading.
  const { metrics } = await session.send('Performance.getMetrics');
  return metrics.find(({ name }) => name === 'TaskDuration')!.value;
}

/** The minimum of several samples, because a list briefly retains the rows that it is still rendering. */
async function memoryOf(session: CDPSession): Promise<number> {
  const sizes: number[] = [];
  for (let moment = 0; moment < 5; moment++) {
    await new Promise((resolve) => setTimeout(resolve, 100));
    // Without the collection, the sizes would depend on when the engine last cleaned up.
    await session.send('HeapProfiler.collectGarbage');
    sizes.push((await session.send('Runtime.getHeapUsage')).usedSize);
  }
  return Math.min(...sizes);
}
