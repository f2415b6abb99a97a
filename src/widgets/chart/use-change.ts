/*
 * Turns a change of value into a from/to pair with a running progress, so that a component can
 * draw the steps between.
 */
import { useEffect, useState } from 'react';
import { prefersReducedMotion } from '../../theme/motion.ts';
import { tween } from '../../theme/tween.ts';

/** Whenever the identity of `value` changes, `progress` runs from 0 to 1 in `duration` milliseconds. */
export function useChange<T>(value: T, duration: number) {
  const [change, setChange] = useState({ from: value, to: value, progress: 1 });
  const isNew = change.to !== value;
  const isMoving = duration > 0 && !prefersReducedMotion();
  // Setting state during rendering makes React render again before it paints, so the old pair is
  // not shown for a frame.
  if (isNew) setChange({ from: change.to, to: value, progress: isMoving ? 0 : 1 });

  useEffect(() => {
    if (!isMoving) return;
    return tween(duration, (progress) =>
      setChange((last) => (last.progress === progress ? last : { ...last, progress })),
    );
  }, [value, duration, isMoving]);
  return change;
}
