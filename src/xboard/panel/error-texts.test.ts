/*
 * Checks which text a user reads for a failure, and which raw panel messages are held back. The
 * first two tables go through `xbErrorMessage`, where the kind of error decides and known English
 * messages are translated. The others call `readableMessage` directly, which has to return the
 * message unchanged or an empty string.
 */
import { expect, test } from 'vitest';
import { readableMessage, xbErrorMessage } from './error-texts.ts';
import { sessionEndedFailure, type XbDomainError } from './results.ts';

// A message of blanks counts as empty, so the fallback or the text of the kind appears. Zero
// minutes is still a stated time; only null gives the general text. A specific business kind such
// as `insufficientBalance` wins over its message.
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

// The order of the translation rows matters: the first message holds both "wrong" and "at least",
// and the row about length comes first. The last message matches no row and is returned trimmed.
test.each([
  ['Wrong password: at least 8 characters', '密码至少需要 8 位'],
  ['Incorrect email or password', '邮箱或密码错误'],
  ['Invalid email code', '邮箱格式不正确'],
  ['The email has already been taken', '邮箱已被使用，请直接登录'],
  ['Verification expired', '验证码错误或已过期'],
  ['Order does not exist', '订单不存在'],
  [' The Given Data Was Invalid. ', '请检查输入项'],
  [' 该订阅已售罄，请更换其它订阅 ', '该订阅已售罄，请更换其它订阅'],
])('the message %j reads %s', (message, text) => {
  expect(xbErrorMessage({ $kind: 'XbBusiness', kind: 'generic', message }, 'fallback')).toBe(text);
});

// Messages that do not begin in Chinese pass by their share of Chinese letters, at least one in
// seven. "Google Play / App Store 已下架" is just at the limit: 21 letters, 3 of them Chinese.
test.each([
  '"…" 太常见',
  'PayPal、Stripe 通道维护中，请选择支付宝',
  'USDT-TRC20 通道维护中，请稍后再试',
  'hotmail.com 邮箱暂不支持注册',
  'Google Play / App Store 已下架',
  '支付宝/PayPal/银行卡单笔最低 50 元',
  '⚠️【公告】ＰａｙＰａｌ 维护中！',
  '仅支持 Alipay / WeChat Pay / UnionPay / PayPal',
  '限购：Each user can only purchase once',
  "'优惠券已过期'",
  '请到 /user/ 页面绑定 Telegram',
  '请访问https://www.example.com/help/zh-cn?id=5，或联系 support@example.com',
  '请先访问 https://www.example.com/help/pay.html 完成实名认证',
  '请使用 gmail/outlook/qq.com 邮箱注册',
  '支付通道错误 code=1001，请联系客服 qq = 12345 wx=abc',
  '请前往 www.example.com/index.php 重新下单，公告见 /help/pay.html',
  '请选择月付/VIP/9.9元套餐',
  '地址 TQn9Y2khEsLJW1ChVWFMSMeRDow5KcbLSE 无效',
])('customers read %j', (message) => {
  expect(readableMessage(message)).toBe(message);
});

// Beginning in Chinese does not help a message that holds code, since code is tested first. "The
// 邮箱 field is required." fails by its share instead: 20 letters, where two Chinese ones allow 14.
test.each([
  'Server Error',
  'Undefined index: 支付方式',
  'The 邮箱 field is required.',
  "SQLSTATE[23000]: Duplicate entry '高级流量套餐（香港专线）' for key 'name'",
  'SQLSTATE[HY000] [2002] 由于目标计算机积极拒绝，无法连接。',
  'No query results for model [App\\Models\\标准流量套餐（香港、日本、新加坡专线）]',
  '订单创建失败，请稍后再试 in /www/panel/app/OrderService.php:123',
  '系统错误:/www/panel/app/Order.php 第 12 行',
  '未捕获的异常 in app/Http/Controllers/Order.php:12',
  '更新失败 update users set balance = 5 where id = 3',
  '连接失败 password = 123456 host = 10.0.0.3',
  'Unknown checkout response: type=3, data=支付通道维护中，请更换其它支付方式',
  '{"code":500,"msg":"订单不存在"}',
])('customers do not read %j', (message) => {
  expect(readableMessage(message)).toBe('');
});

test('customers do not read dumps, which are not searched for code either', () => {
  const start = performance.now();
  // 210,000 characters, far above the limit of 1000, so the length check returns before the query
  // pattern could backtrack over them.
  expect(readableMessage('select '.repeat(30_000))).toBe('');
  expect(performance.now() - start).toBeLessThan(1000);
});
