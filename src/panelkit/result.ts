/** The results that the auth calls return instead of throwing, and the classification of the panel's messages. */
import type { HttpFailureKind } from '../common/http/http.ts';
import { bool, choice, int, list, map, record, text, type Of } from '../../values/record.ts';
import {
  ApiException,
  AuthException,
  ConfigException,
  NetworkException,
  ParameterException,
  XBoardException,
} from './exceptions.ts';

/**
 * Coarser than `HttpFailureKind`. 'unknown' also covers responses that arrived but cannot be
 * attributed to the panel, which carry a status and no transport failure.
 */
export const NetworkErrorKind = choice('NetworkErrorKind', [
  'timeout',
  'cancelled',
  'unknownHost',
  'connectionFailed',
  'unknown',
]);
export type NetworkErrorKind = Of<typeof NetworkErrorKind>;

const RateLimitKind = choice('RateLimitKind', ['login', 'register', 'forgotPassword', 'generic']);
type RateLimitKind = Of<typeof RateLimitKind>;

/**
 * The order has no effect on classification; that of `businessTexts` does. 'validationFailed' and
 * 'generic' have no pattern there and serve as fallbacks.
 */
export const BusinessErrorKind = choice('BusinessErrorKind', [
  'banned',
  'emailVerifyCodeRateLimit',
  'wrongPlanPeriod',
  'invalidEmailCode',
  'invalidInviteCode',
  'inviteCodeRequired',
  'emailAlreadyExists',
  'emailVerifyCodeEmpty',
  'insufficientBalance',
  'pendingOrderConflict',
  'couponFailed',
  'paymentMethodUnavailable',
  'orderNotFoundOrPaid',
  'cancelOnlyPendingOrders',
  'planNotFound',
  'inviteCodeGenLimitReached',
  'withdrawAmountBelowMinimum',
  'withdrawMethodNotSupported',
  'withdrawClosed',
  'freeOrderPaidFailed',
  'validationFailed',
  'generic',
]);
export type BusinessErrorKind = Of<typeof BusinessErrorKind>;

const UnauthorizedError = record('UnauthorizedError', { message: text });
/** `XBoardException.panelWords`: only for classifying the message. */
const panelWords = text.or(null).secret();
/**
 * Built only when the panel's own words came with a 5xx status; otherwise the failure is a
 * NetworkError.
 */
const ServerError = record('ServerError', { message: text, panelWords, statusCode: int });
/**
 * `neverSent` is true only if no attempt can have reached the server, so a caller may then repeat
 * even a write.
 */
const NetworkError = record('NetworkError', { message: text, kind: NetworkErrorKind, neverSent: bool });
const SecurityError = record('SecurityError', { message: text });
/**
 * `retryAfterMinutes` is null when the message names no usable time, and is otherwise above zero.
 */
const RateLimitError = record('RateLimitError', {
  message: text,
  retryAfterMinutes: int.or(null),
  kind: RateLimitKind,
});
/**
 * `fieldErrors` maps a field's name to its messages. `readResponse` fills it only for a 422.
 */
const BusinessError = record('BusinessError', {
  message: text,
  panelWords,
  statusCode: int,
  kind: BusinessErrorKind,
  fieldErrors: map(list(text)).or(null),
});
const UnexpectedError = record('UnexpectedError', { message: text, operation: text });

export type SdkError =
  | Of<typeof UnauthorizedError>
  | Of<typeof ServerError>
  | Of<typeof NetworkError>
  | Of<typeof SecurityError>
  | Of<typeof RateLimitError>
  | Of<typeof BusinessError>
  | Of<typeof UnexpectedError>;

export type SdkResult<T> =
  | { readonly ok: true; readonly value: T }
  | { readonly ok: false; readonly error: SdkError };

/** `operation` names the call, such as "auth.login": the meaning of some messages depends on it. */
export function sdkErrorOf(error: unknown, operation: string): SdkError {
  // Anything that is not an SDK exception ends here. `String` keeps the class name, as in
  // "RangeError: x".
  if (!(error instanceof XBoardException)) return UnexpectedError({ message: String(error), operation });
  const { message, statusCode } = error;
  if (error instanceof AuthException) return UnauthorizedError({ message });
  if (error instanceof NetworkException) {
    const { panelWords } = error;
    // Without words of the panel, the status may be a gateway's.
    if (panelWords !== null && statusCode !== null && statusCode >= 500 && statusCode < 600)
      return ServerError({ message, panelWords, statusCode });
    // A 503 without the panel's words gets here too and becomes kind 'unknown', as it has no
    // `failure`.
    return NetworkError({ message, kind: networkKind(error), neverSent: error.neverSent });
  }
  if (error instanceof ApiException) return rejectionOf(error, operation);
  if (error instanceof ParameterException || error instanceof ConfigException)
    return UnexpectedError({ message, operation });
  // What remains is an `XBoardException` of none of the classes above, so a new subclass needs its
  // own check before this line.
  return SecurityError({ message });
}

/**
 * Partial, so a kind without an entry still compiles and is reported as 'unknown'.
 */
const networkKinds: Partial<Record<HttpFailureKind, NetworkErrorKind>> = {
  'connect-timeout': 'timeout',
  'send-timeout': 'timeout',
  'idle-timeout': 'timeout',
  'total-timeout': 'timeout',
  cancelled: 'cancelled',
  unreachable: 'connectionFailed',
  interrupted: 'connectionFailed',
  'bad-certificate': 'connectionFailed',
  lost: 'connectionFailed',
};

