/*
 * Feeds raw brand values to the parser and compares the resulting settings, then holds the example
 * file against the names that the parser really reads.
 */
import { readFileSync } from 'node:fs';
import { parseEnv } from 'node:util';
import { expect, test } from 'vitest';
import type { BrandValues } from '../../bridge/contract.ts';
import { configFrom } from './config.ts';

const base64Of = (length: number) => Buffer.alloc(length, 7).toString('base64');

// Only the listed settings are compared. A key must be padded base64 of exactly 32 bytes, or it
// becomes null. A colour of six digits gets full opacity, one of eight brings its own, and an
// unreadable one gives the default.
test.each([
  [{ BOOTSTRAP_URLS: ' https://a , ,,https://b,' }, { bootstrapUrls: ['https://a', 'https://b'] }],
  [{}, { bootstrapUrls: [], bootstrapKey: null, shellEnabled: false, brandName: 'MyClient' }],
  [{ BOOTSTRAP_KEY: base64Of(32) }, { bootstrapKey: new Uint8Array(32).fill(7) }],
  [
    { BOOTSTRAP_KEY: base64Of(31), SUBSCRIPTION_KEY: base64Of(33) },
    { bootstrapKey: null, subscriptionKey: null },
  ],
  [{ BOOTSTRAP_KEY: base64Of(32).replace('=', '') }, { bootstrapKey: null }],
  [{ BRAND_COLOR: '#1565c0' }, { brandColor: 0xff1565c0 }],
  [{ BRAND_COLOR: '0x801565C0' }, { brandColor: 0x801565c0 }],
  [{ BRAND_COLOR: 'blue' }, { brandColor: 0xffd92e1a }],
])('brand values %j', (values, expected) => expect(configFrom(values)).toMatchObject(expected));

test('the example file explains exactly the values that are read', () => {
  const read = new Set<string | symbol>();
  // Records each name that is looked up and answers undefined, so the parser must read all its
  // values even when none is set.
  configFrom(new Proxy({}, { get: (_values, key) => void read.add(key) }));
  const example = parseEnv(readFileSync('brand.env.example', 'utf8')) as BrandValues;
  // Equal sets catch both a value missing from the example and one that is no longer read.
  expect(new Set(Object.keys(example))).toEqual(read);
});
