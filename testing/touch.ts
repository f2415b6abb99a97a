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

interface Point {
  x: number;
  y: number;
}

/** `timestamp` is in seconds since 1970; by default it is now. */
function send(type: 'touchStart' | 'touchMove' | 'touchEnd', point?: Point, timestamp?: number) {
  // Tests run in an iframe that may be scaled down, but touch coordinates are relative to the top page.
  const frame = window.frameElement!.getBoundingClientRect();
  const scale = frame.width / window.innerWidth;
  const touchPoints = point ? [{ x: frame.left + point.x * scale, y: frame.top + point.y * scale }] : [];
  return cdp().send('Input.dispatchTouchEvent', { type, touchPoints, timestamp } as never);
}

/** Touches keep their order only once the session is open. */
const openSession = () => cdp().send('Runtime.getIsolateId');

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * Touches the centre of the element, offset by `from`, holds for `hold` milliseconds, then moves through
 * `steps`.
 */
export async function touch(element: Element, { from = {}, hold = 0, steps = [] }: TouchOptions = {}) {
  const { left, top, width, height } = element.getBoundingClientRect();
  const start = { x: left + width / 2 + (from.x ?? 0), y: top + height / 2 + (from.y ?? 0) };

  await openSession();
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

/**
 * Taps the same place twice, with `gap` milliseconds between the taps by their own clock, however busy the machine is. It
 * is the centre of the element, offset by `from`.
 */
export async function tapTwice(element: Element, gap: number, from: TouchOptions['from'] = {}) {
  const { left, top, width, height } = element.getBoundingClientRect();
  const point = { x: left + width / 2 + (from.x ?? 0), y: top + height / 2 + (from.y ?? 0) };
  const start = Date.now() / 1000;
  await openSession();
  for (const [delay, time] of [
    [0, start],
    [gap, start + gap / 1000],
  ] as const) {
    await pause(delay);
    await Promise.all([send('touchStart', point, time), send('touchEnd', undefined, time + 0.02)]);
  }
}
