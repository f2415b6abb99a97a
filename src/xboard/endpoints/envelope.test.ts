import { expect, test } from 'vitest';
import { parseBootstrapBody, readErrorCode } from './envelope.ts';

const sealed = Buffer.alloc(28, 0xfb).toString('base64');
const json = JSON.stringify({ schema_version: 1, encrypted: sealed });
const parse = (body: string | Uint8Array) => parseBootstrapBody(Buffer.from(body));
const utf16 = Buffer.from(`\ufeff${json}`, 'utf16le');

test.each<[string, string | Uint8Array, string]>([
  ['JSON', json, 'json_envelope'],
  ['JSON after a byte-order mark', `\ufeff ${json}\n`, 'json_envelope'],
  ['UTF-16 with an odd last byte', Buffer.concat([utf16, Buffer.of(1)]), 'json_envelope'],
  ['big-endian UTF-16', Buffer.from(utf16).swap16(), 'json_envelope'],
  ['the first string among other keys', `{"payload":1,"DATA":"${sealed}","encrypted":"x"}`, 'json_envelope'],
  ['JSONP', `$cb_1 ( ${json} ) ;; `, 'jsonp_wrapped'],
  ['pre before an earlier p', `<p>İİ hello</p><PRE class="a">\n${sealed}\n</Pre>`, 'html_wrapped'],
  ['code after an empty pre', `<pre> </pre><code>${sealed}</code>`, 'html_wrapped'],
  ['text between other tags', `<div>${sealed.slice(0, 9)}<br></div>${sealed.slice(9)}`, 'html_wrapped'],
  ['unpadded base64url', Buffer.from(sealed, 'base64').toString('base64url'), 'raw_base64'],
  ['quoted base64', `"${sealed}"`, 'quoted_base64'],
])('finds the envelope in %s', (_name, body, path) => {
  expect(parse(body)).toEqual({ path, envelope: { schemaVersion: 1, encrypted: sealed } });
});

test.each([
  ['"V":2.9', 2],
  ['"version":"3"', 3],
  ['"v":null,"version":0', 0],
  ['"v":"new","version":5', 1],
])('reads the version from %s', (members, version) => {
  expect(parse(`{${members},"data":"x"}`)?.envelope.schemaVersion).toBe(version);
});

test.each([
  ['an empty body', ' '],
  ['an empty ciphertext', '{"encrypted":""}'],
  ['an error page', '<html><body><h1>502 Bad Gateway</h1></body></html>'],
  ['JSONP followed by more code', `cb(${json}); run`],
  ['27 bytes', Buffer.alloc(27).toString('base64')],
  ['a length that base64 cannot have', 'A'.repeat(41)],
])('finds nothing in %s', (_name, body) => {
  expect(parse(body)).toBeNull();
});

const megabyte = (text: string) => text.repeat(2 ** 20 / text.length);

// A backtracking pattern needs many minutes for each of these.
test.each([
  ['an unclosed call', `a(${megabyte(' ')}x`],
  ['closing parentheses', `a(${megabyte(') ')}x`],
  ['unclosed tags', `>${megabyte('<')}`],
  ['unfinished elements', `>${megabyte('<pre')}`],
  ['unclosed elements', megabyte('<p>!')],
])('gives up quickly on a megabyte of %s', (_name, body) => {
  const start = performance.now();
  expect(parse(body)).toBeNull();
  expect(performance.now() - start).toBeLessThan(10_000);
});

test.each([
  ['{"code":40304.5}', 40304],
  [' {"code":"40305"} ', 40305],
  ['{"code":"4o4"}', null],
  ['[40304]', null],
  ['<h1>Forbidden</h1>', null],
])('reads the error code of %s', (body, code) => {
  expect(readErrorCode(Buffer.from(body))).toBe(code);
});
