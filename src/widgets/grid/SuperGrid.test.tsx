/*
 * Tests editing a grid of four tiles by delete button, touch and keyboard. Dashboard owns the
 * order and feeds each reported change back in, as the grid relies on its parent for that. Orders
 * are recorded as short strings such as 'BCDA', which makes the list of calls easy to compare.
 * Positions are polled, because tiles may need time to reach their places.
 */
import { useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { page, userEvent } from 'vitest/browser';
import { Theme } from '../../theme/Theme.tsx';
import { touch } from '../../../testing/touch.ts';
import { SuperGrid } from './SuperGrid.tsx';

const onChanged = vi.fn();
// `void` matters: mockClear returns the mock, and Vitest would call a function returned from
// beforeEach as a cleanup.
beforeEach(() => void onChanged.mockClear());

function Dashboard() {
  const [keys, setKeys] = useState(['A', 'B', 'C', 'D']);
  return (
    <Theme>
      <div style={{ width: 320, padding: 16 }}>
        <SuperGrid
          columns={2}
          gap={16}
          items={keys.map((key) => ({ key, child: <div style={{ height: 80 }}>{key}</div> }))}
          onChanged={(next) => {
            onChanged(next.join(''));
            setKeys(next);
          }}
        />
      </div>
    </Theme>
  );
}

const tile = (name: string) => page.getByRole('group', { name });
const button = (name: string) => page.getByRole('button', { name }).element() as HTMLElement;

test('two quick deletes immediately remove the two tapped tiles', async () => {
  await render(<Dashboard />);
  // Both buttons are looked up first and clicked without a pause, so the second delete must build
  // on the first. Starting from the old order would report 'ACD' instead of 'CD'.
  for (const remove of [button('Remove A'), button('Remove B')]) remove.click();
  expect(onChanged.mock.calls).toEqual([['BCD'], ['CD']]);
  await expect.element(tile('A')).not.toBeInTheDocument();
  // C and D now fill the first row, so D has to move up.
  await vi.waitFor(() => expect(tile('D').element().getBoundingClientRect().top).toBeLessThan(40));
});

test('a tile is dragged by touch and moved by keyboard', async () => {
  await render(<Dashboard />);
  // Moves A one column to the right and one row down, where y is the tile height of 80 plus the
  // gap of 16. That is D's place, so A becomes the last tile.
  await touch(tile('A').element(), { hold: 600, steps: [{ x: 168, y: 96, rest: 400 }] });
  await expect.poll(() => onChanged.mock.calls).toEqual([['BCDA']]);
  await vi.waitFor(() => expect(tile('B').element().getBoundingClientRect().left).toBeLessThan(40));

  await expect.element(tile('A')).toBeVisible();
  (tile('A').element() as HTMLElement).focus();
  // Alt with ArrowUp moves the focused tile one place towards the start, from fourth to third, and
  // the status announces the new position.
  await userEvent.keyboard('{Alt>}{ArrowUp}{/Alt}');
  expect(onChanged).toHaveBeenLastCalledWith('BCAD');
  await expect.element(page.getByRole('status')).toHaveTextContent('A, 3 / 4');
});

test('a tile that is removed while another is dragged does not come back', async () => {
  await render(<Dashboard />);
  // Deletes B in the middle of the drag, at the first pointer move after a tile is held.
  const removeOnceHeld = () => {
    if (!document.querySelector('[data-held]')) return;
    // Unregistered before the click, so that further moves don't look for a button that is gone.
    removeEventListener('pointermove', removeOnceHeld);
    button('Remove B').click();
  };
  addEventListener('pointermove', removeOnceHeld);
  // 20 px is too short a way to change the order, so the deletion is the only change to report.
  await touch(tile('A').element(), { hold: 600, steps: [{ x: 20 }] });
  await expect.element(tile('B')).not.toBeInTheDocument();
  await expect.poll(() => document.querySelector('[data-held]')).toBeNull();
  // Dropping A must not report an order that still contains B.
  expect(onChanged.mock.calls).toEqual([['ACD']]);
});
