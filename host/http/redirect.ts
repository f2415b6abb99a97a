/** Builds the request that follows a redirect, without leaking credentials to another origin. */
import { HttpRequest } from '../../bridge/contract.ts';

const secretHeaders = new Set(['authorization', 'cookie', 'proxy-authorization', 'host']);

/**
 * Returns the next request, or null if the response is final: not a redirect, one to an invalid URL, or one that would
 * send the body to another server. The body of a login holds the password.
 */
export function redirected(
  request: HttpRequest,
  status: number,
  headers: readonly (readonly [name: string, value: string])[],
): HttpRequest | null {
  const location = headers.find(([name]) => name === 'location')?.[1];
  if (location === undefined || ![301, 302, 303, 307, 308].includes(status)) return null;
  const from = new URL(request.url);
  // Header values are decoded as Latin-1; reinterpret the bytes as UTF-8.
  const target = Buffer.from(location, 'latin1').toString();
  if (!URL.canParse(target, from.href)) return null;
  const url = new URL(target, from);
  const becomesGet =
    (status === 303 && request.method !== 'HEAD') || (status < 303 && request.method === 'POST');
  const hasBody = request.body !== null || request.bodyFile !== null;
  if (hasBody && !becomesGet && url.origin !== from.origin && !isUpgrade(from, url)) return null;
  const keeps = ([name = '', value = '']: readonly string[]) =>
    // A digest names the URL it was made for, and servers reject it at any other.
    !(/^authorization$/i.test(name) && /^digest /i.test(value)) &&
    (url.origin === from.origin || !secretHeaders.has(name.toLowerCase())) &&
    !(becomesGet && /^content-/i.test(name));
  return HttpRequest({
    ...request,
    url: url.href,
    headers: request.headers.filter(keeps),
    ...(becomesGet && { method: 'GET', body: null, bodyFile: null }),
  });
}

/** From http to https on the same server, with the default ports. */
const isUpgrade = (from: URL, to: URL) =>
  to.protocol === 'https:' && to.hostname === from.hostname && to.port === '' && from.port === '';
