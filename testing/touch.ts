/**
 * Real touch input for tests. Unlike a mouse it scrolls, which reveals widgets that conflict with scrolling.
 */
import { cdp } from 'vitest/browser';

interface TouchStep {
  /** Offset from the touch's starting point, in pixels. */
  x?: number;
  y?: number;
  /** Pause after this step, in milliseconds. */
  rest?: number;
}

interface TouchOptions {
  from?: { x?: number; y?: number };
  hold?: number;
  steps?: readonly TouchStep[];
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * Touches the centre of the element, offset by `from`, holds for `hold` milliseconds, then moves through
 * `steps`.
 */
export async function touch(element: Element, { from = {}, hold = 0, steps = [] }: TouchOptions = {}) {
  // Tests run in an iframe that may be scaled down, but touch coordinates are relative to the top page.
  const frame = window.frameElement!.getBoundingClientRect();
  const scale = frame.width / window.innerWidth;
  const { left, top, width, height } = element.getBoundingClientRect();
  const start = { x: left + width / 2 + (from.x ?? 0), y: top + height / 2 + (from.y ?? 0) };
  const send = (type: string, ...points: { x: number; y: number }[]) => {
    const touchPoints = points.map(({ x, y }) => ({ x: frame.left + x * scale, y: frame.top + y * scale }));
    return cdp().send('Input.dispatchTouchEvent', { type, touchPoints } as never);
  };

  // Touches keep their order only once the session is open.
  await cdp().send('Runtime.getIsolateId');
  // On a busy machine, awaiting the response would turn a tap or swipe into a long press.
  const started = send('touchStart', start);
  if (hold > 0) await started.then(() => pause(hold));
  let last = start;
  for (const { x = 0, y = 0, rest = 0 } of steps) {
    const next = { x: start.x + x, y: start.y + y };
    for (const share of [0.25, 0.5, 0.7, 0.85, 1]) {
      await send('touchMove', {
        x: last.x + (next.x - last.x) * share,
        y: last.y + (next.y - last.y) * share,
      });
      await pause(16);
    }
    last = next;
    await pause(rest);
  }
  await Promise.all([started, send('touchEnd')]);
}
