/*
 * Runs the whole app module against a simulated panel and checks what a sign-in, registration,
 * sign-out, expiry or restart leaves behind. Who is signed in is asked of the panel through a real
 * request, and what is stored is read through the bridge, so that both count and not only the
 * state in memory. A restart replaces the store while the stored data stays. Races are made
 * repeatable by holding back one request or bridge call, acting meanwhile, and then releasing it.
 */
import { describe, expect, onTestFinished, test } from 'vitest';
import { bridge } from '../../../bridge/client.ts';
import { emailCode, newAccount } from '../../../sample/data.ts';
import { fillDisk } from '../../../testing/full-disk.ts';
import { holdCall } from '../../../testing/hold-call.ts';
import { startPanelApp } from '../../../testing/panel/panel-app.ts';
import { startModule, stopModule } from '../../../testing/panel/start-module.ts';
import type { Store } from '../../common/atoms.ts';
import type { TokenStorage } from '../../panelkit/token-storage.ts';
import { profilesProvider } from '../../providers/database/profiles.ts';
import { userProfileProvider } from '../panel/account-data.ts';
import { markNoticesRead, noticeStateProvider } from '../panel/notices.ts';
import { xboardServiceProvider } from '../panel/xboard-service.ts';
import { authExpiryNoticeProvider, authStateProvider, ownerKeyProvider } from '../state.ts';
import { subscriptionServiceProvider } from '../subscription/sync.ts';
import { authStateNotifierProvider } from './session.ts';
import { createTokenStorage } from './token-storage.ts';

const anna = 'anna@example.com';
const boris = 'boris@example.com';
const login = '/api/v1/passport/auth/login';
const register = '/api/v1/passport/auth/register';

/**
 * With an email, the first sync gives the account a profile, so that an empty profile list later
 * proves a clean-up.
 */
async function start(options?: Parameters<typeof startPanelApp>[0]) {
  const app = await startPanelApp(options);
  if (options?.email) await app.store.get(subscriptionServiceProvider).sync();
  return { ...app, session: app.store.get(authStateNotifierProvider) };
}

/** As panels do that leave the login to the app. */
function answerWithTrue({ panel }: App): void {
  // The answer carries no token, so register() depends on the login that follows it, and that
  // login needs this account.
  panel.data.accounts.push(newAccount('new@example.com', { password: 'password' }));
  panel.respond(register, 200, { status: 'success', data: true });
}

/**
 * A new storage instance has no token in memory, so this shows what is really stored.
 */
const storedToken = () => createTokenStorage().readToken();
/**
 * As one text, so that a search finds an owner key or a secret in names as well as values.
 */
const storedPreferences = async () => JSON.stringify(await bridge.call('preferences.read'));

/** Who the panel takes the app for; null when the app is signed out. */
async function signedInAs(store: Store): Promise<string | null> {
  const result = await store.get(xboardServiceProvider).getSubscription();
  // Checked on each call: the app's own state must agree with the panel's answer.
  expect(store.get(authStateProvider)).toBe(result.ok ? 'authenticated' : 'unauthenticated');
  return result.ok ? result.value.email : null;
}

function restart(store: Store): Promise<Store> {
  stopModule(store);
  return startModule();
}

test('a login survives a restart without a secret in the preferences, and a sign-out does too', async () => {
  const { session, store, panel } = await start();
  expect(await session.signIn(' Anna@Example.com ', 'password')).toEqual({ $kind: 'signedIn' });
  await store.get(subscriptionServiceProvider).sync();
  const restarted = await restart(store);
  expect(await signedInAs(restarted)).toBe(anna);
  // The owner key is derived from the token. If it changed here, the start would remove the
  // account's preferences as stray.
  expect(restarted.get(ownerKeyProvider)).toBe(store.get(ownerKeyProvider));
  const { uuid, subscribeToken } = panel.data.accounts[0]!;
  for (const secret of [...panel.data.sessions.keys(), uuid, subscribeToken])
    expect(await storedPreferences()).not.toContain(secret);

  expect(await restarted.get(authStateNotifierProvider).signOut()).toMatchObject({ ok: true });
  // Only another restart shows that the sign-out reached the storage, not just the running module.
  expect(await signedInAs(await restart(restarted))).toBeNull();
});

type App = Awaited<ReturnType<typeof start>>;

