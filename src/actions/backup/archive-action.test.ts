/*
 * Runs WebDAV backups and restores against local HTTP servers and a connected host. Each test
 * builds stores with their own WebDAV settings, calls the archive action and mostly judges the
 * outcome by the messages waiting for the user. The WebDAV server and the host are shared by all
 * tests, so the server is cleared and leftover messages are discarded before each one. Reading the
 * messages also empties the queue, so a later check sees just what came after the previous one.
 */
import { buffer } from 'node:stream/consumers';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { bridge } from '../../../bridge/client.ts';
import { DavServer, digestChallenge } from '../../../testing/dav-server.ts';
import { startSite } from '../../../testing/servers.ts';
import { connectHost, type TestHost } from '../../../testing/start-host.ts';
import { appPath } from '../../common/app-path.ts';
import { newStore } from '../../common/atoms.ts';
import { DAVProps } from '../../models/settings.ts';
import { waitingMessages } from '../../navigation/messages.ts';
import { davSettingProvider, overrideDnsProvider } from '../../providers/settings.ts';
import { archiveActionProvider } from './archive-action.ts';

/**
 * The quote and the backslash need escaping inside a quoted header value, and the umlauts need an
 * agreed encoding.
 */
const user = 'Jörg "J" \\';
/**
 * Basic logins are split at the first colon, so a colon in the password must survive.
 */
const password = 'pa:ss wörd';

/**
 * The `WWW-Authenticate` headers that the client must answer. One header can offer several
 * schemes, separated by the same commas that separate the parameters of a scheme.
 */
const challenges = {
  digest: digestChallenge,
  'digest without qop': 'Digest realm="old", nonce="n2"',
  'SHA-256, offered after others':
    'Negotiate, Basic realm="plain", Digest algorithm=SHA-512-256, nonce="x", Digest realm="new", algorithm=SHA-256, nonce="n3", qop="auth"',
  'session keys': 'Digest realm="s", algorithm=MD5-sess, nonce="n4", qop="auth"',
  basic: 'Basic realm="plain", charset="UTF-8"',
};
const server = new DavServer({ user, password });

let host: TestHost;
let uri: string;
beforeAll(async () => {
  host = await connectHost();
  uri = await server.start();
});
afterAll(async () => {
  server.stop();
  await host.stop();
});
beforeEach(() => {
  server.clear();
  // Discard messages left over from other test files.
  shownMessages();
});

/**
 * Every call makes a new store, so a restore cannot find the settings of the backup in memory.
 * `props` come last and replace the defaults.
 */
function storeFor(props: Partial<DAVProps>) {
  const store = newStore();
  store.set(davSettingProvider, DAVProps({ uri, user, password, ...props }));
  return store;
}

/** The messages that the user was shown since the last call. */
function shownMessages() {
  // Resolving the items removes them from the queue. Anything other than a message is returned as
  // its kind, so an unexpected question makes the comparison fail.
  const shown = waitingMessages.questions.items.get();
  for (const item of shown) waitingMessages.questions.resolve(item, true);
  return shown.map((item) => (item.kind === 'message' ? [item.options.title, item.message] : item.kind));
}

test.each(Object.entries(challenges))('a backup is uploaded and restored: %s', async (_, header) => {
  server.challenge = header;
  // The space, `#` and `ü` must be percent-encoded. A bare `#` would cut off the rest of the URL
  // as a fragment.
  const fileName = 'phone 2#ü.zip';
  const source = storeFor({ fileName });
  // Set in the source store alone, so finding it in the target store shows that it travelled
  // through the archive.
  source.set(overrideDnsProvider, true);
  expect(await source.get(archiveActionProvider).isServerReachable()).toBe(true);
  await source.get(archiveActionProvider).backupToServer();
  expect([...server.files.keys()]).toEqual(['/dav/Lumvane/', `/dav/Lumvane/${encodeURIComponent(fileName)}`]);

  // The same address with a slash at its end must lead to the same file.
  const target = storeFor({ fileName, uri: `${uri}/` });
  await target.get(archiveActionProvider).restoreFromServer('all');
  expect(target.get(overrideDnsProvider)).toBe(true);
  expect(shownMessages()).toEqual([['Backup', 'Backup success'], ['Restore', 'Restore success']]); // prettier-ignore
});

