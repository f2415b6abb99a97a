/*
 * Runs the fetching and caching of bootstrap documents against a test panel and a host whose brand
 * lists the source URLs. `fetchBootstrap` asks the sources and stores what it accepts in the
 * preferences, where `loadLocalBootstrap` finds it again. The tests judge both by the requests the
 * panel saw, the stored values and the tags set for crash reports. Each test starts its own host
 * and stops it at the end.
 */
import { randomBytes } from 'node:crypto';
import { expect, onTestFinished, test, vi } from 'vitest';
import { bootstrapDocument, bootstrapPath } from '../../../sample/documents.ts';
import { startPanel } from '../../../testing/panel/start-panel.ts';
import { freePort } from '../../../testing/servers.ts';
import { connectHost } from '../../../testing/start-host.ts';
import { newStore } from '../../common/atoms.ts';
import { preferences } from '../../native/preferences.ts';
import { SentryBootstrap } from '../crash-reports/reporter.ts';
import { fetchBootstrap, loadLocalBootstrap } from './bootstrap-sources.ts';

const cacheKey = 'xb_bootstrap_cache_v1';
const nextUrlsKey = 'xb_next_bootstrap_urls_v1';
const otherKey = randomBytes(32).toString('base64');

/** Paths are the panel's; whole URLs stay as they are. */
async function setUp(...sources: string[]) {
  const panel = await startPanel();
  const urls = sources.map((source) => new URL(source, panel.url).href);
  // Needs the running panel, whose address is part of the source URLs.
  const host = await connectHost({ brand: { ...panel.brand, BOOTSTRAP_URLS: urls.join() } });
  const setTag = vi.spyOn(SentryBootstrap, 'setTag');
  onTestFinished(async () => {
    vi.restoreAllMocks();
    await Promise.all([host.stop(), panel.stop()]);
  });
  // A tag that was set more than once shows its last value.
  const tags = () => Object.fromEntries(setTag.mock.calls);
  return { panel, store: newStore(), tags, paths: () => panel.requests.map(({ path }) => path) };
}

test('tries each URL in order, repeats only after a network failure, and caches the first good document', async () => {
  const dead = `http://127.0.0.1:${await freePort()}/`;
  const { panel, store, tags, paths } = await setUp(dead, '/404', '/cut', '/404', bootstrapPath, '/unused');
  panel.fail('/cut', 'interrupted');
  expect(await loadLocalBootstrap()).toBeNull();

  const payload = await fetchBootstrap(store);
  expect(payload?.apiEndpoints).toEqual([{ url: panel.url, region: 'unknown' }]);
  // The dead address never reaches the panel. An answer of 404 is final, so '/404' is asked once,
  // and its second entry in the list is skipped. '/cut' breaks off and gets one repeat. After the
  // good document nothing more is asked.
  expect(paths()).toEqual(['/404', '/cut', '/cut', bootstrapPath]);
  expect(await loadLocalBootstrap()).toEqual(payload);
  expect(tags()['bootstrap.envelope_source']).toBe('cache');
});

const documentFor = (key: string) => bootstrapDocument(key, { api: ['https://other.test'] });

function withChangedByte(key: string) {
  const bytes = Buffer.from(documentFor(key).encrypted, 'base64');
  // Flips one bit. AES-GCM authenticates what it decrypts, so this is enough to make it fail.
  bytes[20]! ^= 1;
  // Bare base64 instead of an envelope object. The expected 'decrypt_error' shows that this form
  // is read as well.
  return bytes.toString('base64');
}

