/** Measures how smoothly a long list scrolls. */
import type { ElementHandle } from 'playwright-core';
import { median } from './figure.ts';

type Handle = ElementHandle<Element>;

/** Two frames at 60 Hz, in milliseconds. */
const longFrame = 33.4;

/** Scrolls the list to its end, or until `busy` is no longer busy. Returns the percentage of long frames. */
export async function longFramePercent(list: Handle, busy?: Handle): Promise<number> {
  const frames = await list.evaluate(scrollThrough, busy);
  if (frames.length < 100) throw new Error(`The list was scrolled for only ${frames.length} frames`);
  return (100 * frames.filter((time) => time > longFrame).length) / frames.length;
}

/** The median of three passes from top to bottom. */
export async function medianLongFramePercent(list: Handle): Promise<number> {
  const passes: number[] = [];
  for (let pass = 0; pass < 3; pass++) passes.push(await longFramePercent(list));
  return median(passes);
}

/** Runs in the page, and scrolls faster than a finger does. Ends at the top again. Returns the duration of each frame. */
async function scrollThrough(list: Element, busy: Element | undefined): Promise<number[]> {
  const nextFrame = () => new Promise<number>((drawn) => requestAnimationFrame(drawn));
  // Like a user's scrolling, this turns off auto-scroll to the newest entry.
  list.dispatchEvent(new WheelEvent('wheel'));
  const frames: number[] = [];
  let last = await nextFrame();
  for (let top = -1; top < list.scrollTop && (!busy || busy.hasAttribute('aria-busy'));) {
    top = list.scrollTop;
    list.scrollTop += 300;
    const drawn = await nextFrame();
    frames.push(drawn - last);
    last = drawn;
  }
  list.scrollTop = 0;
  await nextFrame();
  return frames;
}
