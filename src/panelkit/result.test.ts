/*
 * Checks how a thrown error becomes the `SdkError` that callers see. Each row passes an exception
 * and an operation name through `sdkErrorOf` and compares the fields that matter. The first rows
 * cover the choice by exception class, the next ones rate limits, and the last ones the wording of
 * the panel's messages.
 */
import { expect, test } from 'vitest';
import {
  ApiException,
  AuthException,
  NetworkException,
  ParameterException,
  XBoardException,
} from './exceptions.ts';
import { sdkErrorOf } from './result.ts';

/**
 * Passing null keeps null, since the default replaces only undefined. `sdkErrorOf` then reports
 * 400.
 */
const rejection = (message: string, status: number | null = 400) => new ApiException(message, status);
const login = 'auth.login';

// Neighbouring rows often differ in one point. A 503 is a ServerError only with the panel's words,
// and "has been sent" is a rate limit when sending a code but a wrong code when registering. A
// wait of 0 minutes counts as unknown, and only a forgotten password falls back to 5.
test.each([
  [new AuthException('x', 401), login, { $kind: 'UnauthorizedError', message: 'x' }],
  [
    new NetworkException('x', { statusCode: 503 }).withPanelWords('x'),
    login,
    { $kind: 'ServerError', statusCode: 503 },
  ],
  [new NetworkException('x', { statusCode: 503 }), login, { $kind: 'NetworkError', kind: 'unknown' }],
  [
    new NetworkException('x', { failure: 'idle-timeout' }),
    login,
    { $kind: 'NetworkError', kind: 'timeout', neverSent: false },
  ],
  [
    new NetworkException('getaddrinfo ENOTFOUND panel.example', { failure: 'unreachable', neverSent: true }),
    login,
    { kind: 'unknownHost', neverSent: true },
  ],
  [new NetworkException('refused', { failure: 'unreachable' }), login, { kind: 'connectionFailed' }],
  [new NetworkException('x', { statusCode: 302 }), login, { kind: 'unknown' }],
  [new XBoardException('x'), login, { $kind: 'SecurityError' }],
  [new ParameterException('x'), login, { $kind: 'UnexpectedError', operation: login }],
  [new RangeError('x'), login, { $kind: 'UnexpectedError', message: 'RangeError: x' }],

  [
    rejection('Too many errors, try again after 5 minutes.', 429),
    login,
    { kind: 'login', retryAfterMinutes: 5 },
  ],
  [rejection('请 3 分钟后再试', 429), 'auth.register', { kind: 'register', retryAfterMinutes: 3 }],
  [rejection('请 0 分钟后再试', 429), login, { retryAfterMinutes: null }],
  [rejection('Too Many Requests', 429), login, { kind: 'login', retryAfterMinutes: null }],
  [rejection('Reset failed', 429), 'auth.forgotPassword', { kind: 'forgotPassword', retryAfterMinutes: 5 }],

  [rejection('Invalid coupon', null), login, { $kind: 'BusinessError', statusCode: 400, kind: 'generic' }],
  [rejection('Whatever', 422), login, { kind: 'validationFailed' }],
  [rejection('Your account has been suspended'), login, { kind: 'banned' }],
  [
    rejection('Email verification code has been sent'),
    'auth.sendEmailVerifyCode',
    { kind: 'emailVerifyCodeRateLimit' },
  ],
  [rejection('Email verification code has been sent'), 'auth.register', { kind: 'invalidEmailCode' }],
  [rejection('Email verification code cannot be empty'), 'auth.register', { kind: 'emailVerifyCodeEmpty' }],
  [rejection('Incorrect email verification code'), 'auth.register', { kind: 'invalidEmailCode' }],
  [rejection('邮箱已在系统中存在'), 'auth.register', { kind: 'emailAlreadyExists' }],
])('%s in %s', (error, operation, expected) => {
  // `toMatchObject` compares just the listed fields, so a row may leave out `$kind` or the
  // message.
  expect(sdkErrorOf(error, operation)).toMatchObject(expected);
});
