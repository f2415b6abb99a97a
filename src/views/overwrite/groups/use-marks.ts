/** Marks tapped entries and passes them to `onSettled` in one batch, after a debounce or when the page closes. */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useEditSheet } from '../EditSheet.tsx';

const none: ReadonlySet<string> = new Set();

export function useMarks(quietTime: number, onSettled: (names: readonly string[]) => void) {
  const { addPending } = useEditSheet();
  const [marked, setMarked] = useState(none);
  // A ref, so that settling on close also sees taps that have not been rendered yet.
  const waiting = useRef<readonly string[]>([]);

  const settle = useEffectEvent(() => {
    const names = waiting.current;
    if (names.length === 0) return;
    // Emptied before the callback runs, so a later settle, such as the one on close, cannot pass
    // the same names again.
    waiting.current = [];
    onSettled(names);
    setMarked(none);
  });
  useEffect(() => {
    const apply = () => settle();
    const forget = addPending(apply);
    return () => {
      forget();
      apply();
    };
  }, [addPending]);
  // Each tap creates a new set and so restarts the timer: three quick taps lead to one call with
  // three names.
  useEffect(() => {
    const timer = setTimeout(() => settle(), quietTime);
    return () => clearTimeout(timer);
  }, [marked, quietTime]);

  const mark = (name: string) => {
    waiting.current = [...waiting.current, name];
    setMarked(new Set(waiting.current));
  };
  return { marked, mark };
}
