/** AES-GCM in the panel's byte layout, strict base64, and the short digest that stands for an account. */
import { base64Text } from '../../common/base64.ts';
import { joinBytes } from '../../common/collections.ts';

const paddedBase64 = /^[A-Za-z0-9+/]*={0,2}$/;

/** Decodes correctly padded standard base64; null for anything else. (`atob` alone accepts blanks and missing padding.) */
export function base64Bytes(text: string): Uint8Array<ArrayBuffer> | null {
  if (text.length % 4 !== 0 || !paddedBase64.test(text)) return null;
  // Where the engine has it, it is many times faster on a subscription's megabytes.
  const native = Uint8Array as { fromBase64?(text: string): Uint8Array<ArrayBuffer> };
  if (native.fromBase64) return native.fromBase64(text);
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let i = 0; i < binary.length; i++) bytes[i] = binary.charCodeAt(i);
  return bytes;
}

/** 24 unguessable characters of the URL-safe base64 alphabet. */
export const randomText = (): string =>
  base64Text(crypto.getRandomValues(new Uint8Array(18)))
    .replaceAll('+', '-')
    .replaceAll('/', '_');

const nonceLength = 12;
const tagLength = 16;

/** The length of an encrypted empty message. */
export const minSealedLength = nonceLength + tagLength;

/** AES-256-GCM. A sealed message is the nonce, the ciphertext and the tag; `label` is its associated data. */
export const AesGcm = {
  async seal(key: BufferSource, plain: BufferSource, label = ''): Promise<Uint8Array<ArrayBuffer>> {
    const nonce = crypto.getRandomValues(new Uint8Array(nonceLength));
    const encrypted = await crypto.subtle.encrypt(parameters(nonce, label), await importKey(key), plain);
    return joinBytes([nonce, new Uint8Array(encrypted)]);
  },

  /** Throws when the key, the label or any byte is wrong. */
  async open(
    key: BufferSource,
    sealed: Uint8Array<ArrayBuffer>,
    label = '',
  ): Promise<Uint8Array<ArrayBuffer>> {
    const [nonce, encrypted] = [sealed.subarray(0, nonceLength), sealed.subarray(nonceLength)];
    return new Uint8Array(
      await crypto.subtle.decrypt(parameters(nonce, label), await importKey(key), encrypted),
    );
  },
};

const importKey = (key: BufferSource) =>
  crypto.subtle.importKey('raw', key, 'AES-GCM', false, ['encrypt', 'decrypt']);

const parameters = (iv: BufferSource, label: string): AesGcmParams => ({
  name: 'AES-GCM',
  iv,
  additionalData: new TextEncoder().encode(label),
});

/** The owner key of nobody. */
export const anonymousOwner = 'anon';

/** Names a login in stored data without revealing its token. */
export async function ownerKey(token: string | null): Promise<string> {
  if (!token) return anonymousOwner;
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(token));
  return new DataView(digest).getUint32(0).toString(16).padStart(8, '0');
}
