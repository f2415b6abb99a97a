import { mkdtemp, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startSite } from '../../testing/servers.ts';
import { readConfig, readDocument } from './config.ts';
import { Providers } from './providers.ts';
import type { Subject } from './rules/rules.ts';

const minute = 60_000;
const twoHoursAgo = () => new Date(Date.now() - 120 * minute);

/** A data folder, and a site whose responses come from `respond`. */
async function start(respond: (path: string) => string | null | Promise<string>) {
  const home = await mkdtemp(join(tmpdir(), 'lumvane-'));
  const requested: string[] = [];
  const site = await startSite(({ url = '' }, response) => {
    requested.push(url.slice(1));
    void Promise.resolve(respond(url.slice(1))).then((body) =>
      response.writeHead(body === null ? 500 : 200).end(body),
    );
  });
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  onTestFinished(async () => {
    vi.useRealTimers();
    site.stop();
    await rm(home, { recursive: true });
  });
  const ended = vi.fn<(...result: string[]) => void>();
  const around = {
    place: { home, ownAddress: 'http://127.0.0.1:1' },
    userAgent: '',
    sources: { countryOf: () => null, ruleSet: () => null },
    loaded: ended,
    log: { write: ended },
  };
  const open = async (kind: 'proxy' | 'rule', lists: object, before: Providers | null = null) => {
    const entries = Object.entries(lists).map(
      ([name, rest]) =>
        `${name}: { type: http, url: 'http://127.0.0.1:${site.port}/${name}', path: ${name}, ${rest} }`,
    );
    const config = readConfig(readDocument(`${kind}-providers: { ${entries.join()} }`));
    const providers = new Providers(config, around, before);
    await providers.open();
    return providers;
  };
  /** Resolves with the lists that were requested, once these downloads have ended. */
  const downloads = async (count: number) => {
    await vi.waitFor(() => expect(ended).toHaveBeenCalledTimes(count));
    ended.mockClear();
    return requested.splice(0).toSorted();
  };
  return { home, open, downloads };
}

test('lists are downloaded again when their interval is over, and missing ones until it succeeds', async () => {
  const list = 'proxies: [{ name: P, type: ss }]';
  let isUp = false;
  const { home, open, downloads } = await start((path) => (path === 'missing' && !isUp ? null : list));
  for (const name of ['hourly', 'daily', 'once']) {
    await writeFile(join(home, name), list);
    await utimes(join(home, name), twoHoursAgo(), twoHoursAgo());
  }

  const providers = await open('proxy', {
    hourly: 'interval: 3600',
    daily: 'interval: 86400',
    once: 'interval: 0',
    missing: 'interval: 0',
  });
  providers.start();
  expect(await downloads(2)).toEqual(['hourly', 'missing']);
  isUp = true;
  vi.advanceTimersByTime(5 * minute);
  expect(await downloads(1)).toEqual(['missing']);

  isUp = false;
  await expect(providers.update('missing')).rejects.toThrow('500');
  isUp = true;
  vi.advanceTimersByTime(5 * minute);
  expect(await downloads(1)).toEqual(['missing', 'missing']);

  vi.setSystemTime(Date.now() + 1440 * minute);
  vi.advanceTimersByTime(5 * minute);
  expect(await downloads(2)).toEqual(['daily', 'hourly']);
  providers.stop();
  expect(vi.getTimerCount()).toBe(0);
});

const domains = { list: 'behavior: domain, format: text, interval: 3600' };
const matches = (providers: Providers) =>
  providers.ruleSet('list')?.matches({ host: 'site.test', source: { host: '127.0.0.1' } } as Subject);

test('a response without a list leaves the old one, and is repeated ever later, but also at the next start', async () => {
  let body = 'site.test';
  const { home, open, downloads } = await start(() => body);
  let providers = await open('rule', domains);
  providers.start();
  await downloads(1);
  providers.stop();

  body = '<html>Sign in</html>';
  await utimes(join(home, 'list'), twoHoursAgo(), twoHoursAgo());
  for (const before of [providers, null]) {
    providers = await open('rule', domains, before);
    providers.start();
    expect(await downloads(1)).toEqual(['list']);
    vi.advanceTimersByTime(10 * minute);
    expect(await downloads(1)).toEqual(['list']);
    providers.stop();
    expect(matches(providers)).toBe(true);
  }
  await expect(providers.update('list')).rejects.toThrow('this is not a list of domains');
  expect(await readFile(join(home, 'list'), 'utf8')).toBe('site.test');
});

test('a set-up takes over the lists of the previous one, and their downloads in flight', async () => {
  let release = (_list: string) => {};
  const response = new Promise<string>((resolve) => (release = resolve));
  const { home, open, downloads } = await start(() => response);
  const first = await open('rule', domains);
  first.start();
  const second = await open('rule', domains, first);
  second.start();
  release('site.test');
  expect(await downloads(2)).toEqual(['list']);
  await rm(join(home, 'list'));
  expect(matches(await open('rule', domains, second))).toBe(true);
});
