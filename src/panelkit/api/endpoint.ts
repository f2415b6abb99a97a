/** How every file here makes a call. */
import { ApiException, ParameterException, XBoardException } from '../exceptions.ts';
import type { ApiResponse } from '../http/answer.ts';
import { isObject } from '../http/json.ts';

/** Runs a call. A failure that the SDK did not foresee becomes an `ApiException` whose message begins with `prefix`. */
export async function endpoint<T>(prefix: string, call: () => Promise<T>): Promise<T> {
  try {
    return await call();
  } catch (error) {
    if (error instanceof XBoardException) throw error;
    throw new ApiException(prefix + String(error));
  }
}

/** For arguments, before anything is sent. */
export function check(isRight: boolean, message: string): void {
  if (!isRight) throw new ParameterException(message);
}

/** Some panels wrap the data once more. `key` is one that only the data itself has. */
export function unwrap(data: unknown, key: string): unknown {
  return isObject(data) && 'data' in data && !(key in data) ? data.data : data;
}

/** The items of a list that comes bare or inside a page; none when there is neither. */
export function pageItems(data: unknown): unknown {
  if (Array.isArray(data)) return data;
  return (isObject(data) ? data.data : null) ?? [];
}

/** For calls that change something: the panel may refuse with a good HTTP status. */
export function throwIfRefused({ success, message }: ApiResponse): void {
  if (!success) throw new ApiException(message || 'The panel refused the request');
}
