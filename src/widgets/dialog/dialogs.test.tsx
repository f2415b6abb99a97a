/*
 * Opens dialogs in a real browser and checks what their callers get back. For dialogs opened by a
 * component, Asking starts one from a button and writes the outcome into an output element, which
 * the tests read as text. Queued messages take another path: showMessage adds them from outside
 * React, and a mounted MessageDialogs shows them. In both cases a NavigatorView has to surround
 * the components, because it supplies the function that shows a dialog.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { page, userEvent } from 'vitest/browser';
import { showMessage } from '../../navigation/messages.ts';
import { NavigatorView } from '../../navigation/NavigatorView.tsx';
import { useDialogs } from './dialogs.tsx';
import { MessageDialogs } from './MessageDialogs.tsx';

type Dialogs = ReturnType<typeof useDialogs>;

/** A button that opens a dialog, with the dialog's result beside it. */
function Asking({ ask }: { ask: (dialogs: Dialogs) => Promise<unknown> }) {
  const dialogs = useDialogs();
  const [result, setResult] = useState('nothing yet');
  // JSON.stringify returns undefined for undefined, which becomes "dismissed". Real results stay
  // distinct: a string keeps its quotes, and a wrapped null reads {"value":null}.
  return (
    <>
      <button
        onClick={() => void ask(dialogs).then((given) => setResult(JSON.stringify(given) ?? 'dismissed'))}
      >
        Open
      </button>
      <output>{result}</output>
    </>
  );
}

async function open(ask: (dialogs: Dialogs) => Promise<unknown>) {
  await render(
    <NavigatorView>
      <Asking ask={ask} />
    </NavigatorView>,
  );
  await page.getByRole('button', { name: 'Open' }).click();
}

/**
 * An output element has the implicit role "status".
 */
const result = page.getByRole('status');

test('an input dialog stays open until the text is valid, then returns it', async () => {
  const validator = (text: string) => (/^\d+$/.test(text) ? undefined : 'Enter a number');
  await open(({ ask }) =>
    ask({ title: 'Port', label: 'Port', value: '7890', resetValue: '7890', validator }),
  );
  // The text still equals resetValue, so Cancel is offered. Typing "x" below makes them differ and
  // brings up Reset.
  await expect.element(page.getByRole('button', { name: 'Cancel' })).toBeVisible();
  const field = page.getByRole('textbox', { name: 'Port' });
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('x');
  // The "x" lands after the digits because the field puts the caret at the end of its text.
  await expect.element(field).toHaveValue('7890x');
  await expect.element(page.getByRole('button', { name: 'Reset' })).toBeVisible();
  // The text is invalid, so Enter must show the error and keep the dialog open.
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Enter a number');
  await field.fill('1080');
  await userEvent.keyboard('{Enter}');
  await expect.element(result).toHaveTextContent('"1080"');
});

test('an options dialog distinguishes a null option from being dismissed', async () => {
  // Enough options to make the list scroll, so that "Agent 20" is in view only if the dialog
  // scrolls to it.
  const options = [null, ...Array.from({ length: 30 }, (_, index) => `Agent ${index}`)];
  const textOf = (option: string | null) => option ?? 'Default';
  await open(({ choose }) => choose({ title: 'Agent', options, value: 'Agent 20', textOf }));
  await expect.element(page.getByRole('radio', { name: 'Agent 20' })).toBeInViewport();
  await userEvent.keyboard('{Escape}');
  await expect.element(result).toHaveTextContent('dismissed');
  await page.getByRole('button', { name: 'Open' }).click();
  // Here null is the chosen option, and its wrapper tells it apart from the dismissal above.
  await page.getByText('Default').click();
  await expect.element(result).toHaveTextContent('{"value":null}');

  await page.getByRole('button', { name: 'Open' }).click();
  // The dialog opens with "Agent 20" focused. ArrowDown only moves the focus to "Agent 21", and
  // Enter then chooses it.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await expect.element(result).toHaveTextContent('{"value":"Agent 21"}');
  // Enter must not also press the "Open" button, which gets the focus back and would open the
  // dialog again.
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('queued messages are shown one at a time, and each returns its result', async () => {
  await render(
    <NavigatorView>
      <MessageDialogs />
    </NavigatorView>,
  );
  const onResult = vi.fn();
  // Both are queued before either is answered, so the second has to wait.
  void showMessage('First?').then(onResult);
  void showMessage('Second.', { cancelable: false }).then(onResult);
  await expect.element(page.getByText('First?')).toBeVisible();
  // query() looks once without waiting, so the second message must be absent at this very moment.
  expect(page.getByText('Second.').query()).toBeNull();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await expect.element(page.getByText('Second.')).toBeVisible();
  await expect.element(page.getByText('First?')).not.toBeInTheDocument();
  // With cancelable set to false, only the confirm button is left.
  expect(page.getByRole('button').elements()).toHaveLength(1);
  await page.getByRole('button', { name: 'Confirm' }).click();
  // Results arrive asynchronously after a dialog closes, hence the wait.
  await vi.waitFor(() => expect(onResult.mock.calls).toEqual([[false], [true]]));
});
