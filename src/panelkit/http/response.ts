/** Normalizes the panel's responses, and turns error responses into exceptions with the panel's message. */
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
import { rejectionKind } from './rejections.ts';
import type { Secrets } from './secrets.ts';

/** A normalized response. `success` is false for a rejection that came with a 2xx status. */
export interface ApiResponse {
  readonly success: boolean;
  readonly status: unknown;
  readonly message: string | null;
  /** Null when there is none. */
  readonly data: unknown;
  /** Set only for responses that have "success" and no "status". */
  readonly type: unknown;
}

export interface Exchange {
  method: string;
  /** Without its query. */
  path: string;
  status: number;
  text: string;
  secrets: Secrets;
}

export function readResponse(exchange: Exchange, logger: SdkLogger): ApiResponse {
  const body = decode(exchange, logger);
  if (exchange.status >= 200 && exchange.status < 300) {
    // Not JSON: probably a captive portal or a proxy's error page. The panel may or may not have run the request.
    if (typeof body === 'string')
      throw new NetworkException('The response is not from the panel', { statusCode: exchange.status });
    return normalize(body, exchange.secrets);
  }
  throw reportedFailure(exchange, body, logger);
}

/** A body that is not valid JSON is returned as a string. */
function decode({ text, status }: Exchange, logger: SdkLogger): unknown {
  if (!/^\s*[{[]/.test(text)) return text;
  try {
    return parseJson(text);
  } catch {
    logger.warning(
      `[HttpService] ⚠️ 响应疑似 JSON 但解析失败(可能截断/损坏)， status=${status}, len=${text.length}`,
    );
    return text;
  }
}

function normalize(body: unknown, secrets: Secrets): ApiResponse {
  const response = { success: true, status: null, message: null, data: body, type: null };
  if (!isObject(body)) return response;
  const { status, success, data = null, type = null } = body;
  const message = body.message == null ? null : secrets.with(data).hide(shown(body.message));
  if ('status' in body) return { success: status === 'success', status, message, data, type: null };
  if ('success' in body) return { success: success === true, status: null, message, data, type };
  if ('data' in body && 'current_page' in body && 'per_page' in body) return { ...response, data };
  return response;
}

function messageIn(body: unknown): string | null {
  if (!isObject(body)) return typeof body === 'string' && body !== '' ? body : null;
  const { message, error, data } = body;
  if (message != null && message !== '') return shown(message);
  if (error != null && error !== '')
    return typeof error === 'string' || isObject(error) ? shown(error) : null;
  return typeof data === 'string' ? data : null;
}

function reportedFailure({ method, path, status, secrets }: Exchange, raw: unknown, logger: SdkLogger) {
  const kind = rejectionKind(raw, { method, path, status });
  let body = secrets.mask(raw);
  // These kinds have a fixed wording. Leave it unmasked, even if one of its words happens to be the password.
  if (kind && kind !== 'validation' && isObject(body)) body = { ...body, message: messageIn(raw) };
  const message = messageIn(body) ?? `请求失败 (状态码: ${status})`;
  if (kind) logger.rejected(SdkBusinessRejection({ kind, method, path, statusCode: status, message, body }));
  else {
    logger.warning(`[HttpService] Error Response (status: ${status}): ${shown(body)}`);
    logger.warning(`[HttpService] Extracted error message: ${message}`);
  }
  return exceptionFor(status, message, body).withUnmasked(messageIn(raw));
}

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
