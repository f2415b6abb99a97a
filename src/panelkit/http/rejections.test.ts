/*
 * Checks `rejectionKind` with one table of endpoint, status, body and expected kind. Most rows
 * change one detail of a body that would otherwise be accepted, so a failing row points at the
 * condition that broke.
 */
import { expect, test } from 'vitest';
import { rejectionKind } from './rejections.ts';

const login = 'POST /api/v1/passport/auth/login';
const coupon = 'POST /api/v1/user/coupon/check';
/**
 * The simplified Chinese wording, so it is found only through `rejectionVariants`. The explicit
 * nulls show that an empty `data` or `error` is ordinary.
 */
const wrongPassword = { status: 'fail', message: '邮箱或密码错误', data: null, error: null };

// An empty `trace` list already disqualifies a body, because the presence of the key counts and
// not its value. The coupon rows mark the limit of a placeholder: 3 matches, while the seven
// digits of 1234567 do not. In the last two rows only the path differs, as an authentication
// rejection needs one under `/api/v1/user/`.
test.each([
  [login, 400, wrongPassword, 'business_rule'],
  [login, 400, { message: ' Incorrect email or password ' }, 'business_rule'],
  [login, 500, wrongPassword, null],
  [login, 400, { ...wrongPassword, data: {} }, null],
  [login, 400, { ...wrongPassword, status: 'success' }, null],
  [login, 400, { ...wrongPassword, trace: [] }, null],
  [login, 400, { ...wrongPassword, code: 500 }, null],
  [login, 400, { ...wrongPassword, code: '500123' }, null],
  [login, 400, { message: 'Something else' }, null],
  [login, 422, { message: 'Something else', errors: { email: ['wrong'] } }, 'validation'],
  [login, 422, { message: 'Something else', errors: { email: [] } }, null],
  [login, 429, { message: '密码错误次数过多，请 5 分钟后再试' }, 'rate_limit'],
  [coupon, 400, { message: 'The coupon can only be used 3 per person' }, 'business_rule'],
  [coupon, 400, { message: 'The coupon can only be used 1234567 per person' }, null],
  ['GET /api/v1/user/info', 401, { message: 'Unauthenticated.' }, 'authentication'],
  ['GET /api/v1/guest/info', 401, { message: 'Unauthenticated.' }, null],
])('%s with %i and %j', (endpoint, status, body, kind) => {
  // The endpoint is written like the keys of `expectedRejections`, with one space, so splitting it
  // gives exactly two parts.
  const [method, path] = endpoint.split(' ') as [string, string];
  expect(rejectionKind(body, { method, path, status })).toBe(kind);
});
