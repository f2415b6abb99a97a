import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { connectPanel, type ConnectedPanel } from '../../../e2e/panel/connect-panel.ts';
import type { Failure } from '../../../e2e/panel/start-panel.ts';
import { textOf } from '../../../values/record.ts';
import { SubscriptionModel } from '../api/subscription.ts';
import { UserModel } from '../api/user.ts';
import { isObject } from './json.ts';
import { NetworkException } from '../exceptions.ts';

let connected: ConnectedPanel;
beforeAll(async () => void (connected = await connectPanel()));
afterEach(async () => {
  const { panel, sdk, pauses } = connected;
  panel.mend();
  panel.requests.length = 0;
  pauses.length = 0;
  connected.patience = 5000;
  sdk.updateBaseUrl(panel.url);
  await connected.signOut();
});
afterAll(() => connected.stop());

/** Everything that changes something, and the path that does it. */
const writes: [string, path: string, () => Promise<unknown>][] = [
  ['transfer', '/api/v1/user/transfer', () => connected.sdk.invite.transferCommission(100)],
  ['withdrawal', '/api/v1/user/ticket/withdraw', () => connected.sdk.invite.withdrawCommission('USDT', 'x')],
  ['invite code', '/api/v1/user/invite/save', () => connected.sdk.invite.generateInviteCode()],
  ['order', '/api/v1/user/order/save', () => connected.sdk.order.createOrder(1n, 'year_price')],
  ['payment', '/api/v1/user/order/checkout', () => connected.sdk.payment.checkout('1', '1')],
  ['cancellation', '/api/v1/user/order/cancel', () => connected.sdk.order.cancelOrder('1')],
  [
    'new password',
    '/api/v1/passport/auth/forget',
    () => connected.sdk.auth.resetPassword('a@b', '123456', 'password'),
  ],
];

test.each(writes)('%s: reaches the panel once, however its answer fails', async (_name, path, call) => {
  const { panel } = connected;
  await connected.signIn('anna@example.com');
  const failures: Failure[] = ['slow', 'broken-off', 'server-error'];
  panel.slowness = 300;
  for (const failure of failures) {
    panel.requests.length = 0;
    panel.fail(path, failure);
    connected.patience = failure === 'slow' ? 100 : 5000;
    const error = await call().catch((thrown: unknown) => thrown);
    expect(error, failure).toBeInstanceOf(NetworkException);
    expect(error).toMatchObject({ neverSent: false });
    await expect.poll(() => panel.received(path).length).toBe(1);
  }
  expect(connected.pauses).toEqual([]);
  panel.mend();
  panel.answer(path, 200, 'Sign in to this Wi-Fi');
  await expect(call()).rejects.toMatchObject({ name: 'NetworkException', neverSent: false });
});

test.each(writes)('%s: sent again when it cannot have left', async (_name, _path, call) => {
  await connected.signIn('anna@example.com');
  connected.sdk.updateBaseUrl('http://127.0.0.1:1');
  await expect(call()).rejects.toMatchObject({ neverSent: true });
  expect(connected.pauses).toHaveLength(2);
});

test('a registration is sent once, a login and a coupon again', async () => {
  const { panel, sdk } = connected;
  const register = '/api/v1/passport/auth/register';
  panel.fail(register, 'server-error');
  const registration = await sdk.auth.register('new@example.com', 'password');
  expect(registration).toMatchObject({ ok: false, error: { $kind: 'ServerError', statusCode: 502 } });
  expect(panel.received(register)).toHaveLength(1);

  panel.fail('/api/v1/passport/auth/login', 'server-error', 2);
  await connected.signIn('anna@example.com');
  panel.fail('/api/v1/user/coupon/check', 'broken-off', 2);
  expect(await sdk.order.checkCoupon('HALF', 1n, 'monthly')).toMatchObject({ value: 50 });
});

test('a read is repeated with growing pauses, and fails with the last answer', async () => {
  const { panel, sdk, pauses } = connected;
  await connected.signIn('anna@example.com');
  const path = '/api/v1/user/plan/fetch';
  panel.fail(path, 'server-error', 2);
  expect(await sdk.plan.getPlans()).toHaveLength(2);
  panel.fail(path, 'silent');
  connected.patience = 100;
  await expect(sdk.plan.getPlans()).rejects.toMatchObject({ failure: 'silence' });
  expect(panel.received(path)).toHaveLength(6);
  expect(pauses).toHaveLength(4);
  for (const [i, pause] of pauses.entries()) {
    const middle = i % 2 === 0 ? 500 : 1000;
    expect(Math.abs(pause - middle)).toBeLessThanOrEqual(200);
  }

  panel.mend();
  panel.answer(path, 503, { message: 'Under maintenance' });
  await expect(sdk.plan.getPlans()).rejects.toMatchObject({ message: 'Under maintenance', statusCode: 503 });
});

