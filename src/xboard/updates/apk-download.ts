/** Downloads a newer build to a file, checks its digest on the way and hands it to the installer. */
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex } from '@noble/hashes/utils.js';
import { bridge } from '../../../bridge/client.ts';
import { commonPrint } from '../../common/app-log.ts';
import { appPath } from '../../common/app-path.ts';
import type { Access } from '../../common/atoms.ts';
import { HttpFailure } from '../../common/http/http.ts';
import { SentryBootstrap } from '../crash-reports/reporter.ts';
import { moduleLifetimeProvider } from '../state.ts';
import { createReleaseHttpClient } from '../util/release-http.ts';

export type DownloadResult = 'success' | 'hashMismatch' | 'networkError' | 'installFailed';

interface Download {
  /** In the order to try. */
  urls: readonly string[];
  /** The announced digest, in hexadecimal digits. */
  sha256: string;
  signal: AbortSignal;
  /** In bytes; `total` is 0 when the server does not say. */
  onProgress: (received: number, total: number) => void;
}

/** In milliseconds. A download may pause for long, but a source that never responds must not hide the next one. */
const pauseLimit = 300_000;
const responseLimit = 30_000;

const log = (message: string) => commonPrint.log(`[XbApkDownloader] ${message}`);

export const XbApkDownloader = {
  /** An aborted download ends as 'networkError'. Rejects when the file cannot be written. */
  async download(access: Access, download: Download): Promise<DownloadResult> {
    if (download.urls.length === 0) return 'networkError';
    const expected = download.sha256.toLowerCase();
    if (!/^[\da-f]{64}$/.test(expected)) return 'hashMismatch';

    const signal = AbortSignal.any([download.signal, access.get(moduleLifetimeProvider).signal]);
    const path = `${appPath.temporary}/update/update.apk`;
    await bridge.call('file.delete', path);
    const digest = await fetchFirst(access, { ...download, sha256: expected, signal }, path);
    if (digest === expected && !signal.aborted) return install(path);

    await bridge.call('file.delete', path);
    if (signal.aborted) return 'networkError';
    if (digest === null) {
      const message = `self-update download failed: all ${download.urls.length} source(s) unreachable`;
      SentryBootstrap.reportSwallowed(message, 'self-update download');
      return 'networkError';
    }
    const message = `self-update SHA256 mismatch (expected=${expected} got=${digest})`;
    SentryBootstrap.reportSwallowed(message, 'self-update hash mismatch');
    return 'hashMismatch';
  },
};

/** Returns the expected digest once a source has delivered that file, else the last wrong one; null if there was none. */
async function fetchFirst(access: Access, download: Download, path: string): Promise<string | null> {
  let digest: string | null = null;
  for (const url of download.urls) {
    if (download.signal.aborted) break;
    try {
      digest = await fetchPackage(access, url, download, path);
      if (digest === download.sha256) break;
      log(`SHA256 mismatch: expected=${download.sha256}, got=${digest}`);
    } catch (error) {
      if (!(error instanceof HttpFailure || download.signal.aborted)) throw error;
      log(`source failed: ${url} → ${(error as Error).message}`);
    }
  }
  return digest;
}

async function fetchPackage(access: Access, url: string, { signal, onProgress }: Download, path: string) {
  const unresponsive = new AbortController();
  const timer = setTimeout(() => unresponsive.abort(), responseLimit);
  const response = await createReleaseHttpClient(access, 5000, { idle: pauseLimit })
    .send({ url, signal: AbortSignal.any([signal, unresponsive.signal]) })
    .finally(() => clearTimeout(timer));
  if (!response.ok) {
    await response.cancel();
    throw new HttpFailure(
      'bad-status',
      `The server responded with status ${response.status}`,
      response.status,
    );
  }
  // The length of a compressed body says nothing about the file.
  const total = response.header('content-encoding') ? 0 : Number(response.header('content-length')) || 0;
  const hash = sha256.create();
  let received = 0;
  await response.saveTo(path, {
    onChunk(chunk) {
      hash.update(chunk);
      onProgress((received += chunk.length), total);
    },
  });
  return bytesToHex(hash.digest());
}

async function install(path: string): Promise<DownloadResult> {
  try {
    await bridge.invoke('com.tarnwell.brask/apk_installer', 'installApk', { path });
    return 'success';
  } catch (error) {
    log(`install failed: ${(error as Error).message}`);
    SentryBootstrap.reportSwallowed(error, 'self-update install (android)');
    return 'installFailed';
  }
}
