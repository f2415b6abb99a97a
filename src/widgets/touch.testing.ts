/** Real touches for tests: unlike a mouse they scroll, and show whether a widget fights with that. */
import { cdp } from 'vitest/browser';

interface TouchStep {
  /** In pixels from the middle of the element. */
  x?: number;
  y?: number;
  /** Milliseconds that the finger then rests. */
  rest?: number;
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** A finger comes down in the middle of the element, rests there for `hold` milliseconds, and moves from step to step. */
export async function touch(element: Element, { hold = 0, steps = [] as TouchStep[] } = {}) {
  // Tests run in a frame of the page that may be drawn smaller; touches are counted in the page.
  const frame = window.frameElement!.getBoundingClientRect();
  const scale = frame.width / window.innerWidth;
  const { left, top, width, height } = element.getBoundingClientRect();
  const middle = { x: left + width / 2, y: top + height / 2 };
  const send = (type: string, ...points: { x: number; y: number }[]) => {
    const touchPoints = points.map(({ x, y }) => ({ x: frame.left + x * scale, y: frame.top + y * scale }));
    return cdp().send('Input.dispatchTouchEvent', { type, touchPoints } as never);
  };

  await send('touchStart', middle);
  await pause(hold);
  let last = middle;
  for (const { x = 0, y = 0, rest = 0 } of steps) {
    const next = { x: middle.x + x, y: middle.y + y };
    for (let part = 1; part <= 8; part++) {
      const share = part / 8;
      await send('touchMove', {
        x: last.x + (next.x - last.x) * share,
        y: last.y + (next.y - last.y) * share,
      });
      await pause(16);
    }
    last = next;
    await pause(rest);
  }
  await send('touchEnd');
}
