/*
 * Checks which addresses are reduced to origin and path with a final slash, and which give null.
 */
import { expect, test } from 'vitest';
import { normalizeSiteBase } from './site-base.ts';

// Port 443 vanishes as the default of https; 8080 stays.
test.each([
  [' HTTPS://site.example:443/app?a=1#b ', 'https://site.example/app/'],
  ['http://site.example:8080', 'http://site.example:8080/'],
  ['https://user@site.example', null],
  ['https://site.example:0', null],
  ['https://site.example:65536', null],
  ['https:///app', null],
  ['ftp://site.example', null],
  ['site.example', null],
  [null, null],
])('%j gives %j', (text, base) => {
  expect(normalizeSiteBase(text)).toBe(base);
});
