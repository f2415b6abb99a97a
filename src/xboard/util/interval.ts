export const minute = 60_000;
export const hour = 60 * minute;
export const day = 24 * hour;

/**
 * Whether `interval` milliseconds have passed since `last`, which is null for "never". It uses wall time, because the
 * monotonic clock may stand still while the device sleeps. A clock that was set back counts as due.
 */
export function isDue(last: number | null, interval: number): boolean {
  const now = Date.now();
  return last === null || now < last || now - last >= interval;
}
