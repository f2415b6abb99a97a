/** The decrypted bootstrap document: which panel and subscription endpoints to use, and where the next document is. */
import { isObject } from '../../panelkit/http/json.ts';
import { decryptRaw, type BootstrapEnvelope, type Decrypted } from './envelope.ts';

export interface BootstrapEndpoint {
  /** Never empty, and without a trailing slash. */
  readonly url: string;
  readonly region: 'cn' | 'overseas' | 'unknown';
}

/** Has at least one endpoint of each kind. */
export interface BootstrapPayload {
  readonly apiEndpoints: readonly BootstrapEndpoint[];
  readonly subscriptionEndpoints: readonly BootstrapEndpoint[];
  readonly nextBootstrapUrls: readonly string[];
}

/** The brand's server encrypts with the same label. */
const label = 'lumvane-bootstrap-1';

export async function decryptEnvelope(
  key: Uint8Array<ArrayBuffer> | null,
  { schemaVersion, encrypted }: BootstrapEnvelope,
): Promise<Decrypted<BootstrapPayload>> {
  if (schemaVersion < 1) return { ok: false, error: 'schema_incompatible' };
  const plain = await decryptRaw(key, label, encrypted);
  if (!plain.ok) return plain;
  try {
    const value = payloadOf(JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(plain.value)));
    const isUsable = value.apiEndpoints.length > 0 && value.subscriptionEndpoints.length > 0;
    return isUsable ? { ok: true, value } : { ok: false, error: 'payload_empty' };
  } catch {
    return { ok: false, error: 'payload_parse_error' };
  }
}

/** Throws when a member has the wrong type. */
function payloadOf(json: unknown): BootstrapPayload {
  if (!isObject(json)) throw new TypeError('Expected an object');
  const next = json.next_bootstrap_urls ?? [];
  if (!Array.isArray(next)) throw new TypeError('Expected a list');
  return {
    apiEndpoints: endpointsOf(json.api_endpoints),
    subscriptionEndpoints: endpointsOf(json.subscription_endpoints),
    nextBootstrapUrls: next.map((url) => asString(url).trim()).filter((url) => url !== ''),
  };
}

const endpointsOf = (json: unknown) =>
  Array.isArray(json) ? json.map(endpointOf).filter(({ url }) => url !== '') : [];

function endpointOf(json: unknown): BootstrapEndpoint {
  const fields = isObject(json) ? json : { url: typeof json === 'string' ? json : '' };
  const region = asString(fields.region ?? '').toLowerCase();
  return {
    url: normalizeBaseUrl(asString(fields.url)),
    region: region === 'cn' || region === 'overseas' ? region : 'unknown',
  };
}

function asString(json: unknown): string {
  if (typeof json !== 'string') throw new TypeError('Expected a string');
  return json;
}

/** The form in which base URLs are compared: trimmed, and without trailing slashes other than those of "://". */
export function normalizeBaseUrl(text: string): string {
  const url = text.trim();
  const shortest = url.includes('://') ? url.indexOf('://') + 3 : 0;
  let end = url.length;
  while (end > shortest && url[end - 1] === '/') end -= 1;
  return url.slice(0, end);
}
