/*
 * Seals payloads with a fixed key and checks what `decryptEnvelope` makes of them: cleaned-up
 * endpoints, or the error that names the step that failed.
 */
import { expect, test } from 'vitest';
import { AesGcm } from '../util/encryption.ts';
import { decryptEnvelope, normalizeBaseUrl } from './bootstrap-document.ts';

const key = new Uint8Array(32).fill(7);
const usable = { api_endpoints: ['https://a'], subscription_endpoints: ['https://s'] };

/**
 * The default label is the one `decryptEnvelope` expects. Another label makes a document that does
 * not open, even with the right key.
 */
async function seal(payload: unknown, label = 'lumvane-bootstrap-1') {
  const sealed = await AesGcm.seal(key, Buffer.from(JSON.stringify(payload)), label);
  return { schemaVersion: 2, encrypted: Buffer.from(sealed).toString('base64') };
}

test('normalizes endpoints, and drops the unusable ones', async () => {
  // The number 5 is read as an empty URL and dropped, and so is '/', of which nothing is left
  // without its slash. An unfamiliar region does not cost the endpoint its place.
  const envelope = await seal({
    api_endpoints: [{ url: ' https://a/ ', region: 'Overseas' }, 5, { url: 'https://b', region: 'mars' }],
    subscription_endpoints: ['https://s/path//', '/', { url: 'https://t', region: 'cn' }],
    next_bootstrap_urls: [' https://next ', ''],
  });
  expect(await decryptEnvelope(key, envelope)).toEqual({
    ok: true,
    value: {
      apiEndpoints: [
        { url: 'https://a', region: 'overseas' },
        { url: 'https://b', region: 'unknown' },
      ],
      subscriptionEndpoints: [
        { url: 'https://s/path', region: 'unknown' },
        { url: 'https://t', region: 'cn' },
      ],
      nextBootstrapUrls: ['https://next'],
    },
  });
  // The "://" ends at index 8, and trimming stops there.
  expect(normalizeBaseUrl('https:///')).toBe('https://');
});

const good = await seal(usable);

// The version is checked before the key, so the first case fails on its version although it has no
// key either. Cutting to 36 characters leaves valid base64 of 27 bytes, too short for a sealed
// document. A text in place of an endpoint list counts as an empty list, but in place of the next
// URLs it is a parse error.
test.each([
  ['schema_incompatible', null, { ...good, schemaVersion: 0 }],
  ['no_key', null, good],
  ['malformed_ciphertext', key, { ...good, encrypted: good.encrypted.slice(1) }],
  ['malformed_ciphertext', key, { ...good, encrypted: good.encrypted.slice(0, 36) }],
  ['decrypt_error', new Uint8Array(32), good],
  ['decrypt_error', key, await seal(usable, 'lumvane-subscription-1')],
  ['payload_parse_error', key, await seal([usable])],
  ['payload_parse_error', key, await seal({ ...usable, api_endpoints: [{ url: 5 }] })],
  ['payload_parse_error', key, await seal({ ...usable, next_bootstrap_urls: 'https://next' })],
  ['payload_empty', key, await seal({ ...usable, subscription_endpoints: 'https://s' })],
])('fails with %s (case %#)', async (error, givenKey, envelope) => {
  expect(await decryptEnvelope(givenKey, envelope)).toEqual({ ok: false, error });
});
