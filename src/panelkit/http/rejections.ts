/** Distinguishes an expected rejection (wrong password, used coupon) from an error. */
import { isObject, type JsonObject } from './json.ts';
import {
  authenticationRejections,
  expectedRejections,
  rateLimitRejections,
  rejectionVariants,
} from './rejection-texts.ts';

/**
 * Null takes the place of a kind wherever a response is not a recognized rejection.
 */
export type RejectionKind = 'authentication' | 'rate_limit' | 'validation' | 'business_rule';

/** Keys of a debug dump, which indicates a bug in the panel. */
const dumpKeys = ['exception', 'trace', 'stack', 'stacktrace', 'file', 'line'];

/**
 * First the body as a whole must look ordinary, then status, endpoint and text decide together.
 * For example, a login answered with 400 and '邮箱或密码错误' gives 'business_rule', but the same body
 * with 500 gives null, since no check accepts that status.
 */
export function rejectionKind(
  body: unknown,
  { method, path, status }: { method: string; path: string; status: number },
): RejectionKind | null {
  if (!isObject(body) || !looksOrdinary(body)) return null;
  // The cast holds because `looksOrdinary` has already required a string that is not blank.
  const message = body.message as string;
  // Comes before the endpoint lookup, so it also covers user paths without an entry in
  // `expectedRejections`, such as `/api/v1/user/info`. With any other text a 401 or 403 ends as
  // null, because no later check accepts these statuses.
  if ((status === 401 || status === 403) && path.startsWith('/api/v1/user/'))
    if (isOneOf(message, authenticationRejections)) return 'authentication';
  // The key must match exactly, so the method is in upper case and the path has no query string.
  const expected = expectedRejections.get(`${method} ${path}`);
  if (!expected) return null;
  if (status === 429 && isOneOf(message, rateLimitRejections)) return 'rate_limit';
  // Goes before the text comparison, so a 422 with field errors is 'validation' even if its
  // message is an expected one. Without usable field errors, a 422 can still become
  // 'business_rule' below.
  if (status === 422 && listsFieldErrors(body.errors)) return 'validation';
  if ((status === 400 || status === 422) && isOneOf(message, expected)) return 'business_rule';
  return null;
}

/**
 * One unusual field is enough to refuse the body, even if its message is a known text.
 */
function looksOrdinary(body: JsonObject): boolean {
  // The defaults make a missing field equal to an explicit null. Any other value of `error` or
  // `data` counts as content, even an empty object, string or list.
  const { code, message, status = null, success = null, error = null, data = null } = body;
  return (
    !isServerError(code) &&
    !dumpKeys.some((key) => key in body) &&
    typeof message === 'string' &&
    message.trim() !== '' &&
    (status === null || status === 'fail') &&
    (success === null || success === false) &&
    error === null &&
    data === null
  );
}

/** Matches 500 to 599, optionally followed by three digits, as a number or a string. */
const isServerError = (code: unknown) =>
  (typeof code === 'number' || typeof code === 'string') && /^5\d\d(\d{3})?$/.test(String(code));

/**
 * True only if there is at least one field and each has a non-empty list of non-empty strings. So
 * `{ email: ['wrong'] }` passes, while `{}`, `{ email: [] }` and a bare string such as `{ email:
 * 'wrong' }` do not.
 */
function listsFieldErrors(errors: unknown): boolean {
  if (!isObject(errors)) return false;
  const lists = Object.values(errors);
  const isText = (each: unknown) => typeof each === 'string' && each !== '';
  return (
    lists.length > 0 && lists.every((each) => Array.isArray(each) && each.length > 0 && each.every(isText))
  );
}

/**
 * Expects the English texts, which are the keys of `rejectionVariants`, and tries each one
 * together with its translations. A text without translations is compared only as it stands. Space
 * around the message is ignored, but case and punctuation count.
 */
function isOneOf(message: string, expected: readonly string[]): boolean {
  const text = message.trim();
  return expected.some((each) =>
    [each, ...(rejectionVariants.get(each) ?? [])].some((wording) => matches(text, wording)),
  );
}

/**
 * The whole text must fit, so a known wording inside a longer message is no match.
 */
function matches(text: string, wording: string): boolean {
  if (!/:(minute|limit_use_with_user)/.test(wording)) return text === wording;
  // Escaping has to come before the placeholders are replaced, or it would also escape the
  // brackets of the inserted digit pattern. The placeholders survive it, since colons and
  // underscores are not escaped.
  const escaped = wording.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  // Accepts one to six digits for each placeholder: 'The coupon can only be used 3 per person'
  // matches, but a word or a seven-digit number in that place does not.
  return new RegExp(`^${escaped.replace(/:(minute|limit_use_with_user)/g, '[0-9]{1,6}')}$`).test(text);
}