test('a restore is ignored during a backup, but runs right after it', async () => {
  server.challenge = challenges.basic;
  const action = storeFor({}).get(archiveActionProvider);
  // The backup marks the action as busy before its first `await`, so the restore, called right
  // after it, returns without doing anything or showing a message.
  await Promise.all([action.backupToServer(), action.restoreFromServer('all')]);
  expect(shownMessages()).toEqual([['Backup', 'Backup success']]);
  // The busy mark is cleared before the success message is shown, so the next call is accepted at
  // once.
  await action.restoreFromServer('all');
  expect(shownMessages()).toEqual([['Restore', 'Restore success']]);
});

// A digest covers the request path, so the answer computed for the first address is not valid at
// the address of the redirect.
test.each(['/moved', '/private'])('a digest login follows the redirect of %s', async (path) => {
  server.challenge = digestChallenge;
  const action = () => storeFor({ uri: uri.replace('/dav', path) }).get(archiveActionProvider);
  await action().backupToServer();
  await action().restoreFromServer('all');
  expect(shownMessages()).toEqual([['Backup', 'Backup success'], ['Restore', 'Restore success']]); // prettier-ignore
});

test('the login does not follow a redirect to another server', async () => {
  server.challenge = challenges.basic;
  // Status 307 makes the client repeat the same method and body at the new address. The other port
  // makes it another origin.
  const front = await startSite(({ url }, response) =>
    response.writeHead(307, { Location: uri + url }).end(),
  );
  onTestFinished(() => front.stop());
  const store = storeFor({ uri: `http://127.0.0.1:${front.port}` });
  expect(await store.get(archiveActionProvider).isServerReachable()).toBe(false);
});

// The front server asks for a login, accepts the folder and redirects the other requests to the
// storage server. The upload and the download must both arrive there without an `Authorization`
// header, which gives the two undefined logins.
test('a server may keep its files elsewhere, where the login does not follow', async () => {
  let stored: Buffer | undefined;
  const logins: unknown[] = [];
  const storage = await startSite((request, response) => {
    logins.push(request.headers.authorization);
    // The whole body must have arrived before it can be stored and answered.
    void buffer(request).then((body) => {
      if (request.method === 'PUT') stored = body;
      response.end(request.method === 'GET' ? stored : undefined);
    });
  });
  const front = await startSite(({ method, headers }, response) => {
    response.setHeader('WWW-Authenticate', challenges.basic);
    response.setHeader('Location', `http://127.0.0.1:${storage.port}/`);
    // Without a login the answer is 401. With one, `MKCOL` gets 201 and everything else, such as
    // `PUT` and `GET`, gets the redirect.
    response.writeHead(!headers.authorization ? 401 : method === 'MKCOL' ? 201 : 307).end();
  });
  onTestFinished(() => [front, storage].forEach((site) => site.stop()));
  const action = storeFor({ uri: `http://127.0.0.1:${front.port}` }).get(archiveActionProvider);
  await action.backupToServer();
  await action.restoreFromServer('all');
  expect(shownMessages()).toEqual([['Backup', 'Backup success'], ['Restore', 'Restore success']]); // prettier-ignore
  expect(logins).toEqual([undefined, undefined]);
});

test('server rejections are shown, and nothing is restored', async () => {
  server.challenge = digestChallenge;
  const unauthorized = storeFor({ password: 'wrong' });
  expect(await unauthorized.get(archiveActionProvider).isServerReachable()).toBe(false);
  await unauthorized.get(archiveActionProvider).backupToServer();
  // The refused backup stored nothing, so there is no file to restore.
  await storeFor({}).get(archiveActionProvider).restoreFromServer('all');
  await storeFor({ fileName: '../../x.zip' }).get(archiveActionProvider).backupToServer();
  server.isFull = true;
  await storeFor({}).get(archiveActionProvider).backupToServer();
  // The archive is deleted after a failed upload too, so the three failed backups leave no
  // temporary file.
  expect(await bridge.call('file.list', appPath.temporary)).toEqual([]);
  expect(shownMessages()).toEqual([
    ['Backup', 'The WebDAV server does not accept this account and password'],
    ['Restore', 'The WebDAV server has no backup with this file name'],
    ['Backup', 'The file name must not lead out of the backup folder'],
    ['Backup', 'The WebDAV server refused the request (PUT 507)'],
  ]);
});
