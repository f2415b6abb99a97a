/** Animates what CSS cannot: a scroll position, or a number in a text. */
import { prefersReducedMotion } from './motion.ts';

/** Calls `onFrame` at once and in each frame, with a progress that rises evenly to 1. Returns the stop function. */
export function tween(duration: number, onFrame: (progress: number) => void): () => void {
  const start = prefersReducedMotion() ? -Infinity : performance.now();
  let frame = 0;
  function step() {
    const progress = Math.min(1, (performance.now() - start) / duration);
    if (progress < 1) frame = requestAnimationFrame(step);
    onFrame(progress);
  }
  step();
  return () => cancelAnimationFrame(frame);
}
