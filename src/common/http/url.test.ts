/*
 * Tables of strings check what passes as a URL with a host and what redaction leaves in a text.
 */
import { expect, test } from 'vitest';
import { isUrl, redactUrls } from './url.ts';

test.each([
  ['https://a.example/x', true],
  ['HTTP://a.example', true],
  ['ftp://a.example', true],
  ['ftp://', false],
  ['', false],
  ['a.example', false],
  ['file:///etc/hosts', false],
  ['ws://a.example', false],
  ['http:a.example', false],
  ['http:///a.example', false],
  [' http://a.example', false],
  ['http://a b', false],
])('%j is a URL: %s', (text, is) => expect(isUrl(text)).toBe(is));

// The first password contains an "@", so the cut must reach the last one before the path.
test.each([
  ['https://me:p@ss@a.example:81/b?token=1#c', 'https://a.example:81'],
  ['app://install-config?url=https%3A%2F%2Fa.example%2Fsecret', 'app://install-config'],
  ['http://[::1]:90/x, then https://b.example/y', 'http://[::1]:90 then https://b.example'],
  ['no address: a/b', 'no address: a/b'],
])('%s is logged as %s', (text, short) => expect(redactUrls(text)).toBe(short));
