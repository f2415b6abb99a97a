/** Real touches for tests: unlike a mouse they scroll, and show whether a widget fights with that. */
import { cdp } from 'vitest/browser';

interface TouchStep {
  /** In pixels from where the finger came down. */
  x?: number;
  y?: number;
  /** Milliseconds that the finger then rests. */
  rest?: number;
}

interface TouchOptions {
  from?: { x?: number; y?: number };
  hold?: number;
  steps?: readonly TouchStep[];
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * A finger comes down in the middle of the element, or `from` there. It rests for `hold` milliseconds and moves from
 * step to step.
 */
export async function touch(element: Element, { from = {}, hold = 0, steps = [] }: TouchOptions = {}) {
  // Tests run in a frame of the page that may be drawn smaller; touches are counted in the page.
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
  // On a busy machine, waiting for the answer would turn a tap or swipe into a long press.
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