// Without a third member the body is refused before any decryption, so no failure tag is set. The
// oversized body is one character above 10 MiB (10,485,761), and since its padding is blanks it is
// still valid JSON: only its size can rule it out.
test.each<[string, (key: string) => unknown, string?]>([
  ['a wrong key', () => documentFor(otherKey), 'decrypt_error'],
  ['a changed byte', withChangedByte, 'decrypt_error'],
  ['a document without endpoints', (key) => bootstrapDocument(key, { api: [] }), 'payload_empty'],
  ['an HTML error page', () => '<html><body><h1>Access denied</h1></body></html>'],
  ['an oversized body', (key) => JSON.stringify(documentFor(key)).padEnd(10 * 2 ** 20 + 1)],
])('%s leaves the cache untouched', async (_name, body, failure) => {
  const { panel, store, tags } = await setUp(bootstrapPath);
  // Fills the cache with a good document, which the bad answer after it must not replace.
  const cached = await fetchBootstrap(store);
  panel.respond(bootstrapPath, 200, body(panel.data.key));
  expect(await fetchBootstrap(store)).toBeNull();
  expect(tags()['bootstrap.decryption_failure']).toBe(failure);
  expect(cached).not.toBeNull();
  expect(await loadLocalBootstrap()).toEqual(cached);
});

test('keeps the https URLs that a document names, and asks them first until a document names none', async () => {
  const { panel, store } = await setUp(bootstrapPath);
  const next = ['http://plain.test/', 'https://next.test/'];
  panel.respond(bootstrapPath, 200, bootstrapDocument(panel.data.key, { api: [panel.url], next }));
  await fetchBootstrap(store);
  // The plain http URL is not kept.
  expect(await preferences.get(nextUrlsKey)).toBe('["https://next.test/"]');

  // Back to the panel's usual document, which names no next URLs.
  panel.recover();
  const log = vi.spyOn(console, 'log');
  await fetchBootstrap(store);
  const hosts = log.mock.calls.map(([line]) => /find (\S+)/.exec(line)?.[1]);
  // The kept URL goes first and is tried twice, because its host cannot be reached. Then the
  // brand's own source answers.
  expect(hosts).toEqual(['https://next.test', 'https://next.test', panel.url]);
  // Removed, not stored as an empty list.
  expect(await preferences.get(nextUrlsKey)).toBeUndefined();
});

test('each unresponsive URL delays the next one by two seconds, and the first good document wins', async () => {
  const { panel, store, paths } = await setUp('/a', '/b', bootstrapPath, '/unused');
  for (const path of ['/a', '/b']) panel.fail(path, 'silent');
  // Only these two are faked, so that the real network traffic goes on while the test moves the
  // clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const fetching = fetchBootstrap(store);
  for (const path of ['/a', '/b']) {
    // The clock may move only once the request is out. At 1999 ms the next URL has not been asked;
    // one more millisecond starts it.
    await panel.arrival(path);
    vi.advanceTimersByTime(1999);
    expect(paths().at(-1)).toBe(path);
    vi.advanceTimersByTime(1);
  }
  expect((await fetching)?.apiEndpoints).toEqual([{ url: panel.url, region: 'unknown' }]);
  // Another full delay passes without a request to '/unused', so the success has ended the
  // sequence.
  vi.advanceTimersByTime(2000);
  expect(paths()).toEqual(['/a', '/b', bootstrapPath]);
});

test('gives up after 30 seconds', async () => {
  const { panel, store, paths } = await setUp('/slow', bootstrapPath);
  panel.fail('/slow', 'silent');
  const limit = new AbortController();
  // Puts a signal in the test's hands in place of the real timeout, so it need not wait 30
  // seconds. The last line checks the length that was asked for, and that the second source was
  // not tried after the abort.
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(limit.signal);
  const fetching = fetchBootstrap(store);
  await panel.arrival('/slow');
  limit.abort();
  expect(await fetching).toBeNull();
  expect([timeout.mock.calls, paths()]).toEqual([[[30_000]], ['/slow']]);
});

// The first cache is well formed but cannot be decrypted with this brand's key; the second breaks
// off in the middle of its JSON.
test.each([
  ['is under an earlier key', JSON.stringify(documentFor(otherKey))],
  ['is corrupt', '{"encrypted":'],
])('a cache that %s is removed, and the shipped document is used', async (_name, cache) => {
  const host = await connectHost({ brand: 'sample' });
  onTestFinished(() => host.stop());
  await preferences.set(cacheKey, cache);
  expect((await loadLocalBootstrap())?.apiEndpoints[0]?.url).toBe(host.facts.brand?.API_URL);
  // The useless entry is gone, so the next start does not stumble over it again.
  expect(await preferences.get(cacheKey)).toBeUndefined();
});
