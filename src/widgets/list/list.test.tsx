/*
 * Renders the list widgets in a real browser page and drives them through `page` and `userEvent`,
 * checking callback calls and measured layout. Callbacks are `vi.fn()` spies, and most props stay
 * fixed after rendering, so a reported change isn't fed back into the component. `Log` is the
 * exception: it owns the lines and the follow flag that `ScrollToEndBox` needs from its parent.
 * `itemPosition` is called directly, without rendering.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { page, userEvent } from 'vitest/browser';
import { NavigatorView } from '../../navigation/NavigatorView.tsx';
import { Theme } from '../../theme/Theme.tsx';
import { IconButton } from '../control/Button.tsx';
import { DecorationListItem, itemPosition } from './DecorationListItem.tsx';
import { ExternalDismissible } from './ExternalDismissible.tsx';
import { RadioItem, SwitchItem } from './ListItem.tsx';
import { OptionsItem } from './OpenItem.tsx';
import { ScrollToEndBox } from './ScrollToEndBox.tsx';

test('a tap anywhere on a switch or radio row fires once', async () => {
  const onChanged = vi.fn();
  const onSelected = vi.fn();
  await render(
    <>
      <SwitchItem title="Allow LAN" value={false} onChanged={onChanged} />
      <RadioItem title="Rule" group="mode" isSelected onSelected={onSelected} />
      <RadioItem title="Global" group="mode" isSelected={false} onSelected={onSelected} />
    </>,
  );
  await page.getByText('Allow LAN').click();
  await page.getByRole('switch', { name: 'Allow LAN' }).click();
  // Both calls carry `true` because `value` stays false: the first click isn't fed back. A tap
  // that fired twice would add a third entry.
  expect(onChanged.mock.calls).toEqual([[true], [true]]);
  await page.getByText('Rule').click(); // already selected
  await page.getByRole('radio', { name: 'Global' }).click();
  page.getByRole('radio', { name: 'Rule' }).element().focus();
  await userEvent.keyboard(' ');
  // Three activations give three calls: the click on the selected "Rule", the click on "Global",
  // and Space on the focused "Rule". Choosing the selected row is reported too.
  expect(onSelected).toHaveBeenCalledTimes(3);
});

test('a row and the control inside it are separate buttons', async () => {
  const onPressed = vi.fn();
  const onEdit = vi.fn();
  const edit = <IconButton icon="" label="Edit" onPressed={onEdit} />;
  await render(
    <Theme>
      <DecorationListItem title="example.org" trailing={edit} onPressed={onPressed} />
    </Theme>,
  );
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  expect(onPressed).not.toHaveBeenCalled();
  await page.getByRole('button', { name: /example.org/ }).click();
  // One call each after both clicks: pressing the row must not reach the Edit button either.
  expect([onPressed.mock.calls.length, onEdit.mock.calls.length]).toEqual([1, 1]);
});

test('dismissing the options dialog changes nothing, and null can be chosen', async () => {
  const onChanged = vi.fn();
  // `String` turns the null option into the label "null", by which the radio is found below.
  const dialog = { title: 'Agent', options: [null, 'curl'], value: 'curl', textOf: String };
  await render(
    <NavigatorView>
      <OptionsItem<string | null> title="User agent" dialog={dialog} onChanged={onChanged} />
    </NavigatorView>,
  );
  const row = page.getByRole('button', { name: 'User agent' });
  await row.click();
  await userEvent.keyboard('{Escape}');
  await row.click();
  await page.getByRole('radio', { name: 'null' }).click();
  // The exact list also covers the Escape above: had dismissal reported anything, there would be a
  // second entry. A chosen null must therefore stay distinguishable from no choice.
  await vi.waitFor(() => expect(onChanged.mock.calls).toEqual([[null]]));
});

test.each([
  { items: 'abc', excluded: '', positions: ['start', 'middle', 'end'] },
  { items: 'a', excluded: '', positions: ['startAndEnd'] },
  { items: 'abc', excluded: 'a', positions: ['middle', 'start', 'end'] },
  { items: 'abc', excluded: 'ac', positions: ['middle', 'startAndEnd', 'middle'] },
  { items: 'ab', excluded: 'abx', positions: ['middle', 'middle'] },
])('the block of $items without "$excluded" is rounded at its ends', ({ items, excluded, positions }) => {
  const rows = items.split('');
  // `excluded` becomes a set of single letters. With "abc" and "ac", only b remains, so it is both
  // start and end, while excluded rows get "middle". The x in "abx" matches no row and has no
  // effect.
  expect(rows.map((_, index) => itemPosition(index, rows, new Set(excluded)))).toEqual(positions);
});

test('a dismissed row collapses and calls onDismissed once', async () => {
  const onDismissed = vi.fn();
  const row = (isDismissed: boolean) => (
    <ExternalDismissible isDismissed={isDismissed} onDismissed={onDismissed}>
      <div style={{ height: 50 }}>Row</div>
    </ExternalDismissible>
  );
  const screen = await render(row(false));
  await screen.rerender(row(true));
  // Repeats the same props to check that a further render doesn't report the dismissal again.
  await screen.rerender(row(true));
  await vi.waitFor(() => expect(onDismissed).toHaveBeenCalledOnce());
  expect(screen.container.clientHeight).toBe(0);
});

function Log({ onStopped }: { onStopped: () => void }) {
  const [lines, setLines] = useState(() => Array.from({ length: 100 }, (_, index) => index));
  const [isFollowing, setFollowing] = useState(true);
  // Clearing the flag here is what keeps later scroll gestures from reporting another stop.
  const stop = () => (setFollowing(false), onStopped());
  return (
    <div style={{ height: 300 }}>
      <button onClick={() => setLines([...lines, lines.length])}>Add</button>
      <button onClick={() => setFollowing(true)}>Follow</button>
      <div style={{ height: 250 }}>
        <ScrollToEndBox items={lines} keyOf={String} isFollowing={isFollowing} onStopped={stop}>
          {(line) => <div style={{ height: 40 }}>Line {line}</div>}
        </ScrollToEndBox>
      </div>
    </div>
  );
}

test('a list follows its newest entry until the user scrolls, and then stays where it is', async () => {
  const onStopped = vi.fn();
  const screen = await render(<Log onStopped={onStopped} />);
  const add = page.getByRole('button', { name: 'Add' });
  await add.click();
  await expect.element(page.getByText('Line 100')).toBeInViewport();
  expect(onStopped).not.toHaveBeenCalled();

  const box = screen.container.querySelector<HTMLElement>('[tabindex]')!;
  // A synthetic wheel event runs the listener but scrolls nothing, so the position is set
  // separately. It has to come first, as setting `scrollTop` alone doesn't end following.
  box.dispatchEvent(new WheelEvent('wheel', { bubbles: true }));
  box.scrollTop = 1000;
  await expect.element(page.getByText('Line 74')).toBeInViewport();
  const before = page.getByText('Line 74').element().getBoundingClientRect().top;
  await add.click();
  // The row added on top pushes the others down by about 40px, so keeping the reading position
  // means scrolling from 1000 to about 1040.
  await vi.waitFor(() => expect(box.scrollTop).toBeGreaterThan(1030));
  expect(page.getByText('Line 74').element().getBoundingClientRect().top).toBeCloseTo(before, 0);
  expect(onStopped).toHaveBeenCalledOnce();

  await page.getByRole('button', { name: 'Follow' }).click();
  await expect.element(page.getByText('Line 101')).toBeInViewport();
});