// The last value is who must be signed in afterwards. In the third case signOut() queues its
// clean-up first and signIn() waits behind it, so that the deletion cannot hit the token of the
// next account.
test.each<[string, (app: App) => Promise<unknown>, string | null]>([
  ['a sign-out', ({ session }) => session.signOut(), null],
  ['another sign-in', ({ session }) => session.signIn(boris, 'password'), boris],
  [
    'a sign-in that does not wait for the sign-out',
    ({ session }) => Promise.all([session.signOut(), session.signIn(boris, 'password')]),
    boris,
  ],
])('nothing of the previous account is left after %s', async (_name, leave, next) => {
  const app = await start({ email: anna });
  const { store, panel } = app;
  const owner = store.get(ownerKeyProvider)!;
  onTestFinished(store.sub(userProfileProvider, () => {}));
  await store.set(userProfileProvider);
  const notices = await store.set(noticeStateProvider);
  if (notices.ok) await markNoticesRead(store, notices.value);
  // Three parts mean two occurrences of the owner key: one for the subscription cache, one for the
  // notice marks.
  expect((await storedPreferences()).split(owner)).toHaveLength(3);
  expect(store.get(profilesProvider)).toHaveLength(1);

  const subscription = '/api/v1/user/getSubscribe';
  panel.fail(subscription, 'silent', 1);
  // Earlier requests are counted, so that the wait below ends with the new request and not with an
  // old one.
  const requests = panel.received(subscription).length;
  const late = store.set(userProfileProvider);
  await panel.arrival(subscription, requests + 1);
  await leave(app);
  // The answer for the previous account arrives only now, after the change, and must not bring its
  // data back.
  panel.release();
  await late;

  expect(store.get(userProfileProvider).value?.email).not.toBe(anna);
  // No polling is needed: signOut() and #adopt() both wait for the clean-up before they resolve.
  expect(await storedPreferences()).not.toContain(owner);
  expect(store.get(profilesProvider)).toEqual([]);
  expect(await signedInAs(store)).toBe(next);
  // Leaving on purpose is no expiry. #forgetAccount() has cleared the SDK revision, so the
  // listener in restore() ignores the end of that session.
  expect(store.get(authExpiryNoticeProvider)).toBe(0);
});

test('a start removes the preferences of a sign-out that was killed halfway, and keeps those of a login', async () => {
  const { store } = await start({ email: anna });
  const owner = store.get(ownerKeyProvider)!;
  await store.set(userProfileProvider);
  const notices = await store.set(noticeStateProvider);
  if (notices.ok) await markNoticesRead(store, notices.value);
  const restarted = await restart(store);
  expect((await storedPreferences()).split(owner)).toHaveLength(3);

  stopModule(restarted);
  // Only the token is deleted, with no module running, which leaves the preferences as a sign-out
  // would that was cut off between its steps.
  await createTokenStorage().deleteToken();
  await startModule();
  // Polled, because restore() does not wait for this clean-up. Without an owner, every entry with
  // an owner key is stray.
  await expect.poll(storedPreferences).not.toContain(owner);
});

test.each([
  ['a sign-out', (storage: TokenStorage) => storage.deleteToken(), 0],
  ['a new token', (storage: TokenStorage) => storage.writeToken('next'), 1],
])(
  'a start removes the old token that a kill during %s has left, and no other secret',
  async (_name, change, kept) => {
    const { store, panel } = await start({ email: anna });
    stopModule(store);
    const names = () => bridge.call('secret.names');
    const [old = ''] = await names();
    // The second name shares its beginning and its last 24 characters with the old item, so a
    // match on either end alone would delete it wrongly.
    const foreign = ['password', `${old.slice(0, -24)}beta_${old.slice(-24)}`];
    for (const name of foreign) await bridge.call('secret.write', name, 'x');
    // A deletion is a write of null, so this holds back the removal of the old item, and nothing
    // here releases it.
    const kill = holdCall(new RegExp(`secret\\.write","${old}`));
    await change(createTokenStorage());
    await kill.reached;
    const left = await names();
    // The two foreign secrets and the old item make 3 after a sign-out; the item of the new token
    // makes it 4.
    expect(left).toHaveLength(foreign.length + 1 + kept);

    // The panel does not know the new token, and must not end its session.
    panel.fail('*', 'server-error');
    await startModule();
    await expect.poll(names).toEqual(left.filter((name) => name !== old));
  },
);

test('an expired login signs out and raises one notice', async () => {
  const { store, panel } = await start({ email: anna });
  const service = store.get(xboardServiceProvider);
  panel.data.sessions.clear();
  // Both requests meet the ended session, yet the count must be 1: after the first change the
  // listener no longer recognizes the revision as its own.
  await Promise.all([service.getPlans(), service.getOrders()]);
  expect([store.get(authStateProvider), store.get(authExpiryNoticeProvider)]).toEqual(['unauthenticated', 1]);
  expect(await storedToken()).toBeNull();
  await expect.poll(() => store.get(profilesProvider)).toEqual([]);
});

