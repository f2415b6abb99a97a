/*
 * Follows an account from registration to a session, then checks single calls with prepared
 * responses. `login`, `register` and `sendEmailVerifyCode` turn failures into a result with `ok:
 * false`, while `resetPassword` returns a bare boolean and throws. The expectations differ
 * accordingly.
 */
import { expect, test } from 'vitest';
import { connectPanel } from '../../../testing/panel/connect-panel.ts';
import { emailCode } from '../../../sample/data.ts';

const connected = connectPanel();

test('a user registers with a code, signs in, and sets a new password', async () => {
  const { sdk } = connected;
  const { auth } = sdk;
  const email = 'new@example.com';
  expect(await auth.register(email, 'password', '000000')).toMatchObject({
    ok: false,
    error: { $kind: 'BusinessError', kind: 'invalidEmailCode', message: '邮箱验证码有误' },
  });
  expect(await auth.sendEmailVerifyCode(email)).toEqual({ ok: true, value: true });
  expect(await auth.sendEmailVerifyCode(email)).toMatchObject({
    error: { kind: 'emailVerifyCodeRateLimit' },
  });
  // The value is true because the response data has a `token` field, not merely because the
  // account exists.
  expect(await auth.register(email, 'password', emailCode)).toEqual({
    ok: true,
    value: true,
  });

  await auth.sendEmailVerifyCode(email);
  expect(await auth.resetPassword(email, emailCode, 'new password')).toBe(true);
  expect(await auth.login(email, 'password')).toMatchObject({
    ok: false,
    error: { $kind: 'BusinessError', statusCode: 400, message: '邮箱或密码错误' },
  });
  const login = await auth.login(email, 'new password');
  if (!login.ok) throw new Error(login.error.message);
  // `login` only returns the token. It has to be saved before a call that needs the session, such
  // as `getUserInfo`.
  await sdk.saveTokenForSession(login.value, sdk.currentAuthSession.revision);
  expect(await sdk.user.getUserInfo()).toMatchObject({ email });
});

test('an expected rejection is reported as such and keeps its wording, even if that contains the password', async () => {
  const { panel, sdk, logs } = connected;
  // The wording contains the very password sent below, so removing that password from the log line
  // would garble the message.
  const message = 'Incorrect email or password';
  panel.respond('/api/v1/passport/auth/login', 400, { status: 'fail', message });
  expect(await sdk.auth.login('anna@example.com', 'password')).toMatchObject({ error: { message } });
  expect(JSON.parse(logs.at(-1)!)).toMatchObject({ kind: 'business_rule', statusCode: 400, message });
  expect(logs.filter((line) => line.startsWith('warning'))).toEqual([]);
});

// `register` looks for a `token` key in an object. The empty object lacks the key, and the other
// three values are not objects, so each gives false without an error.
test.each([[{}], [null], [true], ['text']])(
  'a registration response of %j is a success without a token',
  async (data) => {
    const { panel, sdk } = connected;
    panel.respond('/api/v1/passport/auth/register', 200, { status: 'success', data });
    expect(await sdk.auth.register('new@example.com', 'password')).toEqual({ ok: true, value: false });
    // The code defaults to an empty string, and `email_code` is then left out of the body
    // altogether.
    expect(panel.requests[0]?.body).toEqual({ email: 'new@example.com', password: 'password' });
  },
);

test('invalid arguments fail before anything is sent', async () => {
  const { panel, sdk } = connected;
  const { auth } = sdk;
  // The order of the checks decides the message when both arguments are bad: `login` tests the
  // e-mail first, `register` the password.
  const failures = [
    await auth.login('', 'short'),
    await auth.login('a@example.com', 'short'),
    await auth.register('', 'short'),
    await auth.register('a@example.com', 'password', '12345'),
    await auth.sendEmailVerifyCode(''),
  ];
  expect(failures.map((result) => !result.ok && result.error.message)).toEqual([
    'email cannot be empty',
    'password must be at least 8 characters (backend AuthLogin:18 strict check)',
    'password must be at least 8 characters (backend AuthRegister:18 strict check)',
    'emailCode must be exactly 6 digits (backend RegisterService:86 strict check)',
    'email cannot be empty',
  ]);
  // An empty code is allowed when registering but not here, and the failure arrives as a rejected
  // promise.
  await expect(auth.resetPassword('a@example.com', '', 'password')).rejects.toThrow('exactly 6 digits');
  expect(panel.requests).toEqual([]);
});

// `auth_data` wins over `token` unless it is null or absent. An empty string is neither, so the
// third case fails although `token` is filled. The last case shows that an unreadable secret is
// named by its field, without its value.
test.each([
  [
    { auth_data: 'Bearer a', token: 'b' },
    { ok: true, value: 'Bearer a' },
  ],
  [{ token: 'b' }, { ok: true, value: 'b' }],
  [{ auth_data: '', token: 'b' }, { error: { message: 'Login response empty', statusCode: 200 } }],
  [null, { error: { message: 'Login response data field is not an object', statusCode: 400 } }],
  [{ token: 5 }, { error: { message: 'Login failed: token: this secret cannot be read' } }],
])('a login response of %j', async (data, result) => {
  // Each case runs with and without the `status` field and must give the same result.
  for (const body of [{ status: 'success', data }, { data }]) {
    connected.panel.respond('/api/v1/passport/auth/login', 200, body);
    expect(await connected.sdk.auth.login('anna@example.com', 'password')).toMatchObject(result);
  }
});

test('a rejection in a 200 response is not a success', async () => {
  const { panel, sdk } = connected;
  for (const path of ['passport/auth/forget', 'passport/comm/sendEmailVerify'])
    panel.fail(`/api/v1/${path}`, 'rejection');
  expect(await sdk.auth.resetPassword('anna@example.com', '123456', 'password')).toBe(false);
  // Here `ok` says that the call completed, and `value` whether the code was sent, so callers have
  // to look at both.
  expect(await sdk.auth.sendEmailVerifyCode('anna@example.com')).toEqual({ ok: true, value: false });
});
