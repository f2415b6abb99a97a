/** Where the bootstrap document comes from: the last good copy, the copy shipped with the app, or the network. */
import { host } from '../../../bridge/client.ts';
import type { Access } from '../../common/atoms.ts';
import { HttpFailure, type HttpFailureKind } from '../../common/http/http.ts';
import { logOnDevice } from '../../native/device-log.ts';
import { preferences } from '../../native/preferences.ts';
import { xboardConfig } from '../config.ts';
import { SentryBootstrap } from '../crash-reports/reporter.ts';
import { moduleLifetimeProvider } from '../state.ts';
import { firstToSucceed } from '../util/first-to-succeed.ts';
import { jsonObject } from '../util/json.ts';
import { createReleaseHttpClient } from '../util/release-http.ts';
import { decryptEnvelope, type BootstrapPayload } from './bootstrap-document.ts';
import { parseBootstrapBody, type BootstrapEnvelope, type DecryptFailure } from './envelope.ts';

const cacheKey = 'xb_bootstrap_cache_v1';
const nextUrlsKey = 'xb_next_bootstrap_urls_v1';

/** All in milliseconds. */
const stepTimeout = 5000;
const trickleTimeout = 10_000;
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
  const urls = new Set([...(await readNextUrls()), ...xboardConfig().bootstrapUrls]);
  const { signal } = access.get(moduleLifetimeProvider);
  let failure: DecryptFailure | null = null;
  const fetchDocument = async (url: string, wanted: AbortSignal) => {
    const found = parseBootstrapBody(await download(access, url, wanted));
    if (!found) throw unusable(url, 'no envelope found');
    const result = await decryptEnvelope(xboardConfig().bootstrapKey, found.envelope);
    if (result.ok) return { ...found, payload: result.value };
    failure = result.error;
    throw unusable(url, failure);
  };
  try {
    const until = AbortSignal.any([signal, AbortSignal.timeout(fetchBudget)]);
    const { envelope, path, payload } = await firstToSucceed([...urls], fetchDocument, until);
    SentryBootstrap.setTag('bootstrap.envelope_source', 'remote');
    SentryBootstrap.setTag('bootstrap.stage', 'remote_fetched');
    SentryBootstrap.setTag('bootstrap.parse_path', path);
    await save(envelope, payload);
    return payload;
  } catch {
    if (failure) SentryBootstrap.setTag('bootstrap.decryption_failure', failure);
    return null;
  }
}

function unusable(url: string, reason: string): Error {
  const message = `The bootstrap document from ${url} cannot be used (${reason})`;
  logOnDevice(message);
  return new Error(message);
}

/** Tries a second time after a network failure. */
async function download(access: Access, url: string, signal: AbortSignal): Promise<Uint8Array> {
  const attempt = async () => {
    const http = createReleaseHttpClient(access, stepTimeout, { trickle: trickleTimeout });
    const response = await http.send({ url, signal });
    if (response.ok) return response.bytes(maxBodyLength);
    await response.cancel();
    throw new Error(`The server responded with status ${response.status}`);
  };
  return attempt().catch((error: unknown) => {
    if (error instanceof HttpFailure && retriedFailures.includes(error.kind)) return attempt();
    throw error;
  });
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
