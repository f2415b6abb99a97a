/** Helpers shared by all API calls. */
import { ApiException, ParameterException, XBoardException } from '../exceptions.ts';
import type { ApiResponse } from '../http/response.ts';
import { isObject } from '../http/json.ts';

/** Runs a call. An unexpected error becomes an `ApiException` whose message starts with `prefix`. */
export async function endpoint<T>(prefix: string, call: () => Promise<T>): Promise<T> {
  try {
    return await call();
  } catch (error) {
    if (error instanceof XBoardException) throw error;
    throw new ApiException(prefix + String(error));
  }
}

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
