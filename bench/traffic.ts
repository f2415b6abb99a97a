/** The app while traffic flows: how fast it starts, and what many requests cost its page. */
import { once } from 'node:events';
import { connect } from 'node:net';
import type { CDPSession, Page } from 'playwright-core';
import { closeBrowser, openPage } from '../testing/open-page.ts';
import { fetchBy, startSite, type TestServer } from '../testing/servers.ts';
import { compare, median, type Figure } from './figure.ts';
import { largeProfile } from './large-profile.ts';
import { startPreparedPhone, type PreparedPhone } from './prepared-phone.ts';

export async function trafficFigures(): Promise<Figure[]> {
  const { rules, ...rest } = largeProfile();
  const profile = { ...rest, rules: [...rules, 'MATCH,DIRECT'] };
  const [phone, site] = await Promise.all([
    startPreparedPhone(JSON.stringify(profile)),
    startSite((_request, response) => response.end()),
  ]);
  try {
    // Wide enough that the rail offers the page of requests.
    const page = await openPage(phone.address, { width: 1000 });
    const start = await startFigure(page, profile, () => isFlowing(phone, site));
    return [start, ...(await requestFigures(page, () => request(phone, site)))];
  } finally {
    await closeBrowser();
    site.stop();
    await phone.stop();
  }
}

const isFlowing = ({ proxyPort }: PreparedPhone, site: TestServer) =>
  fetchBy('http', proxyPort, `http://127.0.0.1:${site.port}`).then(
    () => true,
    () => false,
  );

async function startFigure(page: Page, profile: object, flows: () => Promise<boolean>): Promise<Figure> {
  const text = JSON.stringify(profile);
  const switchTo = async (isOn: boolean) => {
    await page.getByLabel(isOn ? 'Start' : 'Stop', { exact: true }).click();
    while ((await flows()) !== isOn);
  };
  const times = await compare(5, {
    start: () => switchTo(true),
    stop: () => switchTo(false),
    json: () => JSON.stringify(JSON.parse(text)),
  });
  await switchTo(true);
  return {
    name: 'start tapped until traffic flows with 20,000 rules, against reading and writing the profile as JSON',
    value: times.start / times.json,
  };
}

async function requestFigures(page: Page, send: () => Promise<void>): Promise<Figure[]> {
  await page.getByRole('button', { name: 'Requests' }).click();
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const busy: number[] = [];
  const sendThousand = async () => {
    const before = await busyTime(session);
    await spread(1000, send);
    busy.push(((await busyTime(session)) - before) * 100);
  };
  await sendThousand();
  const memory = await memoryOf(session);
  for (let thousand = 2; thousand <= 10; thousand++) await sendThousand();
  return [
    {
      name: '1000 requests in a second: percent of it in which the page is busy',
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

/** Does it so often within a second, or as fast as a busy machine can. */
async function spread(count: number, work: () => Promise<void>): Promise<void> {
  const portion = count / 20;
  for (let done = 0; done < count; done += portion)
    await Promise.all([
      new Promise((resolve) => setTimeout(resolve, 50)),
      ...Array.from({ length: portion }, work),
    ]);
}

/** A connection by way of the proxy, which the core reports as one request. */
async function request({ proxyPort }: PreparedPhone, site: TestServer): Promise<void> {
  const socket = connect(proxyPort, '127.0.0.1');
  socket.write(`CONNECT 127.0.0.1:${site.port} HTTP/1.1\r\n\r\n`);
  await once(socket, 'data');
  socket.destroy();
}

/** Processor time of the page's main thread, in seconds. */
async function busyTime(session: CDPSession): Promise<number> {
  const { metrics } = await session.send('Performance.getMetrics');
  return metrics.find(({ name }) => name === 'TaskDuration')!.value;
}

/** The least of some moments: what a list still draws is let go soon after. */
async function memoryOf(session: CDPSession): Promise<number> {
  const sizes: number[] = [];
  for (let moment = 0; moment < 5; moment++) {
    await new Promise((resolve) => setTimeout(resolve, 100));
    await session.send('HeapProfiler.collectGarbage');
    sizes.push((await session.send('Runtime.getHeapUsage')).usedSize);
  }
  return Math.min(...sizes);
}
