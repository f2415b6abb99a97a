/** Whether a failed request is sent again, and after which wait. */
import { HttpFailure, type HttpFailureKind } from '../../common/http/http.ts';

/** `unsent` is for requests that change something: only when nothing can have reached the panel. */
export type Repeat = 'always' | 'unsent' | 'never';

export const mostRetries = 2;

const passing = new Set<HttpFailureKind>([
  'unreachable',
  'connect-timeout',
  'send-timeout',
  'silence',
  'broken-off',
  'lost',
]);

/** Milliseconds, or null when the outcome is final. `retries` counts those already made; `random` is below 1. */
export function waitBeforeRetry(
  outcome: HttpFailure | { status: number },
  repeat: Repeat,
  retries: number,
  random = Math.random(),
): number | null {
  if (retries >= mostRetries || !mayRepeat(outcome, repeat)) return null;
  return 500 * 2 ** retries + Math.floor(random * 401) - 200;
}

function mayRepeat(outcome: HttpFailure | { status: number }, repeat: Repeat): boolean {
  if (repeat === 'never') return false;
  if (!(outcome instanceof HttpFailure))
    return repeat === 'always' && outcome.status >= 500 && outcome.status < 600;
  return outcome.neverSent || (repeat === 'always' && passing.has(outcome.kind));
}
