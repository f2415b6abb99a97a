/** Sends an HTTP request, follows its redirects and decompresses the response. */
import { pipeline, type Readable } from 'node:stream';
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib';
import { BridgeError, type HttpHead, type HttpRequest } from '../../bridge/contract.ts';
import type { Exchange } from './exchange.ts';
import { redirected } from './redirect.ts';
import { bodyOf } from './request-body.ts';

const maxRedirects = 10;

export interface Fetching {
  /** The home folder, which a request's `bodyFile` must be in. */
  home: string;
  /** Origin of the host's own server. */
  ownAddress: string;
  signal: AbortSignal;
}

export interface FetchedResponse {
  head: HttpHead;
  body: AsyncIterable<Uint8Array>;
}

/** Error messages contain only the host name, because the rest of a URL may contain a secret. */
export async function fetchResponse(
  first: HttpRequest,
  { home, ownAddress, signal }: Fetching,
): Promise<FetchedResponse> {
  // The HTTP client takes longer to load than all the rest of the host.
  const { exchange } = await import('./exchange.ts');
  const started = performance.now();
  let request = first;
  for (let redirects = 0; ; redirects++) {
    const url = allowedUrl(request.url, ownAddress);
    const response = await exchange(request, url, await bodyOf(request, home), { signal, started }).catch(
      (error: unknown) => {
        throw redirects > 0 ? sentBefore(error) : error;
      },
    );
    const { status, headers } = response;
    const next = request.followRedirects ? redirected(request, status, headers) : null;
    if (!next)
      return { head: { status, url: url.href, headers }, body: decompressed(response, request.method) };
    response.body.destroy();
    if (redirects === maxRedirects)
      throw new BridgeError('failed', `${url.hostname} redirects too many times`);
    request = next;
  }
}

/** URLs come from untrusted subscriptions and pages, so they must not reach the host's own server (SSRF). */
function allowedUrl(address: string, ownAddress: string): URL {
  const url = URL.canParse(address) ? new URL(address) : null;
  if (!url || !/^https?:$/.test(url.protocol))
    throw new BridgeError('bad-argument', 'Only http and https URLs can be fetched');
  if (url.origin === ownAddress) throw new BridgeError('forbidden', 'This URL points to the host itself');
  return url;
}

/** After a redirect the request has already reached a server, so it must not be reported as never sent. */
function sentBefore(error: unknown): unknown {
  return error instanceof BridgeError && /^(unreachable|connect-timeout)$/.test(error.code)
    ? new BridgeError('interrupted', error.message)
    : error;
}

const decompressors = new Map([
  ['gzip', createGunzip],
  ['x-gzip', createGunzip],
  ['deflate', createInflate],
  ['br', createBrotliDecompress],
]);

async function* decompressed(
  { status, headers, body }: Exchange,
  method: string,
): AsyncGenerator<Uint8Array> {
  const header = (name: string) => headers.find(([each]) => each === name)?.[1].toLowerCase() ?? '';
  const isEmpty = method === 'HEAD' || status === 204 || status === 304 || header('content-length') === '0';
  const decompress = isEmpty ? undefined : decompressors.get(header('content-encoding'));
  // Any error is passed on to the reader of the last stream.
  const content: Readable = decompress ? pipeline(body, decompress(), () => {}) : body;
  try {
    for await (const chunk of content) yield chunk as Uint8Array;
  } catch (error) {
    if (error instanceof BridgeError) throw error;
    throw new BridgeError('interrupted', `The response cannot be decompressed: ${(error as Error).message}`);
  }
}
