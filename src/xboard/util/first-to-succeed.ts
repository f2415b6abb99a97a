import { withTimeout } from '../../common/timing.ts';

/** Milliseconds that an attempt has to itself. */
const headStart = 2000;

/**
 * Tries the items in order until one succeeds. An unresponsive item does not hide the next one, which starts when the
 * attempt before it has failed or has run for two seconds. Rejects when all have failed or `until` is aborted. The signal
 * that the attempts get also ends when another one has succeeded.
 */
export async function firstToSucceed<T, R>(
  items: readonly T[],
  attempt: (item: T, signal: AbortSignal) => Promise<R>,
  until?: AbortSignal,
): Promise<R> {
  const finished = new AbortController();
  const signal = AbortSignal.any([finished.signal, ...(until ? [until] : [])]);
  const tryFrom = async (place: number): Promise<R> => {
    signal.throwIfAborted();
    if (place === items.length) throw new Error('All attempts have failed');
    const current = attempt(items[place]!, signal);
    const hasSucceeded = current.then(
      () => true,
      () => false,
    );
    if (await withTimeout(hasSucceeded, () => false, headStart)) return current;
    return Promise.any([current, tryFrom(place + 1)]);
  };
  try {
    return await tryFrom(0);
  } finally {
    finished.abort();
  }
}
