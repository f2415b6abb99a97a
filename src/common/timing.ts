const defaultWindow = 600;

/** Runs an action after `delay` ms without another call. A new action replaces the pending one. */
export function debouncer(delay = defaultWindow) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let pending: (() => unknown) | null = null;
  const cancel = () => {
    clearTimeout(timer);
    pending = null;
  };
  /** Runs the pending action now, if there is one. */
  const flush = () => {
    const action = pending;
    cancel();
    return action?.();
  };
  const call = (action: () => unknown) => {
    cancel();
    pending = action;
    timer = setTimeout(flush, delay);
  };
  return { call, cancel, flush };
}

/** Runs at most one action per time window; calls during an open window are dropped. */
export function throttler(window = defaultWindow) {
  let timer: ReturnType<typeof setTimeout> | null = null;
  const cancel = () => {
    if (timer) clearTimeout(timer);
    timer = null;
  };
  /** Runs the action when the window ends, or immediately with `fire`. Returns whether it was dropped. */
  const call = (action: () => unknown, { fire = false } = {}): boolean => {
    if (timer) return true;
    if (fire) action();
    timer = setTimeout(() => {
      try {
        if (!fire) action();
      } finally {
        timer = null;
      }
    }, window);
    return false;
  };
  return { call, cancel };
}

/** Yields to the event loop, so the screen can render during long work. */
export const pause = () => new Promise<void>((resolve) => setTimeout(resolve));

/**
 * Waits until a frame has been drawn. Use it between heavy steps: after `pause` the browser may go on with other tasks
 * for 100 ms before it draws. A hidden page draws nothing, hence the timeout.
 */
export async function nextFrame(): Promise<void> {
  if (typeof requestAnimationFrame === 'undefined') return;
  await withTimeout(new Promise(requestAnimationFrame), () => {}, 50);
  await pause();
}

const chunkSize = 4000;

/** Maps a long list in chunks, letting the screen render in between. */
export async function mapInChunks<T, U>(items: readonly T[], convert: (item: T) => U): Promise<U[]> {
  const converted: U[] = [];
  for (let at = 0; at < items.length; at += chunkSize) {
    if (at > 0) await pause();
    for (const item of items.slice(at, at + chunkSize)) converted.push(convert(item));
  }
  return converted;
}

/** Returns the promise's result, or that of `onTimeout` if it takes longer than `limit` ms. */
export async function withTimeout<T, U>(
  promise: Promise<T>,
  onTimeout: () => U | Promise<U>,
  limit = 180_000,
): Promise<T | U> {
  const { promise: expired, resolve: expire } = deferred();
  const timer = setTimeout(expire, limit);
  try {
    return await Promise.race([promise, expired.then(onTimeout)]);
  } finally {
    clearTimeout(timer);
  }
}

/** Repeats the task while `again` returns true for its result. Returns the last result. */
export async function retry<T>(
  task: () => Promise<T>,
  again: (result: T) => boolean,
  { maxAttempts = 3, delay = 200 } = {},
): Promise<T> {
  for (let attempt = 1; attempt <= maxAttempts; attempt++) {
    const result = await task();
    if (attempt === maxAttempts || !again(result)) return result;
    await new Promise((resolve) => setTimeout(resolve, delay));
  }
  throw new Error('retry error');
}

/** A promise that is settled from outside. */
export function deferred<T = void>() {
  let resolve!: (value: T | PromiseLike<T>) => void;
  let reject!: (reason: unknown) => void;
  const promise = new Promise<T>((done, failed) => {
    resolve = done;
    reject = failed;
  });
  return { promise, resolve, reject };
}
