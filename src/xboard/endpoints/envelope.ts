/** Finds the encrypted envelope in whatever a download returned (JSON, JSONP, HTML, bare base64) and decrypts it. */
import { AesGcm, base64Bytes, minSealedLength } from '../util/encryption.ts';
import { jsonObject } from '../util/json.ts';

export interface BootstrapEnvelope {
  readonly schemaVersion: number;
  /** Base64 of nonce, ciphertext and tag. */
  readonly encrypted: string;
}

/** The values are those of the crash-report tag. */
export type DecryptFailure =
  | 'schema_incompatible'
  | 'malformed_ciphertext'
  | 'decrypt_error'
  | 'payload_parse_error'
  | 'payload_empty'
  | 'no_key';

export type Decrypted<T> = { ok: true; value: T } | { ok: false; error: DecryptFailure };

/** `label` is the associated data, which keeps one kind of document from passing for another. */
export async function decryptRaw(
  key: Uint8Array<ArrayBuffer> | null,
  label: string,
  encrypted: string,
): Promise<Decrypted<Uint8Array<ArrayBuffer>>> {
  if (key?.length !== 32) return { ok: false, error: 'no_key' };
  const sealed = sealedBytes(standardAlphabet(encrypted.trim()));
  if (!sealed) return { ok: false, error: 'malformed_ciphertext' };
  try {
    return { ok: true, value: await AesGcm.open(key, sealed, label) };
  } catch {
    return { ok: false, error: 'decrypt_error' };
  }
}

const standardAlphabet = (base64: string) => base64.replaceAll('-', '+').replaceAll('_', '/');

function sealedBytes(base64: string): Uint8Array<ArrayBuffer> | null {
  const bytes = base64Bytes(base64);
  return bytes && bytes.length >= minSealedLength ? bytes : null;
}

/** Tried in this order. They run on megabytes that nobody has authenticated, so each must take linear time. */
const parsers = [
  ['json_envelope', fromJson],
  ['jsonp_wrapped', (text) => fromJson(jsonpArgument(text))],
  ['html_wrapped', (text) => fromBase64(htmlContent(text))],
  ['raw_base64', fromBase64],
  ['quoted_base64', (text) => (text[0] === '"' && text.endsWith('"') ? fromBase64(text.slice(1, -1)) : null)],
] as const satisfies [string, (text: string) => BootstrapEnvelope | null][];

export function parseBootstrapBody(body: Uint8Array) {
  const text = decodeText(body).trim();
  for (const [path, parse] of parsers) {
    const envelope = parse(text);
    if (envelope) return { envelope, path };
  }
  return null;
}

/** UTF-8, unless a byte-order mark says UTF-16. The decoder drops the mark. */
function decodeText(bytes: Uint8Array): string {
  const mark = ((bytes[0] ?? 0) << 8) | (bytes[1] ?? 0);
  if (mark !== 0xfffe && mark !== 0xfeff) return new TextDecoder().decode(bytes);
  const wholePairs = bytes.subarray(0, bytes.length - (bytes.length % 2));
  return new TextDecoder(mark === 0xfffe ? 'utf-16le' : 'utf-16be').decode(wholePairs);
}

const ciphertextKey = /^(encrypted|payload|data|cipher|ciphertext)$/i;
const versionKey = /^(schema_version|schemaversion|version|v)$/i;

function fromJson(text: string): BootstrapEnvelope | null {
  const members = Object.entries(jsonObject(text) ?? {});
  const first = (name: RegExp, ...types: string[]) =>
    members.find(([key, value]) => name.test(key) && types.includes(typeof value))?.[1];
  const encrypted = first(ciphertextKey, 'string') as string | undefined;
  if (!encrypted) return null;
  return { schemaVersion: integerOf(first(versionKey, 'number', 'string')) ?? 1, encrypted };
}

function integerOf(value: unknown): number | null {
  if (typeof value === 'number') return Math.trunc(value);
  return typeof value === 'string' && /^[+-]?\d+$/.test(value.trim()) ? Number(value) : null;
}

function fromBase64(text: string): BootstrapEnvelope | null {
  const compact = standardAlphabet(text.replace(/\s+/g, ''));
  const encrypted = compact.padEnd(Math.ceil(compact.length / 4) * 4, '=');
  return sealedBytes(encrypted) && { schemaVersion: 1, encrypted };
}

/** The argument in `callback(…);`, or the empty string. */
function jsonpArgument(text: string): string {
  const start = /^[\w$]+\s*\(/.exec(text)?.[0].length;
  const end = text.lastIndexOf(')');
  return start && /^\)[\s;]*$/.test(text.slice(end)) ? text.slice(start, end).trim() : '';
}

/** The content of the first element that may hold the document, else the page without its tags. */
function htmlContent(text: string): string {
  const end = text.lastIndexOf('>') + 1;
  if (end === 0 || !text.includes('<')) return '';
  for (const tag of ['pre', 'code', 'body', 'p']) {
    const content = elementContent(text, tag).trim();
    if (content) return content;
  }
  // Past the last ">" the pattern would scan to the end of the text from every "<".
  return text.slice(0, end).replace(/<[^>]+>/g, ' ') + text.slice(end);
}

function elementContent(html: string, tag: string): string {
  const opening = html.search(new RegExp(`<${tag}`, 'i'));
  const start = opening < 0 ? 0 : html.indexOf('>', opening) + 1;
  if (start === 0) return '';
  const rest = html.slice(start);
  return rest.slice(0, Math.max(rest.search(new RegExp(`</${tag}>`, 'i')), 0));
}

/** The business code in the body of an error response, if there is one. */
export const readErrorCode = (body: Uint8Array): number | null =>
  integerOf(jsonObject(new TextDecoder().decode(body).trim())?.code);
