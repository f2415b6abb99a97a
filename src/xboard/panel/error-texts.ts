/** What the user reads when a panel call failed. */
import type { BusinessErrorKind } from '../../panelkit/result.ts';
import type { XbDomainError } from './results.ts';

/** `fallback` names the action, and is shown for an unexpected failure without a readable message. */
export function xbErrorMessage(error: XbDomainError, fallback: string): string {
  const message = readableMessage(error.message);
  switch (error.$kind) {
    case 'XbNetwork':
      return '网络异常，请检查网络后重试';
    case 'XbUnauthorized':
      return '登录已过期，请重新登录';
    case 'XbSecurity':
      return '安全连接失败';
    case 'XbRateLimit':
      return error.retryAfterMinutes === null
        ? '请求过于频繁，请稍后重试'
        : `请求过于频繁，请 ${error.retryAfterMinutes} 分钟后重试`;
    case 'XbServer':
      return message || '服务异常，请稍后重试';
    case 'XbUnexpected':
      return message || fallback;
    case 'XbBusiness': {
      const isVague = error.kind === 'generic' || error.kind === 'validationFailed';
      return isVague && message ? message : businessTexts[error.kind];
    }
  }
}

/** Longer messages are dumps, and the patterns below would take long to classify them. */
const maxLength = 1000;
/** Addresses, names with digits, and quotations. They say nothing about the language of a sentence. */
const quoted = /[!-~]*(?:@|:\/\/)[!-~]*|\w*\d\w*|(['"`]).*?\1/g;
/** A namespace, a file of the server, a database's error code, a query or a password. */
const code =
  /\\|(?<!\w)\/(?:app|data|home|opt|srv|usr|var|www)\/|\.php:\d|[A-Z]\[\w+\](?::| \[)|\b(?:select|update|insert|delete) .+ (?:from|set|into|where) |password ?=/;
/** An assignment, or an English label as in "Undefined index: ". Chinese sentences may hold "QQ = 12345", too. */
const foreignCode = /\s[a-z]+ ?=|^\w+ [a-z][ \w]*: /;

/**
 * Whether a message is meant for customers: it begins in Chinese, or is mainly Chinese with foreign names in it. Technical
 * texts are foreign sentences with a Chinese word in them, or hold code.
 */
function isForCustomers(message: string): boolean {
  if (message.length > maxLength || code.test(message)) return false;
  if (/^\P{L}*\p{Script=Han}/u.test(message)) return true;
  if (foreignCode.test(message)) return false;
  const letters = message.replace(quoted, '').match(/\p{L}/gu) ?? [];
  const chinese = letters.filter((letter) => /\p{Script=Han}/u.test(letter));
  return chinese.length > 0 && letters.length <= 7 * chinese.length;
}

/**
 * The part of a message that may be shown: a fixed text for a known one, otherwise the message itself if it is for
 * customers. Empty for all others, such as "Server Error". `words` is what to recognize it by.
 */
export function readableMessage(message: string, words = message): string {
  const text = message.trim();
  return translateServerMessage(words) ?? (isForCustomers(text) ? text : '');
}

const businessTexts: Record<BusinessErrorKind, string> = {
  banned: '账号已被封禁，请联系客服',
  emailVerifyCodeRateLimit: '请稍后再试',
  wrongPlanPeriod: '套餐周期不可用，请重新选择',
  invalidEmailCode: '验证码错误或已过期',
  invalidInviteCode: '邀请码无效',
  inviteCodeRequired: '请填写邀请码',
  emailAlreadyExists: '邮箱已被使用，请直接登录',
  emailVerifyCodeEmpty: '请输入验证码',
  insufficientBalance: '余额不足',
  pendingOrderConflict: '您有未支付订单，是否查看？',
  couponFailed: '优惠券应用失败',
  paymentMethodUnavailable: '支付方式暂不可用',
  orderNotFoundOrPaid: '订单状态已变更',
  cancelOnlyPendingOrders: '该订单不可取消',
  planNotFound: '套餐不存在',
  inviteCodeGenLimitReached: '邀请码已达上限',
  withdrawAmountBelowMinimum: '提现金额低于最低门槛',
  withdrawMethodNotSupported: '提现方式不支持',
  withdrawClosed: '提现功能已关闭',
  freeOrderPaidFailed: '支付失败，请重试',
  validationFailed: '请检查输入项',
  generic: '操作失败，请稍后重试',
};

/** The first row whose patterns all match gives the text. */
const translations: readonly (readonly [text: string, ...patterns: RegExp[]])[] = [
  ['密码至少需要 8 位', /password/, /at least|minimum|8/],
  ['两次输入的密码不一致', /password/, /confirm/],
  ['邮箱或密码错误', /password/, /incorrect|wrong|not match/],
  ['邮箱格式不正确', /email/, /valid|format/],
  ['邮箱已被使用，请直接登录', /email/, /already|taken|exists/],
  ['请填写邮箱', /email/, /required/],
  ['验证码错误或已过期', /code|verification/, /invalid|incorrect|expired/],
  ['请输入验证码', /code/, /required/],
  ['订单不存在', /^(order does not exist|订单不存在)$/],
  ['请检查输入项', /^the given data was invalid\.$|validation/],
];

/** The fixed text for a known English message of the panel; null for any other. */
export function translateServerMessage(message: string): string | null {
  const lower = message.trim().toLowerCase();
  const row = translations.find(([, ...patterns]) => patterns.every((pattern) => pattern.test(lower)));
  return row?.[0] ?? null;
}
