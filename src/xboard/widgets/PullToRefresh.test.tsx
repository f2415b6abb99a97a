/*
 * Renders the component around a scrollable list in a real browser and counts the refresh calls.
 * Pulls are synthetic touch events sent to the row inside the list, so they bubble through the
 * scroller to the component's handlers; the keyboard test uses its button instead.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { PullToRefresh } from './PullToRefresh.tsx';

async function showList() {
  const onRefresh = vi.fn();
  const screen = await render(
    <PullToRefresh onRefresh={onRefresh}>
      <div style={{ height: 200, overflow: 'auto' }}>
        <p style={{ height: 900 }}>row</p>
      </div>
    </PullToRefresh>,
  );
  return { onRefresh, screen, row: screen.getByText('row').element() };
}

type Point = [x: number, y: number];

function swipe(target: Element, path: Point[]) {
  const send = (type: string, points: Point[]) => {
    const touches = points.map(
      ([clientX, clientY]) => new Touch({ identifier: 0, target, clientX, clientY }),
    );
    target.dispatchEvent(new TouchEvent(type, { touches, bubbles: true }));
  };
  // Starting at 0,0 makes each later point the distance moved: 120 down exceeds the 90 that
  // trigger a refresh, 40 does not.
  send('touchstart', [[0, 0]]);
  for (const point of path) send('touchmove', [point]);
  // The last progress decides here, so a pull taken back to 10 pixels does not refresh.
  send('touchend', []);
}

// prettier-ignore
test.each<[string, number, Point[], number]>([
  ['a long pull at the top refreshes', 0, [[0, 20], [0, 120]], 1],
  ['a short pull does not', 0, [[0, 40]], 0],
  ['a pull that is taken back does not', 0, [[0, 120], [0, 10]], 0],
  ['a swipe that starts sideways does not', 0, [[30, 5], [40, 120]], 0],
  ['scrolling back to the top does not', 50, [[0, 20], [0, 200]], 0],
])('%s', async (_, scrollTop, path, calls) => {
  const { onRefresh, row } = await showList();
  // Set before the swipe, because the scroll position is examined only at touchstart.
  row.parentElement!.scrollTop = scrollTop;
  swipe(row, path);
  expect(onRefresh).toHaveBeenCalledTimes(calls);
});

test('the keyboard can refresh too', async () => {
  const { onRefresh, screen } = await showList();
  screen.getByRole('button', { name: '重新加载' }).element().focus();
  await userEvent.keyboard('{Enter}');
  expect(onRefresh).toHaveBeenCalledOnce();
});
