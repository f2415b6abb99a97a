import { expect, test } from 'vitest';
import { xbErrorMessage } from './error-texts.ts';
import { sessionEndedFailure, type XbDomainError } from './results.ts';

test.each<[XbDomainError, string]>([
  [sessionEndedFailure.error, '网络异常，请检查网络后重试'],
  [{ $kind: 'XbRateLimit', message: '', retryAfterMinutes: 0 }, '请求过于频繁，请 0 分钟后重试'],
  [{ $kind: 'XbRateLimit', message: '', retryAfterMinutes: null }, '请求过于频繁，请稍后重试'],
  [{ $kind: 'XbUnexpected', message: '  ', operation: 'login' }, 'fallback'],
  [{ $kind: 'XbServer', message: '  ' }, '服务异常，请稍后重试'],
  [{ $kind: 'XbBusiness', message: '', kind: 'generic' }, '操作失败，请稍后重试'],
  [{ $kind: 'XbBusiness', message: 'Wrong password', kind: 'insufficientBalance' }, '余额不足'],
  [{ $kind: 'XbBusiness', message: 'The code is required', kind: 'validationFailed' }, '请输入验证码'],
])('%j reads %s', (error, text) => {
  expect(xbErrorMessage(error, 'fallback')).toBe(text);
});

test.each([
  ['Wrong password: at least 8 characters', '密码至少需要 8 位'],
  ['Incorrect email or password', '邮箱或密码错误'],
  ['Invalid email code', '邮箱格式不正确'],
  ['The email has already been taken', '邮箱已被使用，请直接登录'],
  ['Verification expired', '验证码错误或已过期'],
  [' The Given Data Was Invalid. ', '请检查输入项'],
  [' 该订阅已售罄，请更换其它订阅 ', '该订阅已售罄，请更换其它订阅'],
  ['"…" 太常见', '"…" 太常见'],
  ['USDT 地址有误', 'USDT 地址有误'],
  ['Server Error', '操作失败，请稍后重试'],
  ["SQLSTATE[23000]: Duplicate entry '标准套餐' for key 'name'", '操作失败，请稍后重试'],
])('the message %j reads %s', (message, text) => {
  expect(xbErrorMessage({ $kind: 'XbBusiness', kind: 'generic', message }, 'fallback')).toBe(text);
});
