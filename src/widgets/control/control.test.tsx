/*
 * Exercises the menu, the text field and the segmented control in a real browser, through roles
 * and labels as a user would find them. Menus are rendered inside a NavigatorView, while the field
 * and the segmented control stand alone. Mock callbacks record what each control reports, and
 * comparing their whole call lists also catches surplus calls. Each step waits for focus or a
 * checked state before the next input, because that input depends on it.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { page, userEvent } from 'vitest/browser';
import { NavigatorView } from '../../navigation/NavigatorView.tsx';
import { tapTwice, touch } from '../../../testing/touch.ts';
import { CommonPopupMenu } from './CommonPopupMenu.tsx';
import { CommonTabBar } from './CommonTabBar.tsx';
import { TextField } from './TextField.tsx';

test('a menu works by keyboard, including its sub-menu, and returns focus to its button', async () => {
  const onImport = vi.fn();
  const items = [
    { label: 'Search', onPressed: vi.fn() },
    { label: 'Not now' },
    { label: 'Import', subItems: [{ label: 'From a file', onPressed: onImport }] },
  ];
  await render(
    <NavigatorView>
      <CommonPopupMenu items={items} label="Actions" />
    </NavigatorView>,
  );
  const button = page.getByRole('button', { name: 'Actions' });
  await button.click();
  await expect.element(page.getByRole('menuitem', { name: 'Search' })).toHaveFocus();
  await userEvent.keyboard('{ArrowDown}');
  // "Not now" has no onPressed, so a single ArrowDown passes over it from "Search" to "Import".
  await expect.element(page.getByRole('menuitem', { name: 'Import' })).toHaveFocus();
  // The first Enter opens the sub-menu, and the last one chooses its only item.
  await userEvent.keyboard('{Enter}{ArrowDown}{Enter}');
  expect(onImport).toHaveBeenCalledOnce();
  await expect.element(button).toHaveFocus();
  await expect.element(page.getByRole('menu').first()).not.toBeInTheDocument();
});

test('two taps on a row with a sub-menu open it, and choose nothing in it', async () => {
  const onImport = vi.fn();
  const items = [
    { label: 'Search' },
    { label: 'Import', subItems: [{ label: 'From a file', onPressed: onImport }] },
  ];
  await render(
    <NavigatorView>
      <CommonPopupMenu items={items} label="Actions" />
    </NavigatorView>,
  );
  await page.getByRole('button', { name: 'Actions' }).click();
  // "Search" has no onPressed here, so the initial focus skips it and lands on "Import".
  await expect.element(page.getByRole('menuitem', { name: 'Import' })).toHaveFocus();
  await tapTwice(page.getByRole('menuitem', { name: 'Import' }).element(), 300);
  // Focus inside the sub-menu shows that it is still open, so the second tap neither closed it nor
  // reached the item.
  await expect.element(page.getByRole('menuitem', { name: 'From a file' })).toHaveFocus();
  expect(onImport).not.toHaveBeenCalled();
});

test('a field that Enter submits takes no line breaks from a paste', async () => {
  const onChanged = vi.fn();
  // With maxLines above 1 the field is a textarea. A plain input would drop line breaks by itself
  // and prove nothing.
  const field = { label: 'URL', value: '', maxLines: 5, onChanged };
  const screen = await render(<TextField {...field} onSubmitted={() => {}} />);
  await page.getByLabelText('URL').fill('http://a/\r\n');
  // Without onSubmitted, Enter no longer submits, so line breaks are ordinary text and 'a\nb' must
  // arrive unchanged.
  await screen.rerender(<TextField {...field} />);
  await page.getByLabelText('URL').fill('a\nb');
  expect(onChanged.mock.calls).toEqual([['http://a/'], ['a\nb']]);
});

const modes = ['rule', 'global', 'direct'];

/**
 * Holds the selected mode, since the control shows only the value it is given, and passes each
 * change on to the test.
 */
function Modes({ onChanged }: { onChanged: (mode: string) => void }) {
  const [mode, setMode] = useState('rule');
  const segments = modes.map((name) => [name, name] as const);
  const change = (next: string) => {
    setMode(next);
    onChanged(next);
  };
  return (
    <div style={{ width: 300 }}>
      <CommonTabBar label="Mode" segments={segments} value={mode} onChanged={change} disabled={['global']} />
    </div>
  );
}

test('the segmented control selects by tap, slide and keyboard; releasing outside it cancels', async () => {
  const onChanged = vi.fn();
  await render(<Modes onChanged={onChanged} />);
  const radio = (name: string) => page.getByRole('radio', { name });

  await touch(radio('rule').element(), { steps: [{ x: 200 }] });
  await expect.element(radio('direct')).toBeChecked();

  // Slides within the control first, then leaves it 100 px below, so the release must not select
  // anything.
  await touch(radio('rule').element(), { steps: [{ x: 30 }, { x: 30, y: 100 }] });
  await touch(radio('direct').element(), { steps: [{ x: -100 }] }); // onto the disabled one
  expect(onChanged.mock.calls).toEqual([['direct']]);

  radio('direct').element().focus();
  // The disabled "global" lies between the two, so ArrowLeft has to skip it to get from "direct"
  // to "rule".
  await userEvent.keyboard('{ArrowLeft}');
  await expect.element(radio('rule')).toBeChecked();
  await radio('direct').click();
  expect(onChanged.mock.calls).toEqual([['direct'], ['rule'], ['direct']]);
});
