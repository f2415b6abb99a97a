/*
 * Drives the editor page in a real browser through its visible controls and checks what the user
 * and the callbacks get. The cases cover saving and leaving, late content in a read-only editor,
 * hiding and showing the page, importing and searching. Each test renders its own page, and its
 * steps build on each other, so the caret, selection and undo history left by one step matter to
 * the next.
 */
import { Activity, useState } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { connectComponentHost } from '../../../testing/component-host.ts';
import { waitingMessages } from '../../navigation/messages.ts';
import { pickNext, showPage } from '../../../testing/show-page.tsx';
import { EditorPage } from './EditorPage.tsx';

/**
 * Exact, so that a short name such as Save cannot match a longer label.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const text = () => document.querySelector<HTMLElement>('.cm-content')!.innerText;
/**
 * Several names walk down into a submenu, one click per level.
 */
const choose = async (...names: string[]) => {
  await button('Show menu').click();
  for (const name of names) await page.getByRole('menuitem', { name }).click();
};

/** Whether the browser would ask before it reloads the page. */
const asksToUnload = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }));

test('Save is enabled only after a change, and the page closes only if onPop allows it', async () => {
  const onSave = vi.fn();
  const onPop = vi.fn(async () => false);
  const { navigator } = await showPage(
    <EditorPage
      title="Mine"
      content={'a: 1\r\nb: 2'}
      languages={['yaml']}
      editableTitle
      onSave={onSave}
      onPop={onPop}
    />,
  );
  // The content uses \r\n while the editor joins lines with \n, yet the untouched page must count
  // as unchanged.
  await expect.element(button('Save')).toBeDisabled();
  await page.getByRole('textbox', { name: 'Mine' }).click();
  // The caret goes to the very start first, so the x lands before the first key and gives 'xa: 1'.
  await userEvent.keyboard('{Control>}{Home}{/Control}x');
  await button('Save').click();
  expect(onSave).toHaveBeenLastCalledWith('Mine', 'xa: 1\nb: 2');
  expect(asksToUnload()).toBe(true);
  // Saving does not move the baseline, as the content prop stays the same. Undoing therefore leads
  // back to the unchanged state.
  await choose('Undo');
  await expect.element(button('Save')).toBeDisabled();
  expect(asksToUnload()).toBe(false);
  // A new title alone is enough to enable Save, even though the text equals the original again.
  await page.getByRole('textbox', { name: 'Name' }).fill('New');
  await button('Save').click();
  expect(onSave).toHaveBeenLastCalledWith('New', 'a: 1\nb: 2');

  navigator.back();
  // The first answer is false, so the page stays open and a second back can be tried with true.
  await expect.poll(() => onPop.mock.calls).toEqual([['New', 'a: 1\nb: 2']]);
  onPop.mockResolvedValue(true);
  navigator.back();
  await expect.element(button('Save')).not.toBeInTheDocument();
});

test('content that loads later into a read-only editor cannot be undone or edited', async () => {
  function Later() {
    const [content, setContent] = useState<string | null>(null);
    return (
      <>
        <button onClick={() => setContent('arrived')}>arrive</button>
        <EditorPage title="Other" content={content} languages={['yaml']} />
      </>
    );
  }
  await showPage(<Later />);
  await expect.element(page.getByRole('img', { name: 'Loading' })).toBeVisible();
  await button('arrive').click();
  await expect.poll(text).toBe('arrived');
  await expect.element(page.getByRole('img', { name: 'Loading' })).not.toBeInTheDocument();
  await button('Show menu').click();
  // Arriving content starts a new editor state instead of editing the empty one, so there is no
  // step to undo.
  await expect.element(page.getByRole('menuitem', { name: 'Undo' })).toBeDisabled();
  // Search, undo and redo; the import item is left out.
  expect(page.getByRole('menuitem').all()).toHaveLength(3);
  await userEvent.keyboard('{Escape}');
  await page.getByText('arrived').click({ button: 'right' });
  // Paste and cut need a writable editor. Select all is missing because the right click already
  // selected the only word, which is the whole text.
  expect(
    page
      .getByRole('toolbar')
      .getByRole('button')
      .all()
      .map((each) => each.element().textContent),
  ).toEqual(['Copy']);
  await userEvent.keyboard('x');
  expect(text()).toBe('arrived');
  expect(button('Save').query()).toBeNull();
});

