/*
 * Drives the SDK against a local panel whose answers each test scripts, and checks what comes out
 * of the HTTP pipeline: the exception for a response, the session state afterwards, the headers
 * sent, and the text that reaches logs and errors. The tests work through one shared connection:
 * they set up an answer for a path, make the SDK call, then inspect the error, the session or the
 * requests that the panel recorded. Order matters inside a test, because an answer must be in
 * place before the call that should meet it.
 */
import { expect, onTestFinished, test } from 'vitest';
import { connectPanel } from '../../../testing/panel/connect-panel.ts';
import { startSite } from '../../../testing/servers.ts';
import { textOf } from '../../../values/record.ts';
import { SubscriptionModel } from '../api/subscription.ts';
import { UserModel } from '../api/user.ts';
import { isObject } from './json.ts';

const connected = connectPanel();
const info = '/api/v1/user/info';

/**
 * Expected for a body that is not the panel's JSON, whatever its status: a login page with 401
 * must not look like an expired login. `neverSent` is false because a response did arrive, and
 * `panelWords` is null because none of the text counts as the panel's message.
 */
const notFromPanel = { name: 'NetworkException', neverSent: false, panelWords: null };
/**
 * 24 characters repeated 100,000 times, so 2.4 million characters, of which the exception may keep
 * the first 1000.
 */
const longMessage = 'empty verification code '.repeat(100_000);

// Each row holds the status, the body and the error fields to compare; fields left out of a row
// are not checked. The 400 rows fix where the message comes from: an empty `message` gives way to
// `error`, written as JSON if it is an object, and a lone `data` string is used too, but an
// `error` of 5 leads to the generic text and not to `data`. In the 422 row the single string 'b'
// becomes a list, and the number 5 is dropped.
test.each([
  [404, {}, { name: 'ApiException', statusCode: 404, message: '请求失败 (状态码: 404)', panelWords: null }],
  [500, { message: 'Server Error' }, { name: 'NetworkException', statusCode: 500, message: 'Server Error' }],
  [400, { message: '', error: { a: 1 } }, { message: '{"a":1}' }],
  [400, { error: 5, data: 'Ignored' }, { message: '请求失败 (状态码: 400)' }],
  [400, { data: 'No' }, { message: 'No', fieldErrors: null }],
  [400, { message: longMessage }, { message: longMessage.slice(0, 1000) }],
  [401, { message: 'Unauthenticated.' }, { name: 'AuthException' }],
  [403, { message: 'Token expired' }, { name: 'AuthException' }],
  [
    422,
    { status: 'fail', message: 'No', errors: { email: ['a'], code: 'b', other: 5 } },
    { fieldErrors: new Map(Object.entries({ email: ['a'], code: ['b'] })) },
  ],
  [200, '{"status":"succ', notFromPanel],
  [200, '<p>This domain is for sale</p>', notFromPanel],
  [401, '<p>Sign in to this Wi-Fi</p>', notFromPanel],
  [403, 'Unauthenticated.', notFromPanel],
  [404, '', notFromPanel],
  [429, '<h1>Too Many Requests</h1>', notFromPanel],
  [502, '<h1>502 Bad Gateway</h1>', notFromPanel],
])('status %i with %j throws the matching exception', async (status, content, failure) => {
  connected.panel.respond(info, status, content);
  // Calls the service directly, so no API model can change or replace the error that the pipeline
  // throws.
  await expect(connected.sdk.httpService.get(info)).rejects.toMatchObject(failure);
});

