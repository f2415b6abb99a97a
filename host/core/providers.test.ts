/*
 * Checks when `Providers` downloads lists, and which content stays in use when a download fails or
 * is overtaken. `start` gives a test a temporary folder, a local site and helpers that open
 * set-ups, write files of a given age and wait for downloads. The interval and the clock are fake
 * while requests and files are real, so after moving the time a test must await `downloads` before
 * it looks at the outcome.
 */
import { mkdtemp, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startSite } from '../../testing/servers.ts';
import { readConfig, readDocument } from './config.ts';
import { Providers } from './providers.ts';
import type { Subject } from './rules/rules.ts';

const minute = 60_000;
const hour = 60 * minute;

/** A data folder, and a site whose responses come from `respond`: null is an error, and undefined none at all. */
async function start(respond: (path: string) => string | null | undefined | Promise<string>) {
  const home = await mkdtemp(join(tmpdir(), 'lumvane-'));
  const requested: string[] = [];
  const site = await startSite(({ url = '' }, response) => {
    requested.push(url.slice(1));
    void Promise.resolve(respond(url.slice(1))).then((body) => {
      if (body === undefined) response.destroy();
      else response.writeHead(body === null ? 500 : 200).end(body);
    });
  });
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  onTestFinished(async () => {
    vi.useRealTimers();
    site.stop();
    await rm(home, { recursive: true });
  });
  // Serves as both `loaded` and `log.write`, so a download begun by `start` counts once, whether
  // it succeeds or fails. An `update` that fails does not count, because it rejects before
  // `loaded` and logs nothing.
  const ended = vi.fn<(...result: string[]) => void>();
  const around = {
    place: { home, ownAddress: 'http://127.0.0.1:1' },
    userAgent: '',
    sources: { countryOf: () => null, ruleSet: () => null },
    loaded: ended,
    log: { write: ended },
  };
  /** Lists whose names differ only in a number have the same URL. */
  const open = async (lists: Record<string, string>, before: Providers | null = null) => {
    // `list2` gets the path `list`, so it shares a file, and thereby a download, with `list`.
    const entries = Object.entries(lists).map(([name, rest]) => {
      const path = name.replace(/\d/, '');
      return `${name}: { type: http, url: 'http://127.0.0.1:${site.port}/${path}', path: ${path}, ${rest} }`;
    });
    const config = readConfig(readDocument(`rule-providers: { ${entries.join()} }`));
    const providers = new Providers(config, around, before);
    await providers.open();
    return providers;
  };
  /** Resolves with the lists that were requested, once these downloads have ended. */
  const downloads = async (count: number) => {
    await vi.waitFor(() => expect(ended).toHaveBeenCalledTimes(count));
    ended.mockClear();
    // Empties the record for the next call. Sorted, because lists requested together arrive in no
    // fixed order.
    return requested.splice(0).toSorted();
  };
  const write = async (name: string, text: string, age: number) => {
    await writeFile(join(home, name), text);
    await utimes(join(home, name), new Date(), new Date(Date.now() - age));
  };
  return { home, open, downloads, write };
}

const list = 'behavior: domain, format: text';
const has = (providers: Providers, host: string, name = 'list') =>
  providers.ruleSet(name)?.matches({ host, source: { host: '127.0.0.1' } } as Subject);

test('lists are downloaded when they are missing or their interval is over, which is a day by default', async () => {
  const { open, downloads, write } = await start(() => 'site.test');
  const lists = {
    hourly: ['interval: 3600', 2 * hour],
    daily: ['interval: 86400', 2 * hour],
    plain: ['interval: 0', 23 * hour],
    plainOld: ['interval: 0', 25 * hour],
    hasty: ['interval: 5', 4 * minute],
    hastyOld: ['interval: 5', 6 * minute],
    endless: ['interval: 1000000000000', 90_000 * hour],
    /** The clock was set back. */
    future: ['interval: 86400', -25 * hour],
  } as const;
  // Intervals under 300 seconds count as 300: 4 minutes (240 s) are too early for `hasty`, 6 (360
  // s) are enough for `hastyOld`. Zero means 86,400 s: 23 hours are 82,800 and 25 are 90,000. The
  // age of `future` loses its sign and counts as 25 hours.
  for (const [name, [, age]] of Object.entries(lists)) await write(name, 'site.test', age);
  const entries = Object.entries(lists).map(([name, [interval]]) => [name, `${list}, ${interval}`]);
  const providers = await open({ ...Object.fromEntries(entries), missing: list });
  providers.start();
  expect(await downloads(5)).toEqual(['future', 'hastyOld', 'hourly', 'missing', 'plainOld']);

  // Moves the clock without firing the interval, so one check follows instead of 1,380. `future`,
  // `missing` and `plainOld` were downloaded 23 hours ago and are not yet due.
  vi.setSystemTime(Date.now() + 23 * hour);
  vi.advanceTimersByTime(minute);
  expect(await downloads(5)).toEqual(['daily', 'hasty', 'hastyOld', 'hourly', 'plain']);
  providers.stop();
  expect(vi.getTimerCount()).toBe(0);
});

