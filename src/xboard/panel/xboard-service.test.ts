/*
 * Drives the panel service through a real app store against simulated panels, then checks the
 * result that a caller gets and the requests that each panel received. Tests with one panel look
 * at how failures are translated; tests with two look at whether a call is repeated and whether
 * the endpoint changes. A failure is scripted after the app has started, because the start itself
 * needs panels that respond. Several tests hold a response back, change the state meanwhile and
 * then release it, so the order of their steps matters.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { bootstrapDocument, bootstrapPath } from '../../../sample/documents.ts';
import { startPanelApp } from '../../../testing/panel/panel-app.ts';
import { startPanel } from '../../../testing/panel/start-panel.ts';
import { skipBackoff } from '../../../testing/panel/skip-backoff.ts';
import { shortenTimeout } from '../../../testing/shorten-timeout.ts';
import { preferences } from '../../native/preferences.ts';
import { authStateNotifierProvider } from '../session/session.ts';
import { apiEndpointProvider, injectedRaceControllerProvider, ownerKeyProvider } from '../state.ts';
import { subscriptionServiceProvider } from '../subscription/sync.ts';
import { xbErrorMessage } from './error-texts.ts';
import { isOutcomeUnknown, sessionEndedFailure, type XbResult } from './results.ts';
import { xboardServiceProvider } from './xboard-service.ts';

const email = 'anna@example.com';
const transfer = '/api/v1/user/transfer';
/** As a gateway in front of the panel sends it. */
const page = '<!doctype html><h1>Error</h1>';

afterEach(() => void vi.restoreAllMocks());

/**
 * The options come after the e-mail, so a test can replace it. The service is taken from the app's
 * own store, so a test sees the endpoint and owner that its calls use.
 */
async function start(options: Parameters<typeof startPanelApp>[0] = {}) {
  const app = await startPanelApp({ email, ...options });
  return { ...app, service: app.store.get(xboardServiceProvider) };
}

/** Two endpoints of one provider: `current` has won the race. */
async function startWithSpare() {
  const panel = await startPanel();
  // Both panels share one data object, so accounts and orders exist on either and a repeated call
  // can succeed on the other.
  const second = await startPanel({ data: panel.data });
  onTestFinished(() => second.stop());
  // Must be in place before the app starts and syncs, or the app would not learn of the second
  // address.
  panel.respond(bootstrapPath, 200, bootstrapDocument(panel.data.key, { api: [panel.url, second.url] }));
  const app = await start({ panel });
  await app.store.get(subscriptionServiceProvider).sync();
  // Either panel may win the race, so the roles follow the endpoint in use and not the order of
  // creation.
  const [current, spare] =
    app.store.get(apiEndpointProvider) === panel.url ? [panel, second] : [second, panel];
  return { ...app, current, spare };
}

/**
 * Throws on a success, so a call that unexpectedly works fails the test instead of skipping its
 * checks.
 */
function errorOf(result: XbResult<unknown>) {
  if (result.ok) throw new Error('The call succeeded');
  return result.error;
}

type Service = Awaited<ReturnType<typeof start>>['service'];

