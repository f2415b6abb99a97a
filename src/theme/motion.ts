/** Easing curves, springs, and an animation helper that always completes. */

export const curves = {
  standard: 'cubic-bezier(0.4, 0, 0.2, 1)',
  decelerate: 'cubic-bezier(0, 0, 0.2, 1)',
  emphasized: 'cubic-bezier(0, 0, 0, 1)',
  easeIn: 'cubic-bezier(0.42, 0, 1, 1)',
  easeOut: 'cubic-bezier(0, 0, 0.58, 1)',
  easeOutCubic: 'cubic-bezier(0.215, 0.61, 0.355, 1)',
  easeInBack: 'cubic-bezier(0.6, -0.28, 0.735, 0.045)',
  easeOutBack: 'cubic-bezier(0.175, 0.885, 0.32, 1.275)',
};

interface Spring {
  stiffness: number;
  damping: number;
}

/** Simulates a spring with a mass of 1 from 0 until it first reaches 1. Returns a CSS duration (ms) and easing. */
export function springTiming({ stiffness, damping }: Spring) {
  const frames: number[] = [];
  const step = 1 / 240;
  let position = 0;
  let speed = 0;
  let time = 0;
  while (time < 5 && position < 0.999) {
    if (frames.length <= time * 60) frames.push(position);
    speed += (stiffness * (1 - position) - damping * speed) * step;
    position += speed * step;
    time += step;
  }
  return {
    duration: Math.round(time * 1000),
    easing: `linear(${frames.map((at) => at.toFixed(3)).join(', ')}, 1)`,
  };
}

export const prefersReducedMotion = () => matchMedia('(prefers-reduced-motion: reduce)').matches;

/**
 * Runs an animation and resolves when it ends, even if it is cancelled or the page is hidden and renders no frames.
 * Resolves immediately if the user prefers reduced motion.
 */
export async function animate(
  element: Element,
  frames: Keyframe[] | PropertyIndexedKeyframes,
  { duration, ...options }: KeyframeAnimationOptions & { duration: number },
): Promise<void> {
  if (prefersReducedMotion()) return;
  const animation = element.animate(frames, { duration, ...options });
  let timer: ReturnType<typeof setTimeout> | undefined;
  await Promise.race([
    animation.finished.catch(() => undefined),
    new Promise((resolve) => (timer = setTimeout(resolve, duration + (Number(options.delay) || 0) + 100))),
  ]);
  clearTimeout(timer);
}
