/** A profile's regular expressions can backtrack for hours, and no timer fires on this thread meanwhile. */
import { createContext, Script } from 'node:vm';

const context = createContext({ work: null });
const callWork = new Script('work()');

/**
 * Runs synchronous work, and throws `message()` if it takes longer than `milliseconds`. The work can be cut off at any
 * point, so it must not change shared state. A call costs about 0.2 ms.
 */
export function withTimeLimit<T>(milliseconds: number, work: () => T, message: () => string): T {
  context.work = work;
  try {
    return callWork.runInContext(context, { timeout: milliseconds }) as T;
  } catch (error) {
    const isTimeout = (error as NodeJS.ErrnoException).code === 'ERR_SCRIPT_EXECUTION_TIMEOUT';
    throw isTimeout ? new Error(message()) : error;
  } finally {
    context.work = null;
  }
}
