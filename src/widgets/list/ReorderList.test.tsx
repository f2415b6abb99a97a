/*
 * Drives `ReorderList` in a real browser by touch, mouse and keyboard, and reads the result from
 * the rendered rows. Most tests go through `Rules`, which applies each reported move to its own
 * state, so the DOM shows the new order. The drop test passes a mock instead, because it checks
 * the report itself. Rows settle asynchronously after a drag, hence the polling with `vi.waitFor`.
 */
import { useState } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { userEvent } from 'vitest/browser';
import { moveItem } from '../../common/collections.ts';
import { Theme } from '../../theme/Theme.tsx';
import { touch } from '../../../testing/touch.ts';
import { DecorationListItem } from './DecorationListItem.tsx';
import { ReorderList } from './ReorderList.tsx';

const names = (count: number) => Array.from({ length: count }, (_, index) => `Rule ${index + 1}`);

/**
 * `items` is only the initial list. The page scrolls at a height of 400 pixels, and the heading
 * puts the list 40 pixels below its top.
 */
function Rules({ items: first }: { items: string[] }) {
  const [items, setItems] = useState(first);
  return (
    <Theme>
      <div data-testid="page" style={{ height: 400, overflowY: 'auto' }}>
        <h1 style={{ height: 40 }}>Rules</h1>
        <ReorderList
          items={items}
          keyOf={(name) => name}
          onMoved={(from, to) => setItems(moveItem(items, from, to))}
        >
          {(name) => <DecorationListItem title={name} onPressed={() => {}} />}
        </ReorderList>
      </div>
    </Theme>
  );
}

/**
 * Returns mounted rows only, in DOM order, so a long list yields just a part of its items.
 */
const shown = (screen: { container: Element }) =>
  [...screen.container.querySelectorAll('li')].map((row) => row.textContent);

test('a touch drag moves a row after a long press, and scrolls without one', async () => {
  const screen = await render(<Rules items={names(30)} />);
  // Without `exact`, "Rule 1" would also match "Rule 10".
  const row = (name: string) => screen.getByRole('button', { name, exact: true }).element();
  const page = screen.getByTestId('page').element();
  await expect.element(screen.getByText('Rule 5')).toBeVisible();

  // Rows are at least 54 pixels high, so this moves the row down by two places.
  await touch(row('Rule 1'), { hold: 600, steps: [{ y: 54 * 2 }] });
  await vi.waitFor(() => expect(shown(screen).slice(0, 4)).toEqual(['Rule 2', 'Rule 3', 'Rule 1', 'Rule 4']));
  expect(page.scrollTop).toBe(0);

  // There is no hold this time, so the same kind of gesture must scroll and leave the order alone.
  await touch(row('Rule 5'), { steps: [{ y: -100 }] });
  await vi.waitFor(() => expect(page.scrollTop).toBeGreaterThan(50));
  expect(shown(screen).join()).toContain('Rule 3,Rule 1,Rule 4');
});

test('a row is moved by mouse and by keyboard; duplicate rows stay distinct', async () => {
  // Both "a" rows give the same key, which the list has to make distinct.
  const screen = await render(<Rules items={['a', 'b', 'a', 'c']} />);
  const row = screen.getByRole('button', { name: 'b' });
  await userEvent.dragAndDrop(row, screen.getByRole('button', { name: 'c' }));
  await vi.waitFor(() => expect(shown(screen)).toEqual(['a', 'a', 'c', 'b']));

  row.element().focus();
  // Two steps take b from index 3 to index 1, which is announced as position 2 of 4.
  await userEvent.keyboard('{Alt>}{ArrowUp}{ArrowUp}{/Alt}');
  expect(shown(screen)).toEqual(['a', 'b', 'a', 'c']);
  // `row` is looked up again here, so this proves that focus travelled with the moved row.
  expect(document.activeElement).toBe(row.element());
  await expect.element(screen.getByRole('status')).toHaveTextContent('b, 2 / 4');
});

test('a move is reported at the drop, so that it is kept if the page is left before the row has landed', async () => {
  // Makes each media query report no match, whatever the settings of the machine.
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: false } as MediaQueryList);
  onTestFinished(() => void vi.restoreAllMocks());
  const onMoved = vi.fn();
  const screen = await render(
    <ReorderList items={['a', 'b']} keyOf={(name) => name} onMoved={onMoved}>
      {(name) => <DecorationListItem title={name} onPressed={() => {}} />}
    </ReorderList>,
  );
  await expect.element(screen.getByText('b')).toBeVisible();
  // Unmounts the list on release, before any landing animation could finish. A report that waited
  // for the landing would be missed.
  window.addEventListener('pointerup', () => void screen.unmount(), { once: true });
  await touch(screen.getByRole('button', { name: 'a' }).element(), { hold: 600, steps: [{ y: 54 }] });
  expect(onMoved).toHaveBeenCalledExactlyOnceWith(0, 1);
});

test('a list of 20,000 rows renders only the visible ones', async () => {
  const screen = await render(<Rules items={names(20_000)} />);
  // About seven rows fit on the page, which leaves some room for rows mounted beyond its edges.
  expect(shown(screen).length).toBeLessThan(30);
  // The browser clamps the offset to the end of the page, so the last row must appear.
  screen.getByTestId('page').element().scrollTo(0, 1e9);
  await expect.element(screen.getByRole('button', { name: 'Rule 20000' })).toBeVisible();
});
