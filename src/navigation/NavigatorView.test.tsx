/*
 * Renders real navigator views in a browser and drives them with clicks, keys and history moves.
 * `Opener` opens a route from wherever it is placed and shows the result, while `Inside` is the
 * content of that route and can close it with a value. Passing another `Opener` as `inside` stacks
 * a second layer on the first. Closed routes stay in the document until their exit transition
 * ends, so the checks for removal wait.
 */
import { useState } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { page, userEvent } from 'vitest/browser';
import { Theme } from '../theme/Theme.tsx';
import { listenForBrowserBack } from './browser-back.ts';
import { NavigatorView, useBackGuard, useRoute, useShow } from './NavigatorView.tsx';
import { rootNavigator, type Surface } from './navigator.ts';

function Opener({ surface, name, inside }: { surface: Surface; name: string; inside?: React.ReactNode }) {
  const show = useShow();
  const [result, setResult] = useState('nothing yet');
  // `String` makes a dismissed route show "undefined", which differs from the initial "nothing
  // yet" of a route that is still open.
  const open = async () =>
    setResult(String(await show({ surface, content: <Inside name={name}>{inside}</Inside> })));
  return (
    <>
      <button onClick={() => void open()}>Open {name}</button>
      <output aria-label={`Result of ${name}`}>{result}</output>
    </>
  );
}

function Inside({ name, children }: { name: string; children: React.ReactNode }) {
  // Never undefined here, because this component is only rendered as the content of a route.
  const route = useRoute()!;
  return (
    <div style={{ background: 'white' }}>
      <h2 id={route.id}>{name}</h2>
      <button onClick={() => route.close('yes')}>Confirm {name}</button>
      {children}
    </div>
  );
}

test('focus moves into a dialog and back to its opener; the layer below cannot be focused', async () => {
  await render(
    <NavigatorView>
      <Opener surface="dialog" name="question" />
    </NavigatorView>,
  );
  const opener = page.getByRole('button', { name: 'Open question' });
  await opener.click();
  const dialog = page.getByRole('dialog', { name: 'question' });
  await expect.element(dialog).toHaveFocus();
  // The home view is inert while the dialog is on top, so this call must have no effect.
  (opener.element() as HTMLElement).focus();
  await expect.element(dialog).toHaveFocus();
  // The surface itself has focus, so Tab moves to the first button inside it, Confirm.
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.element(page.getByLabelText('Result of question')).toHaveTextContent('yes');
  await expect.element(opener).toHaveFocus();
  await expect.element(dialog).not.toBeInTheDocument();
});

test("the browser's back button closes one layer at a time", async () => {
  await render(
    <NavigatorView navigator={rootNavigator}>
      <Opener surface="page" name="page" inside={<Opener surface="bottomSheet" name="sheet" />} />
    </NavigatorView>,
  );
  await page.getByRole('button', { name: 'Open page' }).click();
  await page.getByRole('button', { name: 'Open sheet' }).click();
  await expect.element(page.getByRole('heading', { name: 'sheet' })).toBeVisible();
  // Subscribed after the clicks, because the spare history entries are only added once the user
  // has interacted with the page.
  onTestFinished(listenForBrowserBack(() => rootNavigator.back()));
  history.back();
  await expect.element(page.getByRole('heading', { name: 'sheet' })).not.toBeInTheDocument();
  await expect.element(page.getByRole('heading', { name: 'page' })).toBeVisible();
  history.back();
  await expect.element(page.getByRole('heading', { name: 'page' })).not.toBeInTheDocument();
});

test("rapid presses of the browser's back button all count, and the history entries never run out", async () => {
  await render(<button>Tap</button>);
  const back = vi.fn();
  onTestFinished(listenForBrowserBack(back));
  // Until then, browsers skip all of the page's entries.
  await page.getByRole('button').click();
  // The state of the last spare entry, number 10, to which every refill must return.
  const first: unknown = history.state;
  const press = (count: number) => {
    history.go(-count);
    // The listener under test was added earlier and so runs first: `back` has already been called
    // when this resolves.
    return new Promise((moved) => addEventListener('popstate', moved, { once: true }));
  };
  await press(1);
  await press(1);
  // The entry goes from 10 to 9, 8 and then 6. The last move is a single event but counts as two
  // presses, which makes four in all.
  await press(2); // so quick that the browser reports them as one
  expect(back).toHaveBeenCalledTimes(4);

  await page.getByRole('button').click();
  expect(history.state).toEqual(first);
  // Leads from entry 10 to 2 and adds eight calls. Two is within the low limit, so the listener
  // goes forward by eight. That move gives a negative number of presses and calls nothing.
  await press(8);
  await expect.poll(() => history.state).toEqual(first);
  expect(back).toHaveBeenCalledTimes(12);
  // Arriving at entry 0 counts as one press whatever the distance, so the total grows from 12 to
  // 13.
  await press(10); // one press in Firefox
  await expect.poll(() => history.state).toEqual(first);
  expect(back).toHaveBeenCalledTimes(13);
});

function Draft() {
  const [isSure, setIsSure] = useState(false);
  useBackGuard(() => {
    setIsSure(true);
    // Still the value from the last render: false on the first attempt, which keeps the page open,
    // and true after the rerender.
    return isSure;
  });
  return <p>{isSure ? 'Not saved. Go back again to leave.' : 'A draft'}</p>;
}

test('a page with unsaved changes asks before it closes', async () => {
  await render(
    <NavigatorView>
      <Opener surface="page" name="editor" inside={<Draft />} />
    </NavigatorView>,
  );
  await page.getByRole('button', { name: 'Open editor' }).click();
  await expect.element(page.getByText('A draft')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  // Wait for the new text before the next Escape, since only the rerendered guard lets the page
  // close.
  await expect.element(page.getByText('Not saved')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByText('Not saved')).not.toBeInTheDocument();
  await expect.element(page.getByLabelText('Result of editor')).toHaveTextContent('undefined');
});

test("a dialog uses its opener's theme and follows changes to it", async () => {
  // The navigator renders the dialog outside the inner theme, so without the theme passed by
  // `useShow` it would get the outer seed's colors.
  const view = (dark: boolean) => (
    <Theme seed={0xff00695c}>
      <NavigatorView>
        <Theme seed={0xffb71c1c} dark={dark}>
          <Opener surface="dialog" name="question" />
        </Theme>
      </NavigatorView>
    </Theme>
  );
  const { rerender } = await render(view(false));
  await page.getByRole('button', { name: 'Open question' }).click();
  const colorOf = (element: Element) => getComputedStyle(element).getPropertyValue('--primary');
  const dialog = page.getByRole('dialog').element();
  const opener = document.querySelector('output')!;
  expect(colorOf(dialog)).toBe(colorOf(opener));
  const light = colorOf(dialog);
  // Only the inner theme changes. The same dialog element is measured again, so the open route
  // must update in place.
  await rerender(view(true));
  expect(colorOf(dialog)).toBe(colorOf(opener));
  // Without this, the test would also pass if neither element had changed.
  expect(colorOf(dialog)).not.toBe(light);
});
