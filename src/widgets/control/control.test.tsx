import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { page, userEvent } from 'vitest/browser';
import { NavigatorView } from '../../navigation/NavigatorView.tsx';
import { CommonPopupMenu } from './CommonPopupMenu.tsx';
import { CommonTabBar } from './CommonTabBar.tsx';

test('a menu is used with the keyboard: rows, sub-menu, choice, and focus back on its button', async () => {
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
  await expect.element(page.getByRole('menuitem', { name: 'Import' })).toHaveFocus();
  await userEvent.keyboard('{Enter}{ArrowDown}{Enter}');
  expect(onImport).toHaveBeenCalledOnce();
  await expect.element(button).toHaveFocus();
  await expect.element(page.getByRole('menu').first()).not.toBeInTheDocument();
});

const modes = ['rule', 'global', 'direct'];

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

test('the segmented control: tap, slide the thumb, give up beside it', async () => {
  const onChanged = vi.fn();
  await render(<Modes onChanged={onChanged} />);
  const bar = page.getByRole('radiogroup', { name: 'Mode' }).element();
  const { left, top } = bar.getBoundingClientRect();
  const point = async (type: string, x: number, y = 20) => {
    const place = { clientX: left + x, clientY: top + y };
    bar.dispatchEvent(new PointerEvent(type, { bubbles: true, isPrimary: true, ...place }));
    await new Promise((resolve) => setTimeout(resolve));
  };
  vi.spyOn(bar, 'setPointerCapture').mockImplementation(() => {});

  await point('pointerdown', 50);
  await point('pointermove', 150);
  await point('pointermove', 250);
  await point('pointerup', 250);
  expect(onChanged.mock.calls).toEqual([['direct']]);
  await expect.element(page.getByRole('radio', { name: 'direct' })).toBeChecked();

  await point('pointerdown', 50);
  await point('pointermove', 60);
  await point('pointermove', 60, 120);
  await point('pointerup', 60, 120);
  expect(onChanged).toHaveBeenCalledTimes(1);

  await page.getByRole('radio', { name: 'rule' }).click();
  expect(onChanged).toHaveBeenLastCalledWith('rule');
});
