import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { connectHost, type TestHost } from '../../../e2e/start-host.ts';
import { newStore } from '../../common/atoms.ts';
import { DAVProps } from '../../models/settings.ts';
import { waitingMessages } from '../../navigation/messages.ts';
import { davSettingProvider, overrideDnsProvider } from '../../providers/settings.ts';
import { archiveActionProvider } from './archive-action.ts';

const user = 'Jörg "J" \\';
const password = 'pa:ss wörd';

/** A WebDAV server for one user. It takes a counted answer to its challenge only once. */
const challenges = {
  digest: 'Digest realm="a, b", nonce="n1", qop="auth-int, auth", opaque="o="',
  'digest without qop': 'Digest realm="old", nonce="n2"',
  'SHA-256, offered after others':
    'Negotiate, Basic realm="plain", Digest algorithm=SHA-512-256, nonce="x", Digest realm="new", algorithm=SHA-256, nonce="n3", qop="auth"',
  'session keys': 'Digest realm="s", algorithm=MD5-sess, nonce="n4", qop="auth"',
  basic: 'Basic realm="plain", charset="UTF-8"',
};
let challenge = challenges.digest;
const files = new Map<string, Buffer>();
const seen = new Set<string>();

function isAllowed({ headers, method, url }: IncomingMessage): boolean {
  const given = Buffer.from(headers.authorization ?? '', 'latin1').toString();
  if (given === '' || seen.has(given)) return false;
  if (given.startsWith('Basic ')) {
    const offersDigest = challenge.includes('Digest');
    return !offersDigest && Buffer.from(given.slice(6), 'base64').toString() === `${user}:${password}`;
  }
  if (given.includes('nc=')) seen.add(given);
  const fields = [...given.matchAll(/(\w+)=(?:"((?:\\.|[^"\\])*)"|([^\s,]+))/g)];
  const field = new Map(
    fields.map(([, name, quoted, plain]) => [name, quoted?.replace(/\\(.)/g, '$1') ?? plain]),
  );
  const [nonce, nc, cnonce, qop] = ['nonce', 'nc', 'cnonce', 'qop'].map((name) => field.get(name));
  const algorithm = field.get('algorithm') ?? 'MD5';
  const hash = (text: string) =>
    createHash(algorithm.startsWith('SHA') ? 'sha256' : 'md5')
      .update(text)
      .digest('hex');
  let secret = hash(`${user}:${field.get('realm')}:${password}`);
  if (algorithm.endsWith('-sess')) secret = hash(`${secret}:${nonce}:${cnonce}`);
  const counted = qop ? `:${nc}:${cnonce}:${qop}` : '';
  const wanted = hash(`${secret}:${nonce}${counted}:${hash(`${method}:${url}`)}`);
  return field.get('username') === user && field.get('uri') === url && field.get('response') === wanted;
}

async function answer(request: IncomingMessage): Promise<[status: number, body?: Buffer | undefined]> {
  const { method, url = '' } = request;
  const body = await buffer(request);
  if (!isAllowed(request)) return [401];
  if (method === 'OPTIONS') return [url === '/dav/' ? 200 : 404];
  if (method === 'GET') return files.has(url) ? [200, files.get(url)] : [404];
  if (method === 'MKCOL' && files.has(url)) return [405];
  if (method === 'PUT' && !files.has('/dav/Lumvane/')) return [409];
  files.set(url, body);
  return [201];
}

let host: TestHost;
let server: Server;
let uri: string;
beforeAll(async () => {
  host = await connectHost();
  server = createServer((request, response) => {
    void answer(request).then(([status, body]) =>
      response.writeHead(status, status === 401 ? { 'WWW-Authenticate': challenge } : {}).end(body),
    );
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  uri = `http://127.0.0.1:${(server.address() as AddressInfo).port}/dav`;
});
afterAll(async () => {
  server.close();
  await host.stop();
});
beforeEach(() => {
  files.clear();
  seen.clear();
});

function storeFor(props: Partial<DAVProps>) {
  const store = newStore();
  store.set(davSettingProvider, DAVProps({ uri, user, password, ...props }));
  return store;
}

/** The messages that the user was shown since the last call. */
function shownMessages() {
  const shown = waitingMessages.questions.items.get();
  for (const item of shown) waitingMessages.questions.answer(item, true);
  return shown.map((item) => (item.kind === 'message' ? [item.options.title, item.message] : item.kind));
}

test.each(Object.entries(challenges))('a backup goes to the server and comes back: %s', async (_, header) => {
  challenge = header;
  const fileName = 'phone 2#ü.zip';
  const source = storeFor({ fileName });
  source.set(overrideDnsProvider, true);
  expect(await source.get(archiveActionProvider).isServerReachable()).toBe(true);
  await source.get(archiveActionProvider).backupToServer();
  expect([...files.keys()]).toEqual(['/dav/Lumvane/', `/dav/Lumvane/${encodeURIComponent(fileName)}`]);

  const target = storeFor({ fileName, uri: `${uri}/` });
  await target.get(archiveActionProvider).restoreFromServer('all');
  expect(target.get(overrideDnsProvider)).toBe(true);
  expect(shownMessages()).toEqual([['Backup', 'Backup success'], ['Restore', 'Restore success']]); // prettier-ignore
});

test('what the server refuses is shown, and nothing is restored', async () => {
  challenge = challenges.digest;
  const stranger = storeFor({ password: 'wrong' });
  expect(await stranger.get(archiveActionProvider).isServerReachable()).toBe(false);
  await stranger.get(archiveActionProvider).backupToServer();
  await storeFor({}).get(archiveActionProvider).restoreFromServer('all');
  expect(shownMessages()).toEqual([
    ['Backup', 'The WebDAV server answered MKCOL with status 401'],
    ['Restore', 'The WebDAV server answered GET with status 404'],
  ]);
});
