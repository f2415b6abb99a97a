/** HTTP requests of the app, sent from here because a page may neither choose a proxy nor read other sites' answers. */
import { pipeline, type Readable } from 'node:stream';
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib';
import { BridgeError, type HttpHead, type HttpRequest } from '../../bridge/contract.ts';
import type { Handlers, Phone } from '../handlers.ts';
import { exchange, type Exchange } from './exchange.ts';
import { redirected } from './redirect.ts';
import { bodyOf } from './request-body.ts';

const mostRedirects = 10;

export function httpCalls(phone: Phone): Pick<Handlers, 'http.fetch'> {
  return {
    async *'http.fetch'(first, signal) {
      let request: HttpRequest | null = first;
      for (let redirects = 0; request; redirects++) {
        const url = allowedAddress(request.url, phone);
        const body = await bodyOf(request, phone.home);
        const answer: Exchange = await exchange(request, url, body, signal).catch((error: unknown) => {
          throw redirects > 0 ? sentBefore(error) : error;
        });
        const next: HttpRequest | null = request.followRedirects
          ? redirected(request, answer.status, answer.headers)
          : null;
        if (next) {
          answer.body.destroy();
          if (redirects === mostRedirects)
            throw new BridgeError('failed', `${url.hostname} redirects again and again`);
        } else {
          yield { status: answer.status, url: url.href, headers: answer.headers } satisfies HttpHead;
          yield* unpacked(answer, request.method);
        }
        request = next;
      }
    },
  };
}

/** Addresses come from subscriptions and pages of others. They may not reach into this host, which trusts its own page. */
function allowedAddress(address: string, phone: Phone): URL {
  const url = URL.canParse(address) ? new URL(address) : null;
  if (!url || !/^https?:$/.test(url.protocol))
    throw new BridgeError('bad-argument', 'Only http and https addresses can be fetched');
  if (url.origin === phone.address()) throw new BridgeError('forbidden', 'This address is the phone itself');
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