// Calls that change something or send an e-mail. Repeating one whose response is merely late could
// carry it out twice, such as two transfers of 1 yuan.
test.each<[string, (service: Service) => Promise<XbResult<unknown>>]>([
  [transfer, (service) => service.transferCommissionToBalance(1)],
  ['/api/v1/user/order/save', (service) => service.createOrder(1n, 'yearly')],
  ['/api/v1/user/order/checkout', (service) => service.checkout('1', '1')],
  ['/api/v1/user/order/cancel', (service) => service.cancelOrder('1')],
  ['/api/v1/user/ticket/withdraw', (service) => service.withdrawCommission({ method: 'USDT', account: 'a' })],
  ['/api/v1/user/invite/save', (service) => service.generateInviteCode()],
  ['/api/v1/passport/auth/register', (service) => service.register('a@b', 'password', '123456')],
  ['/api/v1/passport/auth/forget', (service) => service.forgotPassword(email, '123456', 'password')],
  ['/api/v1/passport/comm/sendEmailVerify', (service) => service.sendEmailVerifyCode(email)],
])(
  '%s reaches the panel once when its response is too late, and the endpoint changes',
  async (path, write) => {
    const { service, store, current, spare } = await startWithSpare();
    shortenTimeout(path);
    // The request arrives but gets no response, so the failure has `neverSent` false and its
    // outcome is unknown.
    current.fail(path, 'silent');

    expect(isOutcomeUnknown(errorOf(await write(service)))).toBe(true);
    // One request on the first panel and none on the spare: the write was not repeated anywhere.
    expect([current.received(path).length, spare.received(path).length]).toEqual([1, 0]);
    // Later calls still profit from the failure, because the endpoint changes even though this
    // write is given up.
    expect(store.get(apiEndpointProvider)).toBe(spare.url);
  },
);

test('a write that never left is sent to another endpoint', async () => {
  skipBackoff();
  const { service, current, spare } = await startWithSpare();
  // A stopped server accepts no connection, so the write cannot have been carried out and may be
  // repeated.
  await current.stop();
  expect(await service.transferCommissionToBalance(19.99)).toEqual({ ok: true, value: true });
  // The amount must arrive as whole cents. In floating point 19.99 * 100 is 1998.9999999999998,
  // which cutting off the decimals would turn into 1998.
  expect(spare.received(transfer).map(({ body }) => body)).toEqual([{ transfer_amount: 1999 }]);
});

test('a login is sent to another endpoint if nobody has responded, but not if the panel has', async () => {
  const { service, current, spare } = await startWithSpare();
  const path = '/api/v1/passport/auth/login';
  // Starting the app may have sent requests already; emptying both lists lets the counts begin at
  // zero.
  for (const panel of [current, spare]) panel.requests.length = 0;
  const counts = () => [current, spare].map((panel) => panel.received(path).length);
  shortenTimeout(path);
  current.fail(path, 'silent');
  expect(await service.login(email, 'password')).toMatchObject({ ok: true });
  // The silent endpoint got the first try and the spare the second. Unlike the writes above, a
  // login may be sent twice.
  expect(counts()).toEqual([1, 1]);

  spare.respond(path, 500, { message: 'Server Error' });
  expect(errorOf(await service.login(email, 'password')).$kind).toBe('XbServer');
  // The second login starts at the spare, which answers with status 500. That counts as a response
  // of the panel, so only the spare's count rises, from 1 to 2.
  expect(counts()).toEqual([1, 2]);
});

test('a call whose endpoint sends a page with status 429 is sent to another one', async () => {
  const { service, current, spare } = await startWithSpare();
  // The HTML page shows that a gateway answered and not the panel, so the status is no rate limit
  // of the panel and another endpoint is worth a try.
  current.respond('*', 429, page);
  expect(await service.getPlans()).toMatchObject({ ok: true });
  const plans = '/api/v1/user/plan/fetch';
  expect([current, spare].map((panel) => panel.received(plans).length)).toEqual([1, 1]);
});

// The columns are a label, the time that each reading of the clock adds, and the expected number
// of requests. With a clock that stands still the read is sent six times; when each reading adds
// 1500 it gives up after three.
test.each([
  ['quickly', 0, 6],
  ['slowly', 1500, 3],
])('while no endpoint responds to a probe, a read that fails %s', async (_how, step, count) => {
  let time = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => (time += step));
  onTestFinished(() => void vi.restoreAllMocks());
  skipBackoff();
  const { service, store, current } = await startWithSpare();
  // Stands for a search that finds no working endpoint, so every try goes to `current` and can be
  // counted there.
  vi.spyOn(store.get(injectedRaceControllerProvider)!, 'failOverApi').mockResolvedValue(false);
  current.respond('*', 502, '');
  expect(errorOf(await service.getPlans()).$kind).toBe('XbNetwork');
  expect(current.received('/api/v1/user/plan/fetch')).toHaveLength(count);
});