// Anna's two requests are still unanswered when Boris signs in. Their answers, one of them a 401,
// must neither reach the callers nor end Boris's session.
test('two accounts in quick succession never see each other’s responses', async () => {
  const { panel, sdk } = connected;
  const subscription = '/api/v1/user/getSubscribe';
  await connected.signIn('anna@example.com');
  panel.fail(info, 'silent', 1);
  panel.fail(subscription, 'silent', 1);
  panel.respond(subscription, 401, { message: 'Unauthenticated.' });
  // Not awaited yet, because the answers come only after the accounts have changed. `allSettled`
  // handles both rejections from the start, so neither can surface as an unhandled rejection in
  // the meantime.
  const late = Promise.allSettled([sdk.user.getUserInfo(), sdk.subscription.getSubscription()]);
  // Both requests must have reached the panel under Anna's session before she signs out. Otherwise
  // they could pick up their credentials later, and the test would no longer cover a replaced
  // session.
  await Promise.all([panel.arrival(info), panel.arrival(subscription)]);
  await connected.signOut();
  await connected.signIn('boris@example.com');
  panel.release();
  const replaced = { reason: { message: 'Request belongs to a replaced authentication session' } };
  // Both fail alike, although one answer is a 401: `checkSession` runs before the response is
  // parsed, so no `AuthException` arises from it.
  expect(await late).toMatchObject([replaced, replaced]);
  expect(await sdk.user.getUserInfo()).toMatchObject({ email: 'boris@example.com' });
});

test('an expired login ends the session, other rejections do not', async () => {
  const { panel, sdk } = connected;
  const changes: string[] = [];
  const stop = sdk.onSessionChange(({ reason, current }) => changes.push(`${reason} ${current.state}`));
  await connected.signIn('anna@example.com');
  // The same status as the expired login below, but 'Forbidden' contains none of the texts that
  // mean an expired login. The status alone must not end the session.
  panel.respond('/api/v1/user/info', 403, { status: 'fail', message: 'Forbidden' });
  await expect(sdk.user.getUserInfo()).rejects.toMatchObject({ name: 'ApiException', statusCode: 403 });
  expect(sdk.currentAuthSession.state).toBe('authenticated');

  panel.fail('/api/v1/user/plan/fetch', 'expired');
  await expect(sdk.plan.getPlans()).rejects.toMatchObject({ name: 'AuthException', statusCode: 403 });
  // Unsubscribes before the last call, so `changes` covers just the sign-in and the two
  // rejections.
  stop();
  // The exact list also proves that the 'Forbidden' answer caused no change, and that the expiry
  // was reported once.
  expect(changes).toEqual(['signedIn authenticated', 'expired unauthenticated']);
  expect(await sdk.getToken()).toBeNull();
  // Without a session the request still goes out, just without the header, and it is the panel
  // that rejects it.
  await expect(sdk.plan.getPlans()).rejects.toMatchObject({ name: 'AuthException' });
  expect(panel.requests.at(-1)?.headers.authorization).toBeUndefined();
});

test('a redirect to another origin is a network failure and ends no session', async () => {
  const { panel, sdk } = connected;
  await connected.signIn('anna@example.com');
  // Answers every request with a redirect to the same path on the panel. Another port on the same
  // host is already another origin.
  const moved = await startSite(({ url }, response) =>
    response.writeHead(301, { Location: panel.url + url }).end(),
  );
  // Registered right after the start, so the server also stops if an assertion below fails.
  onTestFinished(() => moved.stop());
  sdk.updateBaseUrl(`http://127.0.0.1:${moved.port}`);

  await expect(sdk.user.getUserInfo()).rejects.toMatchObject({ name: 'NetworkException', neverSent: false });
  // `checkOrigin` throws before the response is read, and only reading it can lead to
  // `endExpiredSession`.
  expect(sdk.currentAuthSession.state).toBe('authenticated');
  // The redirect turns this POST into a GET, which the panel does not know.
  expect(await sdk.auth.login('anna@example.com', 'password')).toMatchObject({
    error: { $kind: 'NetworkError' },
  });
  // A redirect alone is no failure. This request carries no token and its status is not one of
  // 401, 403, 404 or 405, so the answer from the other origin is accepted.
  expect(await sdk.config.getConfig()).toMatchObject({ appUrl: panel.url });
});

