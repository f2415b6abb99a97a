const usualWindow = 600;

/** Runs an action once nothing has been asked for during the quiet time. A new action replaces the one that waits. */
export function debouncer(quietTime = usualWindow) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let waiting: (() => unknown) | null = null;
  const cancel = () => {
    clearTimeout(timer);
    waiting = null;
  };
  /** Runs the waiting action now, if there is one. */
  const flush = () => {
    const action = waiting;
    cancel();
    return action?.();
  };
  const call = (action: () => unknown) => {
    cancel();
    waiting = action;
    timer = setTimeout(flush, quietTime);
  };
  return { call, cancel, flush };
}

/** Runs at most one action in each window of time; those asked for while a window is open are dropped. */
export function throttler(window = usualWindow) {
  let timer: ReturnType<typeof setTimeout> | null = null;
  const cancel = () => {
    if (timer) clearTimeout(timer);
    timer = null;
  };
  /** Runs the action when the window ends, or at once with `fire`. Answers whether it was dropped. */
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

/** Lets the screen be drawn before long work goes on. */
export const pause = () => new Promise<void>((resolve) => setTimeout(resolve));

const pieceSize = 4000;

/** Converts a list of any length piece by piece, and lets the screen be drawn in between. */
export async function mapInPieces<T, U>(items: readonly T[], convert: (item: T) => U): Promise<U[]> {
  const converted: U[] = [];
  for (let at = 0; at < items.length; at += pieceSize) {
    if (at > 0) await pause();
    for (const item of items.slice(at, at + pieceSize)) converted.push(convert(item));
  }
  return converted;
}

/** The answer, or what `onTimeout` gives when the answer takes longer than `limit`. */
export async function withTimeout<T, U>(
  answer: Promise<T>,
  onTimeout: () => U | Promise<U>,
  limit = 180_000,
): Promise<T | U> {
  const { promise: expired, resolve: expire } = deferred();
  const timer = setTimeout(expire, limit);
  try {
    return await Promise.race([answer, expired.then(onTimeout)]);
  } finally {
    clearTimeout(timer);
  }
}

/** Repeats the task while `again` says so of its result. Answers the last result. */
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