test('a missing list is requested each five minutes for as long as its server cannot be reached', async () => {
  let body: string | undefined;
  const { open, downloads } = await start(() => body);
  const providers = await open({ list });
  providers.start();
  onTestFinished(() => providers.stop());
  await downloads(1);
  // Two hours, twice the time after which a missing list would be requested hourly if the server
  // responded with something unreadable.
  for (let i = 0; i < 24; i++) {
    vi.advanceTimersByTime(5 * minute);
    await downloads(1);
  }
  // As a Wi-Fi network does until the user has signed in.
  body = '<html>Sign in</html>';
  for (let i = 0; i < 3; i++) {
    vi.advanceTimersByTime(5 * minute);
    expect(await downloads(1)).toEqual(['list']);
  }
});

test('a list that fails stays in use, and is requested ever more rarely, but each hour (a missing one at first each five minutes), and when the user asks', async () => {
  let body = '<html>Sign in</html>';
  const { home, open, downloads, write } = await start((path) => (path === 'other' ? 'site.test' : body));
  const lists = { list: `${list}, interval: 3600`, missing: list, other: list };
  await write('list', 'site.test', 2 * hour);
  const first = await open(lists);
  first.start();
  expect(await downloads(3)).toEqual(['list', 'missing', 'other']);
  // The failures are handled once the five minutes have passed. At minute 5, both lists have been
  // failing for 5 minutes and wait until 10. At 10, `list` waits 10 more, until 20, but `missing`
  // at most 5, until 15.
  for (const requested of [['list', 'missing'], ['list', 'missing'], ['missing']]) {
    vi.advanceTimersByTime(5 * minute);
    expect(await downloads(requested.length)).toEqual(requested);
  }
  for (let i = 0; i < 8; i++) {
    vi.advanceTimersByTime(hour);
    expect(await downloads(2)).toEqual(['list', 'missing']);
  }
  vi.advanceTimersByTime(5 * minute);
  await first.update('other');
  expect(await downloads(1)).toEqual(['other']);
  first.stop();

  // Users connect again when something is missing.
  const second = await open(lists, first);
  // `missing` is requested in spite of its pause, because a new set-up asks for lists without
  // content. `list` has content and keeps waiting.
  second.start();
  expect(await downloads(1)).toEqual(['missing']);
  await expect(second.update('list')).rejects.toThrow('this is not a list');
  expect(has(second, 'site.test')).toBe(true);
  expect(await readFile(join(home, 'list'), 'utf8')).toBe('site.test');

  body = 'new.test';
  vi.advanceTimersByTime(hour);
  // The first `list` is from the failed `update` above, which `downloads` has not counted.
  expect(await downloads(2)).toEqual(['list', 'list', 'missing']);
  expect(has(second, 'new.test')).toBe(true);
});

test('a list has one download, however long it takes, and whatever set-ups and users do meanwhile', async () => {
  let release = (_list: string) => {};
  const response = new Promise<string>((resolve) => (release = resolve));
  const { open, downloads } = await start(() => response);
  const first = await open({ list });
  first.start();
  vi.advanceTimersByTime(hour);
  const second = await open({ list, list2: `${list}, interval: 3600` }, first);
  second.start();
  const updated = second.update('list');
  release('site.test');
  await updated;
  // Four calls for one request: the download itself, `list` and `list2` of the second set-up, and
  // the update.
  expect(await downloads(4)).toEqual(['list']);
  expect([has(second, 'site.test'), has(second, 'site.test', 'list2')]).toEqual([true, true]);
});

test('a file that the user loads during a download is not replaced by it', async () => {
  let release = (_list: string) => {};
  const response = new Promise<string>((resolve) => (release = resolve));
  const { home, open, downloads, write } = await start(() => response);
  const providers = await open({ list });
  providers.start();
  // `sideLoad` takes over the content but does not write the file.
  await write('list', 'mine.test', 0);
  await providers.sideLoad('list', 'mine.test');
  release('site.test');
  // One call is from `sideLoad`, the other from the download, which ends normally but drops its
  // list because `updatedAt` has changed.
  await downloads(2);
  expect(has(providers, 'mine.test')).toBe(true);
  expect(await readFile(join(home, 'list'), 'utf8')).toBe('mine.test');
});
