import { mkdtemp, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startSite } from '../../testing/servers.ts';
import { readConfig, readDocument } from './config.ts';
import { Providers } from './providers.ts';

const minute = 60_000;

test('lists are downloaded again when their interval is over, and missing ones until it succeeds', async () => {
  const home = await mkdtemp(join(tmpdir(), 'lumvane-'));
  const requested: string[] = [];
  let isUp = false;
  const site = await startSite(({ url = '' }, response) => {
    requested.push(url.slice(1));
    response.writeHead(url === '/missing' && !isUp ? 500 : 200).end('proxies: []');
  });
  onTestFinished(async () => {
    vi.useRealTimers();
    site.stop();
    await rm(home, { recursive: true });
  });
  const lists = Object.entries({ hourly: 3600, daily: 86_400, once: 0, missing: 0 }).map(
    ([name, interval]) =>
      `${name}: { type: http, url: 'http://127.0.0.1:${site.port}/${name}', path: ${name}, interval: ${interval} }`,
  );
  const twoHoursAgo = new Date(Date.now() - 120 * minute);
  for (const name of ['hourly', 'daily', 'once']) {
    await writeFile(join(home, name), 'proxies: []');
    await utimes(join(home, name), twoHoursAgo, twoHoursAgo);
  }

  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  const ended = vi.fn<(...result: string[]) => void>();
  const providers = new Providers(
    readConfig(readDocument(`proxy-providers: { ${lists.join()} }`)),
    {
      place: { home, ownAddress: 'http://127.0.0.1:1' },
      userAgent: '',
      sources: { countryOf: () => null, ruleSet: () => null },
      loaded: ended,
      log: { write: ended },
    },
    null,
  );
  /** Resolves with the lists that were requested, once these downloads have ended. */
  const downloads = async (count: number) => {
    await vi.waitFor(() => expect(ended).toHaveBeenCalledTimes(count));
    ended.mockClear();
    return requested.splice(0).toSorted();
  };
  await providers.open();
  providers.start();
  expect(await downloads(2)).toEqual(['hourly', 'missing']);
  isUp = true;
  vi.advanceTimersByTime(5 * minute);
  expect(await downloads(1)).toEqual(['missing']);
  vi.setSystemTime(Date.now() + 1440 * minute);
  vi.advanceTimersByTime(5 * minute);
  expect(await downloads(2)).toEqual(['daily', 'hourly']);
  providers.stop();
  expect(vi.getTimerCount()).toBe(0);
});
