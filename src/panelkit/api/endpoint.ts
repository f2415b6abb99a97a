/** Helpers shared by all API calls. */
import { ApiException, ParameterException, XBoardException } from '../exceptions.ts';
import type { ApiResponse } from '../http/response.ts';
import { isObject } from '../http/json.ts';

/**
 * Reads the response to a request. An unexpected error becomes an `ApiException` whose message starts with `prefix`.
 * What does not fit is also logged for whoever runs the panel.
 */
export async function endpoint<T>(
  prefix: string,
  request: Promise<ApiResponse>,
  read: (response: ApiResponse) => T,
): Promise<T> {
  const exceptionOf = (error: unknown) =>
    error instanceof XBoardException ? error : new ApiException(prefix + String(error));
  const response = await request.catch((error: unknown) => {
    throw exceptionOf(error);
  });
  try {
    return read(response);
  } catch (error) {
    // A rejection is no misfit: the panel says itself what is wrong.
    if (response.success || !(error instanceof XBoardException)) response.reportMisfit(withoutContent(error));
    throw exceptionOf(error);
  }
}

/** Leaves the field and the kinds. Even a number may be personal, such as a balance. */
const withoutContent = (error: unknown) =>
  error instanceof XBoardException ? error.message : String(error).replace(/got -?\d.*/s, 'got a number');

/** Validates an argument before anything is sent. */
export function check(isValid: boolean, message: string): void {
  if (!isValid) throw new ParameterException(message);
}

/** Some panels wrap the data in a second envelope. `key` is a key that only the data itself has. */
export function unwrap(data: unknown, key: string): unknown {
  return isObject(data) && 'data' in data && !(key in data) ? data.data : data;
}

/** The items of a bare or paginated list; empty if the data is neither. */
export function pageItems(data: unknown): unknown {
  if (Array.isArray(data)) return data;
  return (isObject(data) ? data.data : null) ?? [];
}

/** For calls with side effects: the panel may reject them with a 2xx status. */
export function throwIfRejected({ success, message }: ApiResponse): void {
  if (success) return;
  throw new ApiException(message || 'The panel rejected the request').withPanelWords(message || null);
}