test('a sign-out that cannot delete the token says so, finishes the rest, and can be repeated', async () => {
  const { session, store } = await start({ email: anna });
  // Secrets can still be written, but the record that names the token's item is in the preferences
  // and cannot be changed.
  const disk = fillDisk((name) => name === 'preferences.write');
  expect(await session.signOut()).toMatchObject({ error: { message: '部分本地会话数据清理失败' } });
  // The local sign-out comes before the storage steps, and a failed step does not stop the removal
  // of the profiles.
  expect([await signedInAs(store), store.get(profilesProvider)]).toEqual([null, []]);
  disk.free();
  // signOut() does not ask whether anybody is signed in, so a second call runs the same deletions
  // again.
  expect(await session.signOut()).toMatchObject({ ok: true });
  expect(await storedToken()).toBeNull();
});

test('a failed sign-in keeps the previous account', async () => {
  const { session, store } = await start({ email: anna });
  expect(await session.signIn(boris, 'not the password')).toEqual({
    $kind: 'failed',
    message: '邮箱或密码错误',
  });
  // This time the panel accepts the login and storing the token fails. #adopt() returns before it
  // forgets the previous account, so that account and its profile stay.
  const disk = fillDisk((name) => name === 'preferences.write');
  expect(await session.signIn(boris, 'password')).toMatchObject({
    message: '手机存储空间不足，请清理后重试',
  });
  disk.free();
  expect([await signedInAs(store), store.get(profilesProvider).length]).toEqual([anna, 1]);
});

test('without the brand’s key nobody can sign in', async () => {
  const { session, store } = await start({ brand: { BOOTSTRAP_KEY: '' } });
  // This is the text of #adopt() for a token that could not be saved for a reason other than a
  // full disk.
  expect(await session.signIn(anna, 'password')).toMatchObject({ message: '登录信息保存失败，请重试' });
  expect(await signedInAs(store)).toBeNull();
});

/** Each starts to hold a sign-in back at one stage. */
const stages = {
  'waits for the panel'({ panel }: App) {
    // The login arrives but stays unanswered until release(), so the attempt is overtaken before
    // it has a token.
    panel.fail(login, 'silent', 1);
    return { reached: panel.arrival(login), release: () => panel.release() };
  },
  'stores its token': () => holdCall(/secret\.write/),
};

describe.each(Object.entries(stages))('a sign-in that still %s', (_stage, hold) => {
  test.each<[string, (app: App) => Promise<unknown>, string | null]>([
    ['a sign-out', ({ session }) => session.signOut(), null],
    ['another sign-in', ({ session }) => session.signIn(boris, 'password'), boris],
    ['a sign-in that fails', ({ session }) => session.signIn(boris, 'not the password'), null],
  ])('gives way to %s', async (_name, overtake, next) => {
    const app = await start();
    const { reached, release } = hold(app);
    const first = app.session.signIn(anna, 'password');
    await reached;
    // Both signOut() and signIn() raise the attempt number before their first wait, so the first
    // attempt is already outdated when it is released.
    const second = overtake(app);
    release();
    // In the storing stage the token may already be saved. #establish() then refuses it, #adopt()
    // deletes it, and #runAttempt() turns the failure into this outcome.
    expect(await first).toEqual({ $kind: 'superseded' });
    await second;
    expect(await signedInAs(app.store)).toBe(next);
    // A token left by the overtaken attempt would show up here, as the start signs in with
    // whatever is stored.
    expect(await signedInAs(await restart(app.store))).toBe(next);
  });
});

// A null message stands for a successful sign-in.
test.each<[string, (app: App) => void, string | null]>([
  ['works', () => {}, null],
  ['returns no token', answerWithTrue, null],
  ['has no valid code', ({ panel }) => panel.data.codesSent.clear(), '验证码错误或已过期'],
  ['is rejected with status 200', ({ panel }) => panel.fail(register, 'rejection'), '注册失败，请重试'],
  ['cannot sign in', ({ panel }) => panel.fail(login, 'rejection'), '注册成功，请手动登录'],
])('a registration that %s', async (_name, prepare, message) => {
  const app = await start();
  const email = 'new@example.com';
  await app.store.get(xboardServiceProvider).sendEmailVerifyCode(email);
  // Runs after the code was sent, so that a case can take back a code that was valid.
  prepare(app);
  const outcome = await app.session.register(email, 'password', emailCode);
  expect(outcome).toEqual(message ? { $kind: 'failed', message } : { $kind: 'signedIn' });
  // Holds also when only the login failed: register() never adopts the token of the registration
  // itself.
  expect(await signedInAs(app.store)).toBe(message ? null : email);
});
