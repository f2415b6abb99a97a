/** Whether a failed request is retried, and after what delay. */
import { HttpFailure, type HttpFailureKind } from '../../common/http/http.ts';

/** `unsent` is for requests with side effects: retry only if nothing can have reached the panel. */
export type Repeat = 'always' | 'unsent' | 'never';

export const maxRetries = 2;
/** No retry starts later, in milliseconds: without a network, each attempt may take two ways and twice the time. */
export const retryPeriod = 15_000;

/** Not 'total-timeout': an endpoint that trickles would hold the user three times as long. Another one may do better. */
const transientKinds = new Set<HttpFailureKind>([
  'unreachable',
  'connect-timeout',
  'send-timeout',
  'idle-timeout',
  'interrupted',
  'lost',
]);

/** The delay in milliseconds, or null for no retry. `retries` counts those already made; `random` is in [0, 1). */
export function waitBeforeRetry(
  outcome: HttpFailure | { status: number },
  repeat: Repeat,
  retries: number,
  random = Math.random(),
): number | null {
  if (retries >= maxRetries || !mayRepeat(outcome, repeat)) return null;
  return 500 * 2 ** retries + Math.floor(random * 401) - 200;
}

function mayRepeat(outcome: HttpFailure | { status: number }, repeat: Repeat): boolean {
  if (repeat === 'never') return false;
  if (!(outcome instanceof HttpFailure))
    return repeat === 'always' && outcome.status >= 500 && outcome.status < 600;
  return outcome.neverSent || (repeat === 'always' && transientKinds.has(outcome.kind));
}