test('text and history survive a visit to another page', async () => {
  // A hidden Activity runs the effect cleanups but keeps React state, so the editor view is
  // destroyed and later rebuilt.
  function BesideRail() {
    const [isShown, setShown] = useState(true);
    return (
      <>
        <button onClick={() => setShown(!isShown)}>switch</button>
        <Activity mode={isShown ? 'visible' : 'hidden'}>
          <EditorPage title="Mine" content="a" languages={['yaml']} onSave={() => {}} />
        </Activity>
      </>
    );
  }
  await showPage(<BesideRail />);
  await page.getByRole('textbox').click();
  await userEvent.keyboard('{End}b');
  await button('switch').click();
  // Role queries skip hidden elements, so this waits until the page is really hidden.
  await expect.element(button('Save')).not.toBeInTheDocument();
  await button('switch').click();
  await expect.element(page.getByRole('textbox')).toHaveTextContent(/^ab$/);
  await choose('Undo');
  await expect.poll(text).toBe('a');
});

test('importing a file replaces the text and can be undone', async () => {
  const host = await connectComponentHost();
  onTestFinished(() => host.stop());
  await showPage(
    <EditorPage title="" content="old" languages={['javaScript']} allowImport onSave={() => {}} />,
  );
  // These two bytes are not valid UTF-8, so the import must end in a notice and leave the old text
  // alone.
  pickNext(new Uint8Array([0xff, 0xfe]));
  await choose('External fetch', 'Import from file');
  await expect.poll(() => waitingMessages.notices.items.get().at(-1)?.text).toContain('UTF-8');
  expect(text()).toBe('old');
  pickNext('new');
  await choose('External fetch', 'Import from file');
  await expect.poll(text).toBe('new');
  await choose('Undo');
  await expect.poll(text).toBe('old');
});

test('search counts its matches, wraps around and respects its options', async () => {
  await showPage(<EditorPage title="" content={'ab Ab\nab a.b'} languages={['json']} onSave={() => {}} />);
  await expect.poll(text).toContain('ab Ab');
  await choose('Search');
  const field = page.getByRole('textbox', { name: 'Search' });
  await expect.element(field).toHaveFocus();
  const result = page.getByRole('status');
  // An empty query counts as invalid and has no matches, not one at every position.
  await expect.element(result).toHaveTextContent('none');
  await expect.element(button('Next match')).toBeDisabled();

  await userEvent.keyboard('ab');
  // Ignoring case, ab starts at offsets 0, 3 and 6, and the caret at 0 picks the first.
  await expect.element(result).toHaveTextContent('1/3');
  await userEvent.keyboard('{Enter}{Enter}');
  await expect.element(result).toHaveTextContent('3/3');
  await expect.element(field).toHaveFocus();
  await button('Next match').click();
  await expect.element(result).toHaveTextContent('1/3');
  await button('Previous match').click();
  await expect.element(result).toHaveTextContent('3/3');
  // The match at 6 stays selected while the one at 3 drops out, so it is now the second of two.
  await button('Match case').click();
  await expect.element(result).toHaveTextContent('2/2');
  await field.fill('a.b');
  await expect.element(result).toHaveTextContent('1/1');
  await button('Regular expression').click();
  await expect.element(result).toHaveTextContent('1/1');
  // The unclosed parenthesis makes the expression invalid, which has to show as no result and not
  // as an error.
  await field.fill('a.?b(');
  await expect.element(result).toHaveTextContent('none');
  await userEvent.keyboard('{Escape}');
  await expect.element(field).not.toBeInTheDocument();
  // The empty title makes the editor fall back to the name Unnamed.
  await expect.element(page.getByRole('textbox', { name: 'Unnamed' })).toHaveFocus();
});