test('an outage ends with the second try of a call, also if the endpoint responds to no probe', async () => {
  skipBackoff();
  const { service, store, current } = await startWithSpare();
  const race = store.get(injectedRaceControllerProvider)!;
  vi.spyOn(race, 'failOverApi').mockResolvedValue(false);
  const endOutage = vi.spyOn(race, 'endOutage');
  // Only the first three requests fail. As `failOverApi` keeps returning false, it is the call's
  // own success that has to end the outage.
  current.fail('/api/v1/user/plan/fetch', 'server-error', 3);
  expect(await service.getPlans()).toMatchObject({ ok: true });
  expect(endOutage).toHaveBeenCalledOnce();
});

test('a read is repeated on another endpoint after a network failure, but not after a rejection', async () => {
  const { service, store, current, spare } = await startWithSpare();
  // An unknown order is a rejection by the panel itself; another endpoint would give the same
  // answer.
  expect(errorOf(await service.getOrder('unknown'))).toMatchObject({ $kind: 'XbBusiness' });
  // The same status 429 as in the gateway test, but with the panel's JSON message, so it is a rate
  // limit and the endpoint stays.
  current.respond('/api/v1/user/plan/fetch', 429, { message: 'Too Many Attempts.' });
  expect(errorOf(await service.getPlans())).toMatchObject({ $kind: 'XbRateLimit' });
  expect(store.get(apiEndpointProvider)).toBe(current.url);

  // A Wi-Fi sign-in page comes with status 200, so the content and not the status must reveal the
  // network failure. Both paths are replaced because the invite overview asks for both.
  current.respond('/api/v1/user/invite/fetch', 200, '<p>Sign in to this Wi-Fi</p>');
  current.respond('/api/v1/user/info', 200, '<p>Sign in to this Wi-Fi</p>');
  expect(await service.getInviteInfo()).toMatchObject({ value: { inviteCode: 'ANNA2024' } });
  expect(store.get(apiEndpointProvider)).toBe(spare.url);
});

test('calls that fail one after the other on the same endpoint all move to the next one', async () => {
  skipBackoff();
  const { service, store, current, spare } = await startWithSpare();
  const [plans, orders] = ['/api/v1/user/plan/fetch', '/api/v1/user/order/fetch'];
  for (const path of [plans, orders]) current.respond(path, 502, '');
  // Holds back the first request for orders, so that it fails only after the plans have moved the
  // endpoint.
  current.fail(orders, 'silent', 1);
  const late = service.getOrders();
  // Without this wait the plans could change the endpoint before the orders were sent, and both
  // calls would not fail on the same one.
  await current.arrival(orders);
  expect(await service.getPlans()).toMatchObject({ ok: true });
  current.release();
  expect(await late).toMatchObject({ ok: true });
  // The late failure concerns an endpoint that was already left. If it caused another change, the
  // app would be back on `current`.
  expect(store.get(apiEndpointProvider)).toBe(spare.url);
});

test('while calls fail on every endpoint, its changes do not sync the subscription again', async () => {
  const { service, store, current, spare } = await startWithSpare();
  // Replaced only after the start, which needs the real sync.
  const sync = vi.spyOn(store.get(subscriptionServiceProvider), 'sync').mockResolvedValue('failed');
  for (const panel of [current, spare]) panel.fail('/api/v1/user/getSubscribe', 'server-error');
  const changed = vi.fn();
  // `store.sub` returns the function that ends the subscription, which runs when the test is over.
  onTestFinished(store.sub(apiEndpointProvider, changed));
  for (let i = 0; i < 3; i++) await service.getSubscription();
  // At least three changes prove that the endpoint really moved; otherwise the next check would
  // pass without testing anything.
  expect(changed.mock.calls.length).toBeGreaterThan(2);
  expect(sync).not.toHaveBeenCalled();
});