test('a public path gets no token, and its rejection does not end the session', async () => {
  const { panel, sdk } = connected;
  await connected.signIn('anna@example.com');
  panel.respond('/api/v1/guest/comm/config', 401, { message: 'Unauthenticated.' });
  // The caller still gets an `AuthException`, as the body says that the login is invalid. The
  // session survives because `authorize` returned null for this path, and `endExpiredSession` does
  // nothing without credentials.
  await expect(sdk.config.getConfig()).rejects.toMatchObject({ name: 'AuthException' });
  expect(panel.requests.at(-1)?.headers.authorization).toBeUndefined();
  expect(sdk.currentAuthSession.state).toBe('authenticated');
});

test('the base URL and the headers can change at run time', async () => {
  const { panel, sdk } = connected;
  // The slash at the end must go, since paths begin with one and are simply appended.
  sdk.updateBaseUrl(`${panel.url}/`);
  sdk.httpService.headers.set('Content-Language', 'ru-RU');
  await sdk.config.getConfig();
  expect(sdk.httpService.baseUrl).toBe(panel.url);
  // Node gives header names in lower case, hence 'content-language' for the 'Content-Language' set
  // above.
  expect(panel.requests[0]?.headers).toMatchObject({
    'content-language': 'ru-RU',
    accept: 'application/json',
  });
});

test('no log line, error or string form contains a secret', async () => {
  const { panel, sdk, logs } = connected;
  await connected.signIn('anna@example.com');
  const token = (await sdk.getToken()) ?? '';
  const subscription = await sdk.subscription.getSubscription();
  const address = await sdk.subscription.getSubscribeUrl();
  const user = await sdk.user.getUserInfo();
  // The SDK learns these from credentials and responses and can mask them in any later message.
  // The password is not kept, so it is added below only where a request itself sends it.
  const ofAccount = [token, address, subscription.token!, subscription.uuid!];
  const secrets = [...ofAccount, 'correct horse'];
  const seen: unknown[] = [SubscriptionModel.text(subscription), UserModel.text(user)];

  // A panel that echoes every secret in every field that could be shown.
  const leaksOf = (known: string[], leak = known.join(' and ')) => [
    { message: leak, exception: 'Error', trace: [{ args: known }] },
    { status: 'fail', message: leak, data: null, errors: { email: known } },
    { error: { token, text: leak } },
    { status: 'fail', message: 'Insufficient balance', data: null, debug: { leak, subscribe_url: address } },
    { status: 'success', message: leak, data: { type: 1, data: 5, token: leak } },
    leak,
  ];
  // Four statuses with six body shapes make 24 rounds. Status 200 is included because a body can
  // report a failure, or be unreadable, under a successful status too.
  for (const status of [200, 400, 422, 500])
    for (const [i, json] of leaksOf(ofAccount).entries()) {
      // Only these two requests contain the password, so only their answers echo it. The index `i`
      // picks the same body shape as `json`, filled with the longer list of secrets.
      for (const path of ['login', 'register'])
        panel.respond(`/api/v1/passport/auth/${path}`, status, leaksOf(secrets)[i]);
      for (const path of ['order/checkout', 'order/cancel', 'getSubscribe', 'invite/fetch'])
        panel.respond(`/api/v1/user/${path}`, status, json);
      // `allSettled` keeps each outcome, as a round may mix rejections and successes.
      const outcomes = await Promise.allSettled([
        sdk.auth.login('anna@example.com', 'correct horse'),
        sdk.auth.register('anna@example.com', 'correct horse'),
        sdk.payment.checkout('1', '1'),
        sdk.order.cancelOrder('1'),
        sdk.subscription.getSubscription(),
        sdk.invite.getInviteInfo(),
      ]);
      // Skip successful results: a login returns the token itself.
      for (const outcome of outcomes)
        if (outcome.status === 'rejected') seen.push(outcome.reason);
        else if (!isObject(outcome.value) || !('value' in outcome.value)) seen.push(textOf(outcome.value));
    }
  // An error's string form and its stack are both searched, because the stack holds its own copy
  // of the message.
  const shown = [
    ...logs,
    ...seen.map((each) => (each instanceof Error ? `${each} ${each.stack}` : each)),
  ].join('\n');
  for (const secret of secrets) expect(shown).not.toContain(secret);
});
