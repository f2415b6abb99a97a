/** Hooks that hold actions back: one submit at a time, a new code after 60 seconds, one refresh a minute. */
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { onResume } from '../../native/lifecycle.ts';

export function useSubmitGuard() {
  const [submitting, setSubmitting] = useState(false);
  // State would not do: two calls in one turn both see the value of their render.
  const isRunning = useRef(false);
  /** Resolves with undefined, without running the action, while another one runs. */
  const guardSubmit = useCallback(async <T>(action: () => Promise<T>): Promise<T | undefined> => {
    if (isRunning.current) return undefined;
    isRunning.current = true;
    setSubmitting(true);
    try {
      return await action();
    } finally {
      isRunning.current = false;
      setSubmitting(false);
    }
  }, []);
  return { submitting, guardSubmit };
}

/** The seconds left of a cooldown that outlives the component. `startedAt` is a `Date.now()`. */
export function useCooldownSince(startedAt: number | null): number {
  const { seconds, endAt } = useCountdown();
  useLayoutEffect(() => endAt(startedAt === null ? 0 : startedAt + waitTime), [startedAt, endAt]);
  return seconds;
}

const waitTime = 60_000;

/** Wall time, which goes on while the device sleeps. A clock that was set back ends the wait instead of extending it. */
function timeUntil(end: number): number {
  const left = end - Date.now();
  return left > 0 && left <= waitTime ? left : 0;
}

/**
 * The 60 seconds after an action. It counts from an end time, because timers are slowed down while the user reads the
 * mail in another app.
 */
export function useCountdown() {
  const end = useRef(0);
  const [left, setLeft] = useState({ time: 0 });
  const update = useCallback(() => {
    const time = timeUntil(end.current);
    if (time === 0) end.current = 0;
    setLeft({ time });
  }, []);

  // A hidden tab has no timers, so it catches up when it is shown again.
  useEffect(update, [update]);

  useEffect(() => {
    if (left.time === 0) return;
    const timer = setTimeout(update, left.time % 1000 || 1000);
    const stopListening = onResume(update);
    return () => {
      clearTimeout(timer);
      stopListening();
    };
  }, [left, update]);

  const [controls] = useState(() => {
    const endAt = (time: number) => {
      end.current = time;
      update();
    };
    return {
      isRunning: () => timeUntil(end.current) > 0,
      start: () => endAt(Date.now() + waitTime),
      cancel: () => endAt(0),
      endAt,
    };
  });
  return { seconds: Math.ceil(left.time / 1000), ...controls };
}
