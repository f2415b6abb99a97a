/** Where the bootstrap document comes from: the last good copy, the copy shipped with the app, or the network. */
import { host } from '../../../bridge/client.ts';
import type { Access } from '../../common/atoms.ts';
import { HttpFailure, type HttpFailureKind } from '../../common/http/http.ts';
import { preferences } from '../../native/preferences.ts';
import { xboardConfig } from '../config.ts';
import { SentryBootstrap } from '../crash-reports/reporter.ts';
import { moduleLifetimeProvider } from '../state.ts';
import { jsonObject } from '../util/json.ts';
import { createReleaseHttpClient } from '../util/release-http.ts';
import { decryptEnvelope, type BootstrapPayload } from './bootstrap-document.ts';
import { parseBootstrapBody, type BootstrapEnvelope, type DecryptFailure } from './envelope.ts';

const cacheKey = 'xb_bootstrap_cache_v1';
const nextUrlsKey = 'xb_next_bootstrap_urls_v1';

const requestTimeout = 5000;
/** No further URL is tried after this time. A download that has begun may finish. */
const fetchBudget = 30_000;
const maxBodyLength = 10 * 1024 * 1024;
const retriedFailures: readonly HttpFailureKind[] = [
  'unreachable',
  'connect-timeout',
  'send-timeout',
  'idle-timeout',
  'interrupted',
];

/** The cached document, else the one shipped with the app. Never rejects, and never uses the network. */
export async function loadLocalBootstrap(): Promise<BootstrapPayload | null> {
  const cached = await readCache();
  const payload = cached ?? (await readFallback());
  SentryBootstrap.setTag('bootstrap.envelope_source', cached ? 'cache' : payload ? 'fallback_asset' : 'none');
  return payload;
}

async function readCache(): Promise<BootstrapPayload | null> {
  const stored = await readPreference(cacheKey);
  if (stored === undefined) return null;
  const payload = await openStored(stored);
  // Corrupt, or encrypted with an earlier key: it will never work again.
  if (!payload) await writePreference(cacheKey, null);
  return payload;
}

async function readFallback(): Promise<BootstrapPayload | null> {
  try {
    const path = `/flavors/${xboardConfig().flavorId}/assets/fallback.bin`;
    return await openStored(await (await fetch(host.address.address + path)).text());
  } catch {
    return null;
  }
}

async function openStored(json: unknown): Promise<BootstrapPayload | null> {
  const { schema_version: schemaVersion, encrypted } = jsonObject(json) ?? {};
  if (typeof schemaVersion !== 'number' || typeof encrypted !== 'string') return null;
  const result = await decryptEnvelope(xboardConfig().bootstrapKey, { schemaVersion, encrypted });
  return result.ok ? result.value : null;
}

/** Downloads and caches the first usable document. Null when there is none; the cache then stays as it is. */
export async function fetchBootstrap(access: Access): Promise<BootstrapPayload | null> {
  const { signal } = access.get(moduleLifetimeProvider);
  const urls = new Set([...(await readNextUrls()), ...xboardConfig().bootstrapUrls]);
  const deadline = performance.now() + fetchBudget;
  let failure: DecryptFailure | null = null;
  for (const url of urls) {
    if (signal.aborted || performance.now() > deadline) break;
    const body = await download(access, url, signal);
    const found = body && parseBootstrapBody(body);
    if (!found) continue;
    const result = await decryptEnvelope(xboardConfig().bootstrapKey, found.envelope);
    if (!result.ok) {
      failure = result.error;
      continue;
    }
    SentryBootstrap.setTag('bootstrap.envelope_source', 'remote');
    SentryBootstrap.setTag('bootstrap.stage', 'remote_fetched');
    SentryBootstrap.setTag('bootstrap.parse_path', found.path);
    await save(found.envelope, result.value);
    return result.value;
  }
  if (failure) SentryBootstrap.setTag('bootstrap.decryption_failure', failure);
  return null;
}

async function download(access: Access, url: string, signal: AbortSignal): Promise<Uint8Array | null> {
  const attempt = async () => {
    const response = await createReleaseHttpClient(access, requestTimeout).send({ url, signal });
    if (response.ok) return response.bytes(maxBodyLength);
    await response.cancel();
    return null;
  };
  const isRetried = (error: unknown) => error instanceof HttpFailure && retriedFailures.includes(error.kind);
  return attempt()
    .catch((error: unknown) => (isRetried(error) ? attempt() : null))
    .catch(() => null);
}

async function save({ schemaVersion, encrypted }: BootstrapEnvelope, payload: BootstrapPayload) {
  const nextUrls = httpsUrls(payload.nextBootstrapUrls);
  await Promise.all([
    writePreference(cacheKey, JSON.stringify({ schema_version: schemaVersion, encrypted })),
    writePreference(nextUrlsKey, nextUrls.length > 0 ? JSON.stringify(nextUrls) : null),
  ]);
}

async function readNextUrls(): Promise<string[]> {
  try {
    return httpsUrls(JSON.parse(String(await readPreference(nextUrlsKey))));
  } catch {
    return [];
  }
}

const httpsUrls = (list: unknown): string[] =>
  Array.isArray(list) ? list.filter((url) => typeof url === 'string' && url.startsWith('https://')) : [];

// The module works without its cache, so failures of the store are ignored.
const readPreference = (key: string) => preferences.get(key).catch(() => undefined);
const writePreference = (key: string, value: string | null) => preferences.set(key, value).catch(() => {});
