/** An HTTP request followed through its redirects, with the answer unpacked. */
import { pipeline, type Readable } from 'node:stream';
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib';
import { BridgeError, type HttpHead, type HttpRequest } from '../../bridge/contract.ts';
import type { Exchange } from './exchange.ts';
import { redirected } from './redirect.ts';
import { bodyOf } from './request-body.ts';

const mostRedirects = 10;

export interface Fetching {
  /** Holds the file that a request sends. */
  home: string;
  /** Origin of the host's own server. */
  ownAddress: string;
  signal: AbortSignal;
}

export interface FetchedAnswer {
  head: HttpHead;
  body: AsyncIterable<Uint8Array>;
}

/** Error messages name the server only, because the rest of an address may hold a secret. */
export async function fetchAnswer(
  first: HttpRequest,
  { home, ownAddress, signal }: Fetching,
): Promise<FetchedAnswer> {
  // The HTTP client takes longer to load than all the rest of the host.
  const { exchange } = await import('./exchange.ts');
  let request = first;
  for (let redirects = 0; ; redirects++) {
    const url = allowedAddress(request.url, ownAddress);
    const answer = await exchange(request, url, await bodyOf(request, home), signal).catch(
      (error: unknown) => {
        throw redirects > 0 ? sentBefore(error) : error;
      },
    );
    const { status, headers } = answer;
    const next = request.followRedirects ? redirected(request, status, headers) : null;
    if (!next) return { head: { status, url: url.href, headers }, body: unpacked(answer, request.method) };
    answer.body.destroy();
    if (redirects === mostRedirects)
      throw new BridgeError('failed', `${url.hostname} redirects again and again`);
    request = next;
  }
}

/** Addresses come from subscriptions and pages of others. They may not reach into this host, which trusts its own page. */
function allowedAddress(address: string, ownAddress: string): URL {
  const url = URL.canParse(address) ? new URL(address) : null;
  if (!url || !/^https?:$/.test(url.protocol))
    throw new BridgeError('bad-argument', 'Only http and https addresses can be fetched');
  if (url.origin === ownAddress) throw new BridgeError('forbidden', 'This address is the phone itself');
  return url;
}

/** After a redirect the first server has already done its part, whatever becomes of the second. */
function sentBefore(error: unknown): unknown {
  return error instanceof BridgeError && /^(unreachable|connect-timeout)$/.test(error.code)
    ? new BridgeError('broken-off', error.message)
    : error;
}

const unpackers = new Map([
  ['gzip', createGunzip],
  ['x-gzip', createGunzip],
  ['deflate', createInflate],
  ['br', createBrotliDecompress],
]);

async function* unpacked({ status, headers, body }: Exchange, method: string): AsyncGenerator<Uint8Array> {
  const header = (name: string) => headers.find(([each]) => each === name)?.[1].toLowerCase() ?? '';
  const isEmpty = method === 'HEAD' || status === 204 || status === 304 || header('content-length') === '0';
  const unpack = isEmpty ? undefined : unpackers.get(header('content-encoding'));
  // The error, if there is one, reaches the reader of the last stream.
  const content: Readable = unpack ? pipeline(body, unpack(), () => {}) : body;
  try {
    for await (const chunk of content) yield chunk as Uint8Array;
  } catch (error) {
    if (error instanceof BridgeError) throw error;
    throw new BridgeError('broken-off', `The answer cannot be unpacked: ${(error as Error).message}`);
  }
}