// `test.for` passes each row as one array, unlike `test.each`, hence the destructured parameter.
test.for([
  ['server-error', 'XbNetwork'],
  ['expired', 'XbUnauthorized'],
] as const)('an invite overview that fails with %s is reported as %s', async ([how, $kind]) => {
  skipBackoff();
  const { service, panel } = await start();
  // Only the overview fails while the user's data still loads, so the reported kind must come from
  // the cause of the overview's error.
  panel.fail('/api/v1/user/invite/fetch', how);
  expect(errorOf(await service.getInviteInfo())).toMatchObject({ $kind });
});

test('a rejection inside a 200 response is a failure that shows the fallback text', async () => {
  const { service, panel } = await start();
  // Set for every path, and after the start, which has to sign in first.
  panel.fail('*', 'rejection');
  const results = await Promise.all([
    service.transferCommissionToBalance(1),
    service.withdrawCommission({ method: 'USDT', account: 'a' }),
    service.sendEmailVerifyCode(email),
    service.forgotPassword(email, '123456', 'password'),
    service.login(email, 'password'),
  ]);
  // The message is empty, so the screen's own text appears. The panel did answer, so the outcome
  // is known and another try needs no reload.
  for (const error of results.map(errorOf))
    expect([xbErrorMessage(error, 'fallback'), isOutcomeUnknown(error)]).toEqual(['fallback', false]);
});

test('a message is translated even when the password is one of its words, and masked otherwise', async () => {
  const { service, panel } = await start();
  const shown = async (message: string) => {
    for (const path of ['login', 'forget']) panel.respond(`/api/v1/passport/auth/${path}`, 422, { message });
    const results = [
      await service.login(email, 'password'),
      await service.forgotPassword(email, '123456', 'password'),
    ];
    return results.map((result) => xbErrorMessage(errorOf(result), ''));
  };
  // The password in use is the word "password". Masking first would turn the message into "The …
  // must be", which no longer matches a known text.
  expect(await shown('The password must be at least 10 characters.')).toEqual([
    '密码至少需要 8 位',
    '密码至少需要 8 位',
  ]);
  // A text without a translation is shown in the panel's words, with the password replaced by "…".
  expect(await shown('密码 password 太常见')).toEqual(['密码 … 太常见', '密码 … 太常见']);
});

const networkText = '网络异常，请检查网络后重试';

// Pages of a gateway read as network trouble whatever their status. JSON messages are translated,
// or shown as they are when readable, but database errors are hidden even if they contain Chinese.
// A success with senseless data has no message, so the fallback appears.
test.each<[number, unknown, string]>([
  [401, page, networkText],
  [404, page, networkText],
  [429, page, networkText],
  [502, page, networkText],
  [429, { message: 'Too Many Attempts.' }, '请求过于频繁，请稍后重试'],
  [400, { message: "SQLSTATE[42S22]: Unknown column '价格'" }, '操作失败，请稍后重试'],
  [400, { message: 'Insufficient balance' }, '余额不足'],
  [400, { message: '该优惠券仅限新用户' }, '该优惠券仅限新用户'],
  [200, { status: 'success', data: 5 }, 'fallback'],
])('status %i with %j reads %s, and the user stays signed in', async (status, content, text) => {
  skipBackoff();
  const { service, panel, store } = await start();
  for (const path of ['order/save', 'knowledge/fetch', 'plan/fetch'])
    panel.respond(`/api/v1/user/${path}`, status, content);
  const results: XbResult<unknown>[] = [await service.getTutorialDetail(1n), await service.getPlans()];
  if (status !== 200) results.push(await service.createOrder(1n, 'yearly'));
  expect(results.map((result) => xbErrorMessage(errorOf(result), 'fallback'))).toEqual(
    results.map(() => text),
  );
  // Matters most for the 401 page: it comes from a gateway, so it must not end the session.
  expect(store.get(ownerKeyProvider)).not.toBeNull();
});