function networkKind({ failure, message }: NetworkException): NetworkErrorKind {
  // A failed name lookup has the same kind as a refused connection. Only the Node error code in
  // the message tells them apart, so rewording that message would break this.
  if (failure === 'unreachable' && /ENOTFOUND|EAI_AGAIN/.test(message)) return 'unknownHost';
  return (failure && networkKinds[failure]) ?? 'unknown';
}

function rejectionOf(
  { message, panelWords, statusCode, fieldErrors }: ApiException,
  operation: string,
): SdkError {
  // `message` may have secrets masked or be a substitute text, which could hide the words that the
  // patterns look for. The raw words are used for matching, while `message` is what gets reported.
  const words = panelWords ?? message;
  if (statusCode === 429) {
    const kind = rateLimitKindFor(operation);
    // The default of 5 applies only to a forgotten password, and only if the message has no usable
    // number.
    const retryAfterMinutes = parseRetryMinutes(words) ?? (kind === 'forgotPassword' ? 5 : null);
    return RateLimitError({ message, retryAfterMinutes, kind });
  }
  // An exception without a status is treated as a plain 400, because the record requires a number.
  const status = statusCode ?? 400;
  const kind = classifyBusinessError(words, status, operation);
  return BusinessError({ message, panelWords, statusCode: status, kind, fieldErrors });
}

/**
 * Matches part of the operation's name in any case: "auth.forgotPassword" gives 'forgotPassword',
 * and a name that fits no pattern gives 'generic'.
 */
function rateLimitKindFor(operation: string): RateLimitKind {
  if (/login/i.test(operation)) return 'login';
  if (/register/i.test(operation)) return 'register';
  return /forget|forgot/i.test(operation) ? 'forgotPassword' : 'generic';
}

function parseRetryMinutes(message: string): number | null {
  // English needs a space before the unit, Chinese does not: "after 5 minutes" and "5分钟" both give
  // "5".
  const digits = (/(\d+)\s+minutes?/i.exec(message) ?? /(\d+)\s*分钟/.exec(message))?.[1];
  // Without a match, `Number(undefined)` is NaN and the result is null. So it is for a number too
  // large to be exact, and for 0, which would announce a wait that is already over.
  return Number.isSafeInteger(Number(digits)) ? Number(digits) || null : null;
}

/** The first kind whose pattern matches the message wins. */
const businessTexts: readonly (readonly [BusinessErrorKind, pattern: RegExp, operation?: RegExp])[] = [
  ['banned', /suspended|该账户已被停止|账号已被停用|banned/],
  ['emailVerifyCodeRateLimit', /has been sent|已发送|请稍后|请过一会儿/, /sendemail|email_verify/i],
  ['wrongPlanPeriod', /plan period|套餐周期错误|套餐周期参数有误/],
  ['emailAlreadyExists', /email already exists|邮箱已在系统中存在|email is registered|该邮箱已被注册/],
  ['inviteCodeRequired', /invitation code to register|必须使用邀请码|邀请码才可以注册/],
  ['emailVerifyCodeEmpty', /邮箱验证码不能为空|verification code.*empty|empty.*verification code/s],
  [
    'invalidEmailCode',
    /email verification code|邮箱验证码不正确|邮箱验证码有误|verification code.*incorrect|incorrect.*verification code/s,
  ],
  ['invalidInviteCode', /invite yourself|不能邀请自己/],
  ['insufficientBalance', /insufficient|余额不足|balance is not enough/],
  ['withdrawMethodNotSupported', /unsupported withdrawal method|不支持的提现方式/],
  ['withdrawClosed', /unsupported withdraw|不支持提现/],
  ['withdrawAmountBelowMinimum', /minimum withdrawal commission|最少提现佣金/],
  ['pendingOrderConflict', /unpaid or pending order|未付款或开通中的订单|请稍后再试或将其取消/],
  ['couponFailed', /coupon failed|优惠券使用失败/],
  ['paymentMethodUnavailable', /payment method is not available|支付方式不可用/],
  ['orderNotFoundOrPaid', /order does not exist or has been paid|订单不存在或已支付/],
  ['cancelOnlyPendingOrders', /cancel pending orders|只可以取消待支付订单/],
  ['planNotFound', /subscription plan does not exist|订阅计划不存在/],
  ['freeOrderPaidFailed', /支付失败/],
  ['inviteCodeGenLimitReached', /maximum number of creations|已达到创建数量上限|已达上限/],
];

function classifyBusinessError(message: string, status: number, operation: string): BusinessErrorKind {
  // The patterns have no `i` flag for the message, so their Latin letters must be lowercase.
  const lower = message.toLowerCase();
  // Narrow patterns must precede broad ones. "Unsupported withdrawal method" also fits the pattern
  // of 'withdrawClosed', and "Email verification code cannot be empty" that of 'invalidEmailCode'.
  // An entry with an operation pattern is skipped for other operations, so the same message can
  // fall through to a later kind.
  const found = businessTexts.find(
    ([, pattern, where]) => (where?.test(operation) ?? true) && pattern.test(lower),
  );
  // The status counts only when no text matched: a 422 with a known message keeps its specific
  // kind.
  return found?.[0] ?? (status === 422 ? 'validationFailed' : 'generic');
}
