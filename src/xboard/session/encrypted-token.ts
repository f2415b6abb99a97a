/** The fallback form of the token: encrypted with the brand's key, so that the preferences never hold it in the clear. */
import { base64Text } from '../../common/base64.ts';
import { AesGcm, base64Bytes } from '../util/encryption.ts';

export async function encryptToken(key: BufferSource, token: string): Promise<string> {
  return base64Text(await AesGcm.seal(key, new TextEncoder().encode(token)));
}

/** Null unless the value is a token that was encrypted with this key. */
export async function decryptToken(key: BufferSource, value: unknown): Promise<string | null> {
  const sealed = typeof value === 'string' ? base64Bytes(value) : null;
  const plain = sealed && (await AesGcm.open(key, sealed).catch(() => null));
  return plain && new TextDecoder().decode(plain);
}
