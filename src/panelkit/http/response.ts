/**
 * Reads the panel's responses. Only its own JSON counts: on a bad network, gateways, login portals and parked domains
 * respond in its place, with any status.
 */
import { parseJson } from '../../../values/exact-json.ts';
import {
  ApiException,
  AuthException,
  isLoginExpired,
  NetworkException,
  type XBoardException,
} from '../exceptions.ts';
import { SdkBusinessRejection, type SdkLogger } from '../logger.ts';
import { isObject, shown } from './json.ts';
import type { rejectionKind, RejectionKind } from './rejections.ts';
import type { Secrets } from './secrets.ts';

/** A normalized response. `success` is false for a rejection that came with a 2xx status. */
export interface ApiResponse {
  readonly success: boolean;
  readonly status: unknown;
  readonly message: string | null;
  /** Null when there is none. */
  readonly data: unknown;
  /** Only a checkout has one beside its data. */
  readonly type: unknown;
  /** Logs that the response is not as documented. `reason` must not quote its content. */
  reportMisfit(this: void, reason: string): void;
}

export interface Exchange {
  method: string;
  /** Without its query. */
  path: string;
  status: number;
  text: string;
  secrets: Secrets;
}

/** The panel's messages are short. Anything longer is a dump, which would take long to classify. */
const short = (text: string) => text.slice(0, 1000);

/** Whether the panel itself responded to a request for its settings. */
export function isPanelResponse(text: string): boolean {
  const body = panelJson(text);
  return isObject(body) && isObject(body.data);
}

export async function readResponse(exchange: Exchange, logger: SdkLogger): Promise<ApiResponse> {
  const { method, path, status, text, secrets } = exchange;
  const body = panelJson(text);
  if (body === null) {
    logger.info(`[HttpService] Not from the panel (${method} ${path}; status: ${status})`);
    // The panel may have run the request all the same.
    throw new NetworkException('The response is not from the panel', { statusCode: status });
  }
  if (status >= 200 && status < 300)
    return {
      ...normalize(body, secrets),
      reportMisfit: (reason) => logger.misfit(`The response to ${method} ${path} cannot be used (${reason})`),
    };
  throw await reportedFailure(exchange, body, logger);
}

function panelJson(text: string): object | null {
  if (!/^\s*[{[]/.test(text)) return null;
  try {
    return parseJson(text) as object;
  } catch {
    return null;
  }
}

function normalize(body: object, secrets: Secrets): Omit<ApiResponse, 'reportMisfit'> {
  if (!isObject(body)) return { success: true, status: null, message: null, data: body, type: null };
  const { status = null, data = null, type = null } = body;
  const message = body.message == null ? null : secrets.with(data).hide(shown(body.message));
  const response = { status, message: message && short(message), data, type };
  if ('status' in body) return { ...response, success: status === 'success' };
  if ('success' in body) return { ...response, success: body.success === true };
  return { ...response, success: true, data: 'data' in body ? data : body };
}

function messageIn(body: unknown): string | null {
  if (!isObject(body)) return null;
  const { message, error, data } = body;
  if (message != null && message !== '') return short(shown(message));
  if (error != null && error !== '')
    return typeof error === 'string' || isObject(error) ? short(shown(error)) : null;
  return typeof data === 'string' ? short(data) : null;
}

async function reportedFailure({ method, path, status, secrets }: Exchange, raw: object, logger: SdkLogger) {
  const kind = await rejectionKindOf(raw, { method, path, status });
  let body = secrets.mask(raw);
  // These kinds have a fixed wording. Leave it unmasked, even if one of its words happens to be the password.
  if (kind && kind !== 'validation' && isObject(body)) body = { ...body, message: messageIn(raw) };
  const message = messageIn(body) ?? `请求失败 (状态码: ${status})`;
  if (kind) logger.rejected(SdkBusinessRejection({ kind, method, path, statusCode: status, message, body }));
  else
    logger.warning(
      `[HttpService] Error Response (${method} ${path}; status: ${status}): ${short(shown(body))}`,
    );
  return exceptionFor(status, message, body).withPanelWords(messageIn(raw));
}

/** Only a rejection needs the texts, so they are loaded with the first one. Without them it is logged as an error. */
const rejectionKindOf = (...args: Parameters<typeof rejectionKind>): Promise<RejectionKind | null> =>
  import('./rejections.ts').then(
    ({ rejectionKind }) => rejectionKind(...args),
    () => null,
  );

function exceptionFor(status: number, message: string, body: unknown): XBoardException {
  if (status === 401 || (status === 403 && isLoginExpired(message)))
    return new AuthException(message, status);
  if (status < 400 || status >= 500) return new NetworkException(message, { statusCode: status });
  return new ApiException(message, status, status === 422 ? fieldErrorsIn(body) : null);
}

function fieldErrorsIn(body: unknown): ReadonlyMap<string, readonly string[]> | null {
  if (!isObject(body) || !isObject(body.errors)) return null;
  const errors = new Map<string, readonly string[]>();
  for (const [field, texts] of Object.entries(body.errors)) {
    const all = typeof texts === 'string' ? [texts] : texts;
    if (Array.isArray(all)) errors.set(field, all.map(shown));
  }
  return errors.size > 0 ? errors : null;
}