// Neither reply is a verdict on the code. A success with null would tell the user that the coupon
// is invalid.
test.each<[number, unknown]>([
  [404, page],
  [429, { message: 'Too Many Attempts.' }],
])('status %i with %j says nothing about a coupon', async (status, content) => {
  skipBackoff();
  const { service, panel } = await start();
  panel.respond('/api/v1/user/coupon/check', status, content);
  expect((await service.checkCoupon('HALF', 1n, 'yearly')).ok).toBe(false);
});

test('a call whose session has ended returns nothing of it; an expired login is named', async () => {
  const { service, panel, store } = await start();
  const orders = '/api/v1/user/order/fetch';
  panel.fail(orders, 'silent');
  const late = service.getOrders();
  // The request must have reached the panel before the account changes, or the call might belong
  // to the new session.
  await panel.arrival(orders);
  await store.get(authStateNotifierProvider).signIn('boris@example.com', 'password');
  panel.release();
  // `toBe` checks for the shared failure object itself, so nothing of the first account's orders
  // can be in the result.
  expect(await late).toBe(sessionEndedFailure);

  await store.get(subscriptionServiceProvider).sync();
  // The same path in a session that still runs: here the expired login is reported instead of a
  // cancelled call.
  panel.fail(orders, 'expired');
  expect(errorOf(await service.getOrders()).$kind).toBe('XbUnauthorized');
});

test('an order goes from coupon to payment', async () => {
  const { service, panel } = await start();
  expect(await service.checkCoupon('OLD', 1n, 'yearly')).toEqual({ ok: true, value: null });
  expect(await service.checkCoupon('HALF', 1n, 'yearly')).toMatchObject({ value: { type: 2, value: 50 } });
  await service.createOrder(1n, 'yearly', 'HALF');
  const { tradeNo } = panel.data.orders[0]!;
  // The amounts add up: 64.5 + 10.5 + 75 is 150. Half of that is the discount of 75, the balance
  // pays 10.5, and 64.5 is left to pay.
  expect(await service.getOrder(tradeNo)).toMatchObject({
    value: {
      summary: { planName: '标准套餐', period: 'yearly', status: 'pending', totalAmountYuan: 64.5 },
      balanceAmountYuan: 10.5,
      discountAmountYuan: 75,
      surplusAmountYuan: null,
    },
  });
  expect(await service.checkout(tradeNo, '1')).toMatchObject({ value: { $kind: 'CheckoutUiQrCode' } });
  expect(await service.checkout(tradeNo, '2')).toMatchObject({ value: { $kind: 'CheckoutUiRedirect' } });
});

test('the subscription is cached with its e-mail and UUID masked', async () => {
  const { service, panel, store } = await start();
  const { uuid } = panel.data.accounts[0]!;
  // The caller gets the full e-mail and UUID; only the stored copy is masked. The usage is 8 GiB
  // in bytes.
  expect(await service.getSubscription()).toMatchObject({ value: { email, uuid, usedBytes: 8 * 2 ** 30 } });
  // The key is written out, so a changed prefix, which would orphan stored copies, fails here.
  const cached = await preferences.get(`xb_subscription_cache_v1_${store.get(ownerKeyProvider)}`);
  expect(JSON.parse(cached as string)).toMatchObject({
    email: 'an***@example.com',
    uuid: `${uuid.slice(0, 8)}***`,
    planId: 1,
  });
});

test('a tutorial gets the site that the panel names, which is remembered once it is known', async () => {
  const { service, panel } = await start({ brand: { WEBSITE_URL: '' } });
  const config = '/api/v1/guest/comm/config';
  const siteBaseUrl = `${panel.url}/`;
  // With no site known yet, the failed lookup gives null but does not fail the tutorial.
  panel.respond(config, 404, '');
  expect(await service.getTutorialDetail(1n)).toMatchObject({ value: { siteBaseUrl: null } });
  panel.recover();
  expect(await service.getTutorialDetail(1n)).toMatchObject({ value: { siteBaseUrl } });
  // The panel no longer names its site, so this result can only come from what the service
  // remembered.
  panel.respond(config, 404, '');
  expect(await service.getTutorialDetail(1n)).toMatchObject({ value: { siteBaseUrl } });
});
