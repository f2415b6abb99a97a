/** Which requests carry the token, and which responses end the session. */
import { AuthException, NetworkException } from '../exceptions.ts';
import type { Credentials, TokenManager } from '../token-manager.ts';

const publicPaths = [
  '/api/v1/passport/auth/login',
  '/api/v1/passport/auth/register',
  '/api/v1/passport/comm/sendEmailVerify',
  '/api/v1/passport/auth/forget',
  '/api/v1/guest/comm/config',
  '/api/v1/guest/app/version',
  '/api/v1/guest/share/url',
];

export function isPublicPath(path: string): boolean {
  return publicPaths.some((each) => path.startsWith(each) && /^($|[?/])/.test(path.slice(each.length)));
}

/**
 * The credentials for a request; null for a public path. A retry must belong to the same session as the first attempt.
 */
export async function authorize(
  tokens: TokenManager,
  path: string,
  first: Credentials | null,
): Promise<Credentials | null> {
  if (isPublicPath(path)) return null;
  const credentials = await tokens.credentials();
  checkSession(tokens, first);
  return credentials;
}

export const bearerHeader = (credentials: Credentials | null): [string, string][] =>
  credentials?.token ? [['Authorization', `Bearer ${credentials.token}`]] : [];

/** Discards the response to an older session's request. Not marked `neverSent`, so that nobody retries it. */
export function checkSession(tokens: TokenManager, credentials: Credentials | null): void {
  if (credentials && credentials.revision !== tokens.session.revision)
    throw new NetworkException('Request belongs to a replaced authentication session', {
      failure: 'cancelled',
    });
}

/**
 * A redirect to another origin drops the token and may turn a POST into a GET, so a rejection from there says nothing
 * about the login or the request. The endpoint has moved, and the caller should fail over.
 */
export function checkOrigin(
  requestUrl: string,
  response: { url: string; status: number },
  credentials: Credentials | null,
): void {
  const isAffected = Boolean(credentials?.token) || [401, 403, 404, 405].includes(response.status);
  if (isAffected && new URL(response.url).origin !== new URL(requestUrl).origin)
    throw new NetworkException('The panel redirected to another origin', { statusCode: response.status });
}

/** Returns whether this failure ended the session. */
export async function endExpiredSession(
  tokens: TokenManager,
  credentials: Credentials | null,
  error: unknown,
): Promise<boolean> {
  return credentials !== null && error instanceof AuthException && tokens.expireSession(credentials.revision);
}
