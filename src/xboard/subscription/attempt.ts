/** One request for the encrypted subscription: its URL, and what its response means. */
import type { Access } from '../../common/atoms.ts';
import { HttpFailure } from '../../common/http/http.ts';
import { nextFrame } from '../../common/timing.ts';
import { logOnDevice } from '../../native/device-log.ts';
import { runTask } from '../../tasks/run-task.ts';
import { xboardConfig } from '../config.ts';
import { decryptRaw, parseBootstrapBody, readErrorCode } from '../endpoints/envelope.ts';
import { createEndpointHttpClient } from '../util/release-http.ts';

/** From the most to the least informative: of several failures, a download reports the first in this list. */
export const failures = [
  'unauthorized',
  'subscriptionExpired',
  'noActivePlan',
  'trafficExhausted',
  'serverNotConfigured',
  'noSubscribeUrl',
  'network',
  'decryptFailed',
  'tooLarge',
  'unknown',
] as const;
export type EncryptedSubscriptionFailure = (typeof failures)[number];

const failureByCode = new Map<number | null, EncryptedSubscriptionFailure>([
  [40301, 'unauthorized'],
  [40302, 'unauthorized'],
  [40303, 'unauthorized'],
  [40304, 'subscriptionExpired'],
  [40305, 'noActivePlan'],
  [40307, 'trafficExhausted'],
  [50001, 'serverNotConfigured'],
]);

const encryptionLabel = 'lumvane-subscription-1';
const maxBodySize = 16 * 1024 * 1024;
const timeouts = { idle: 5000, trickle: 10_000 };

const parseUrl = (text: string) => {
  const url = URL.canParse(text) ? new URL(text) : null;
  return url?.host ? url : null;
};

/** Inserts "encrypted" before the last path segment. An endpoint replaces the host, and the scheme and port if it has them. */
export function encryptedSubscriptionUrl(subscribeUrl: string, endpointUrl = ''): string | null {
  const url = parseUrl(subscribeUrl.trim());
  const segments = url?.pathname.split('/').filter(Boolean) ?? [];
  if (!url || segments.length === 0) return null;
  url.pathname = segments.toSpliced(-1, 0, 'encrypted').join('/');

  const absolute = endpointUrl.trim().replace(/^(?=\/\/)/, url.protocol);
  const endpoint = parseUrl(absolute);
  if (endpoint) {
    // `URL` hides a port that is its scheme's default, even when it was written out.
    const hasPort = /^[^/]*\/\/[^/?#]*:\d+(?:[/?#]|$)/.test(absolute);
    const port = hasPort ? endpoint.port : url.port;
    Object.assign(url, { protocol: endpoint.protocol, hostname: endpoint.hostname, port });
  }
  return url.href;
}

/** Returns the decrypted configuration or the failure. */
export async function fetchCandidate(
  access: Access,
  url: string,
  signal: AbortSignal,
): Promise<Uint8Array | EncryptedSubscriptionFailure> {
  const body = await fetchBody(access, url, signal);
  if (typeof body === 'string') return body;
  // Each step copies the whole body, so with a large one the screen gets a frame in between.
  const isLarge = body.length > 256 * 1024;
  if (isLarge) await nextFrame();
  const encrypted = parseBootstrapBody(body)?.envelope.encrypted ?? '';
  if (isLarge) await nextFrame();
  const { subscriptionKey, bootstrapKey } = xboardConfig();
  const plain = await decryptRaw(subscriptionKey ?? bootstrapKey, encryptionLabel, encrypted);
  if (!plain.ok) {
    const failure = unusable(url, plain.error);
    // A page instead of an envelope is probably the login page of a Wi-Fi, so another try may succeed.
    return encrypted ? failure : 'network';
  }
  if (isLarge) await nextFrame();
  return (await runTask('hasProxies', plain.value)) ? plain.value : unusable(url, 'no proxies');
}

function unusable(url: string, reason: string): 'decryptFailed' {
  logOnDevice(`The subscription from ${url} cannot be used (${reason})`);
  return 'decryptFailed';
}

async function fetchBody(access: Access, url: string, signal: AbortSignal) {
  try {
    const response = await createEndpointHttpClient(access, timeouts).send({ url, signal });
    const body = await response.bytes(maxBodySize);
    return response.ok ? body : failureOf(response.status, body);
  } catch (error) {
    return error instanceof HttpFailure && error.kind === 'too-large' ? 'tooLarge' : 'network';
  }
}

function failureOf(status: number, body: Uint8Array): EncryptedSubscriptionFailure {
  // Without a known code these statuses come from a server in front of the panel, so another try may succeed.
  const isTransient = status >= 500 || [401, 403, 404, 429].includes(status);
  return failureByCode.get(readErrorCode(body)) ?? (isTransient ? 'network' : 'unknown');
}
