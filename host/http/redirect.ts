/** Builds the request that follows a redirect, without leaking credentials to another origin. */
import { HttpRequest } from '../../bridge/contract.ts';

const secretHeaders = new Set(['authorization', 'cookie', 'proxy-authorization', 'host']);

/**
 * Returns the next request, or null if the response is final: not a redirect, one to an invalid URL, or one that the body
 * must not follow.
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
  if (!becomesGet && !mayBodyFollow(request, from, url)) return null;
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

/**
 * A body may hold a password, so it stays on its server. A file is an upload, which the server may have stored elsewhere.
 * Nothing that was encrypted is sent on in the clear.
 */
function mayBodyFollow({ body, bodyFile }: HttpRequest, from: URL, to: URL): boolean {
  if (from.origin === to.origin || (body === null && bodyFile === null)) return true;
  if (from.protocol === 'https:' && to.protocol !== 'https:') return false;
  return bodyFile !== null || isUpgrade(from, to);
}

/** From http to https on the same server, with the default ports. */
const isUpgrade = (from: URL, to: URL) =>
  to.protocol === 'https:' && to.hostname === from.hostname && to.port === '' && from.port === '';
