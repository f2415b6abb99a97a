/*
 * Feeds redirected() one Location per row and compares the request it returns, written as short
 * text such as "POST password with login", with the expected text, or with null where the redirect
 * is not followed.
 */
import { expect, test } from 'vitest';
import { HttpRequest } from '../../bridge/contract.ts';
import { redirected } from './redirect.ts';

const login = { method: 'POST', body: 'password' };
const upload = { method: 'PUT', bodyFile: 'backup.zip' };

// In the second row the default ports make http to https an upgrade, so the body follows, but the
// changed origin costs the login. Port 81 in the third row rules this out.
test.each<[string, Partial<HttpRequest>, number, string, string | null]>([
  ['http://a.test', login, 307, 'http://a.test/b', 'POST password with login'],
  ['http://a.test', login, 307, 'https://a.test', 'POST password'],
  ['http://a.test:81', login, 307, 'https://a.test', null],
  ['http://a.test', login, 307, 'https://b.test', null],
  ['https://a.test', login, 307, 'http://a.test', null],
  ['https://a.test', login, 302, 'http://a.test', 'GET'],
  ['https://a.test', upload, 307, 'https://b.test', 'PUT backup.zip'],
  ['https://a.test', upload, 301, '/b', 'PUT backup.zip with login'],
  ['https://a.test', upload, 307, 'http://a.test', null],
  ['https://a.test', upload, 303, 'https://b.test', 'GET'],
  ['https://a.test', { method: 'MKCOL' }, 308, 'http://b.test', 'MKCOL'],
])('from %s, %j with status %i to %s becomes %s', (from, part, status, to, next) => {
  const headers = [['Authorization', 'Basic secret']];
  const request = redirected(HttpRequest({ url: from, headers, ...part }), status, [['location', to]]);
  // Authorization is the only header sent, so any header left means that the login was kept.
  const content = request && [
    request.method,
    request.body ?? request.bodyFile,
    request.headers.length > 0 && 'with login',
  ];
  expect(content && content.filter(Boolean).join(' ')).toBe(next);
});
