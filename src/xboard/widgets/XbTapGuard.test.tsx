/*
 * Checks in a real browser when a guarded button lets a tap through. Timeouts are faked, so a test
 * decides how long the button has rested, while frames, layout and touches stay real. That is why
 * the tests alternate between advancing the clock and waiting for a frame or for `aria-disabled`
 * to change. The cases cover touches after a disturbance, moves that must not restart the wait,
 * keys, and the shorter wait of buttons that cost nothing.
 */
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent, type Locator } from 'vitest/browser';
import { showPage } from '../../../testing/show-page.tsx';
import { touch } from '../../../testing/touch.ts';
import { XbTapGuard } from './XbTapGuard.tsx';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

/** Also waits for the click, which the browser sends a little later. */
async function tap(element: Element) {
  // Listens before the touch, so the click can't be missed. Capturing on the window comes ahead of
  // the guard, so a tap that the guard stops still resolves this.
  const clicked = new Promise((resolve) => addEventListener('click', resolve, { once: true, capture: true }));
  await touch(element);
  await clicked;
  await nextFrame();
}

/**
 * The button's parent is the guard's span, which has `aria-disabled` only while no ready time is
 * set.
 */
const expectReady = (button: Locator, isReady: boolean) =>
  expect.poll(() => button.element().parentElement!.hasAttribute('aria-disabled')).toBe(!isReady);

/** A button in a scrolling page. `change` moves or disables it. */
async function showButton() {
  const onPressed = vi.fn();
  let change!: (state: { top?: number; isBusy?: boolean }) => void;
  function Screen() {
    // `change` replaces the whole state, so `change({})` moves the button back to the top and
    // enables it.
    const [{ top = 0, isBusy = false }, setState] = useState<Parameters<typeof change>[0]>({});
    change = setState;
    return (
      <div style={{ height: 400, marginTop: '10vh', overflow: 'auto' }}>
        <div style={{ height: top }} />
        <XbTapGuard>
          <button type="button" disabled={isBusy} onClick={onPressed}>
            Pay
          </button>
        </XbTapGuard>
        <div style={{ height: 1000 }} />
      </div>
    );
  }
  const { navigator } = await showPage(<Screen />);
  const button = page.getByRole('button', { name: 'Pay' });
  await expect.element(button).toBeVisible();
  const becomes = (isReady: boolean) => expectReady(button, isReady);
  return {
    onPressed,
    navigator,
    button,
    becomes,
    change: (state: Parameters<typeof change>[0]) => change(state),
  };
}

test.for<[string, (shown: Awaited<ReturnType<typeof showButton>>) => unknown]>([
  ['was moved', ({ change }) => change({ top: 30 })],
  [
    'was enabled again',
    async ({ change, button }) => {
      change({ isBusy: true });
      await expect.element(button).toBeDisabled();
      change({});
    },
  ],
  [
    'was uncovered',
    async ({ navigator }) => {
      void navigator.push({ surface: 'page', content: 'Another page' });
      await expect.element(page.getByText('Another page')).toBeVisible();
      navigator.back();
    },
  ],
])('touches count once the button has rested for a second, and again after it %s', async ([, disturb]) => {
  const shown = await showButton();
  const { onPressed, button, becomes } = shown;
  // In each round the tap at 800 ms must be dropped and the one after 1000 ms must count, so the
  // total grows by exactly one. Waiting for `becomes(false)` first matters in round two: the clock
  // may only advance once the guard has started over.
  for (const calls of [1, 2]) {
    await becomes(false);
    vi.advanceTimersByTime(800);
    await tap(button.element());
    vi.advanceTimersByTime(200);
    await becomes(true);
    await tap(button.element());
    expect(onPressed).toHaveBeenCalledTimes(calls);
    if (calls === 1) await disturb(shown);
  }
});

test('a button stays ready when it is scrolled, and when the on-screen keyboard moves it', async () => {
  const { onPressed, button, becomes } = await showButton();
  vi.advanceTimersByTime(1000);
  await becomes(true);
  button.element().closest('div')!.scrollTop = 5;
  await nextFrame();
  // Measured after the scroll, so that the poll below notices only the move that the new viewport
  // causes through the `10vh` margin.
  const { top } = button.element().getBoundingClientRect();
  await page.viewport(400, 500);
  await expect.poll(() => button.element().getBoundingClientRect().top).not.toBe(top);
  // Gives layout shifts time to be reported before the tap. The fake clock stands still after the
  // resize, so the guard's settling timer doesn't fire and it goes on ignoring them.
  await nextFrame();
  await nextFrame();
  await tap(button.element());
  expect(onPressed).toHaveBeenCalledOnce();
});

test('keys count at once', async () => {
  const { onPressed, button } = await showButton();
  (button.element() as HTMLElement).focus();
  // No time has passed on the fake clock, so the button isn't ready yet; the click counts because
  // a key press gives it no pointer type.
  await userEvent.keyboard('{Enter}');
  expect(onPressed).toHaveBeenCalledOnce();
});

// `Sure` takes the place of `Ask`. With 200 pixels of padding it lies beyond the guard's reach of
// 24 pixels around the last tap, so one rest of 500 ms is enough instead of two.
test.for([
  { place: 'under the finger', top: 0, wait: 1000 },
  { place: 'elsewhere', top: 200, wait: 500 },
])('a button that costs nothing and appears $place waits $wait ms', async ({ top, wait }) => {
  function Question() {
    const [isAsked, setAsked] = useState(false);
    const sure = (
      <div style={{ paddingTop: top }}>
        <XbTapGuard costsNothing>
          <button type="button">Sure</button>
        </XbTapGuard>
      </div>
    );
    return isAsked ? sure : <button onClick={() => setAsked(true)}>Ask</button>;
  }
  await showPage(<Question />);
  await tap(page.getByRole('button', { name: 'Ask' }).element());
  const sure = page.getByRole('button', { name: 'Sure' });
  await expect.element(sure).toBeVisible();
  vi.advanceTimersByTime(wait - 1);
  // Lets a ready state that came 1 ms too early render, so that the next check would catch it.
  await nextFrame();
  await expectReady(sure, false);
  vi.advanceTimersByTime(1);
  await expectReady(sure, true);
});