test('two accounts in quick succession never see each other’s answers', async () => {
  const { panel, sdk } = connected;
  await connected.signIn('anna@example.com');
  panel.slowness = 200;
  panel.fail('/api/v1/user/info', 'slow', 1);
  panel.fail('/api/v1/user/getSubscribe', 'slow', 1);
  const late = Promise.allSettled([sdk.user.getUserInfo(), sdk.subscription.getSubscription()]);
  while (panel.requests.length < 3) await new Promise((done) => setTimeout(done, 5));
  await connected.signOut();
  await connected.signIn('boris@example.com');
  expect(await sdk.user.getUserInfo()).toMatchObject({ email: 'boris@example.com' });
  const replaced = { reason: { message: 'Request belongs to a replaced authentication session' } };
  expect(await late).toMatchObject([replaced, replaced]);
});

test('a request that would be repeated in another session is not sent again', async () => {
  const { panel, sdk, pauses } = connected;
  await connected.signIn('anna@example.com');
  panel.fail('/api/v1/user/info', 'server-error');
  const { push } = pauses;
  pauses.push = (pause) => {
    void connected.signOut();
    return push.call(pauses, pause);
  };
  await expect(sdk.user.getUserInfo()).rejects.toMatchObject({ failure: 'cancelled' });
  pauses.push = push;
  expect(panel.received('/api/v1/user/info')).toHaveLength(1);
});

test('an expired login ends its session, another refusal does not', async () => {
  const { panel, sdk } = connected;
  const changes: string[] = [];
  const stop = sdk.onSessionChange(({ reason, current }) => changes.push(`${reason} ${current.state}`));
  await connected.signIn('anna@example.com');
  panel.answer('/api/v1/user/info', 403, { status: 'fail', message: 'Forbidden' });
  await expect(sdk.user.getUserInfo()).rejects.toMatchObject({ name: 'ApiException', statusCode: 403 });
  expect(sdk.currentAuthSession.state).toBe('authenticated');

  panel.fail('/api/v1/user/plan/fetch', 'expired');
  await expect(sdk.plan.getPlans()).rejects.toMatchObject({ name: 'AuthException', statusCode: 403 });
  stop();
  expect(changes).toEqual(['signedIn authenticated', 'expired unauthenticated']);
  expect(await sdk.getToken()).toBeNull();
  await expect(sdk.plan.getPlans()).rejects.toMatchObject({ name: 'AuthException' });
  expect(panel.requests.at(-1)?.headers.authorization).toBeUndefined();
});

test('the address and the headers may change while the SDK runs', async () => {
  const { panel, sdk } = connected;
  sdk.updateBaseUrl(`${panel.url}/`);
  sdk.httpService.headers.set('Content-Language', 'ru-RU');
  await sdk.config.getConfig();
  expect(sdk.httpService.baseUrl).toBe(panel.url);
  expect(panel.requests[0]?.headers).toMatchObject({
    'content-language': 'ru-RU',
    accept: 'application/json',
  });
});

test('no log line, error or text form holds a secret', async () => {
  const { panel, sdk, logs } = connected;
  await connected.signIn('anna@example.com');
  const token = (await sdk.getToken()) ?? '';
  const subscription = await sdk.subscription.getSubscription();
  const address = await sdk.subscription.getSubscribeUrl();
  const user = await sdk.user.getUserInfo();
  const secrets = [token, address, subscription.token!, subscription.uuid!, 'correct horse'];
  const seen: unknown[] = [SubscriptionModel.text(subscription), UserModel.text(user)];

  // A panel that sends back whatever it knows, in every field that could be shown.
  const leak = secrets.join(' and ');
  const leaks = [
    { message: leak, exception: 'Error', trace: [{ args: secrets }] },
    { status: 'fail', message: leak, data: null, errors: { email: secrets } },
    { error: { token, text: leak } },
    { status: 'fail', message: 'Insufficient balance', data: null, debug: { token, subscribe_url: address } },
    { status: 'success', message: leak, data: { type: 1, data: 5, token: leak } },
    leak,
  ];
  for (const status of [200, 400, 422, 500])
    for (const json of leaks) {
      for (const path of ['login', 'register']) panel.answer(`/api/v1/passport/auth/${path}`, status, json);
      for (const path of ['order/checkout', 'order/cancel', 'getSubscribe', 'invite/fetch'])
        panel.answer(`/api/v1/user/${path}`, status, json);
      const outcomes = await Promise.allSettled([
        sdk.auth.login('anna@example.com', 'correct horse'),
        sdk.auth.register('anna@example.com', 'correct horse'),
        sdk.payment.checkout('1', '1'),
        sdk.order.cancelOrder('1'),
        sdk.subscription.getSubscription(),
        sdk.invite.getInviteInfo(),
      ]);
      // A login that succeeds answers the token itself.
      for (const outcome of outcomes)
        if (outcome.status === 'rejected') seen.push(outcome.reason);
        else if (!isObject(outcome.value) || !('value' in outcome.value)) seen.push(textOf(outcome.value));
    }
  const shown = [
    ...logs,
    ...seen.map((each) => (each instanceof Error ? `${each} ${each.stack}` : each)),
  ].join('\n');
  for (const secret of secrets) expect(shown).not.toContain(secret);
});
