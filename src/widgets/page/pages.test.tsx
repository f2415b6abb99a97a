/*
 * Exercises the scaffolds, the list editors and the tabs in a real browser, through roles and
 * visible text. Small components supply the content, and `opened` shows it as a page or sheet from
 * a button. The value it is closed with is then written into an `output` element, where the tests
 * read it as a status. Labels such as "Close" and "Add" are matched in English, so changes to
 * those texts affect the tests.
 */
import { useState, type ReactNode } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { page, userEvent } from 'vitest/browser';
import { NavigatorView, useShow } from '../../navigation/NavigatorView.tsx';
import { MessageDialogs } from '../dialog/MessageDialogs.tsx';
import { ListItem } from '../list/ListItem.tsx';
import { ListView } from '../list/Section.tsx';
import { touch } from '../../../testing/touch.ts';
import { AdaptiveSheetScaffold } from './AdaptiveSheetScaffold.tsx';
import { CommonScaffold, useScaffold } from './CommonScaffold.tsx';
import { ListInputPage, MapInputPage } from './ListInputPage.tsx';
import { SheetPages, useSheet, useShowSheet } from './sheets.tsx';
import { TabPages } from './TabPages.tsx';

/**
 * Exact matching keeps a short name such as "Add" from also finding a button whose name merely
 * contains it.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });

/**
 * Has to be rendered inside a `CommonScaffold`, since it relies on the context being set.
 */
function Adder() {
  const scaffold = useScaffold();
  return <button onClick={() => scaffold!.addKeyword('tcp')}>Add keyword</button>;
}

test('search mode reports input; the close button clears and then exits; back exits', async () => {
  const onSearch = vi.fn();
  const onKeywords = vi.fn();
  await render(
    <NavigatorView>
      <CommonScaffold title="Requests" searchState={{ onSearch }} onKeywordsUpdate={onKeywords}>
        <Adder />
      </CommonScaffold>
    </NavigatorView>,
  );
  // A locator is resolved each time it is used, so it can be created before the search field
  // exists.
  const field = page.getByRole('textbox', { name: 'Search' });
  await button('Search').click();
  await field.fill('abc');
  await button('Close').click();
  await expect.element(field).toHaveValue('');
  await button('Close').click();
  await expect.element(page.getByRole('heading', { name: 'Requests' })).toBeVisible();
  // Opening the search and leaving it with an empty field report nothing, so two calls remain: the
  // typed text and the clearing.
  expect(onSearch.mock.calls).toEqual([['abc'], ['']]);

  await button('Search').click();
  await field.fill('x');
  // Here the field still holds "x", so leaving has to report an empty query.
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('heading', { name: 'Requests' })).toBeVisible();
  expect(onSearch).toHaveBeenLastCalledWith('');

  await button('Add keyword').click();
  await button('Add keyword').click();
  await button('Delete: tcp').click();
  // The three calls are the empty list on mount, the first addition and the deletion. The second
  // press adds a duplicate and must not produce a call.
  expect(onKeywords.mock.calls).toEqual([[[]], [['tcp']], [[]]]);
});

/** A button that opens a page or sheet, with its result beside it. */
function Opening({ open, children }: { open: 'page' | 'sheet'; children: ReactNode }) {
  const show = useShow();
  const showSheet = useShowSheet();
  const [result, setResult] = useState('nothing yet');
  const showContent = () =>
    open === 'page' ? show({ surface: 'page', content: children }) : showSheet(children);
  // `JSON.stringify` would turn a map into `{}`, so it is spread into pairs first. For undefined
  // it returns undefined, which is shown as "dismissed" to tell it from a real result.
  const text = (given: unknown) => JSON.stringify(given instanceof Map ? [...given] : given) ?? 'dismissed';
  return (
    <>
      <button onClick={() => void showContent().then((given) => setResult(text(given)))}>Open</button>
      <output>{result}</output>
      <MessageDialogs />
    </>
  );
}

/**
 * Returns once the button has been clicked. The content may still be appearing, so callers have to
 * wait for what they look up.
 */
const opened = async (open: 'page' | 'sheet', content: ReactNode) => {
  await render(
    <NavigatorView>
      <Opening open={open}>{content}</Opening>
    </NavigatorView>,
  );
  await button('Open').click();
};

/**
 * First level of the sheet. `Members` is shown as a page within it, which is what makes its
 * scaffold offer a back button.
 */
function Group() {
  const show = useShow();
  return (
    <AdaptiveSheetScaffold title="Group">
      <ListItem title="Members" onPressed={() => void show({ surface: 'page', content: <Members /> })} />
    </AdaptiveSheetScaffold>
  );
}

/**
 * Closing from this deeper level ends the entire sheet and passes "first" to whoever opened it.
 */
function Members() {
  const { close } = useSheet();
  return (
    <AdaptiveSheetScaffold title="Members of the group">
      <ListItem title="Pick the first" onPressed={() => close('first')} />
    </AdaptiveSheetScaffold>
  );
}

// The two widths lie on either side of the limit: 600 still gives a bottom sheet, 601 a side
// sheet.
test.each([
  { width: 600, surface: 'bottomSheet' },
  { width: 601, surface: 'sideSheet' },
])('a sheet with pages, $width wide', async ({ width, surface }) => {
  // Set before the sheet is opened, so that its type is chosen for this width.
  await page.viewport(width, 800);
  const content = (
    <SheetPages>
      <Group />
    </SheetPages>
  );
  await opened('sheet', content);
  expect(document.querySelector(`[data-surface=${surface}]`)).not.toBeNull();
  const deeper = page.getByRole('heading', { name: 'Members of the group' });
  await button('Members').click();
  await expect.element(deeper).toBeVisible();
  // Back must leave just the inner page. The next step proves that the sheet is still open by
  // pressing "Members" again.
  await button('Back').click();
  await expect.element(deeper).not.toBeInTheDocument();
  await button('Members').click();
  await button('Pick the first').click();
  await expect.element(page.getByRole('status').first()).toHaveTextContent('"first"');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('a bottom sheet closes when it is pulled down far enough', async () => {
  await opened(
    'sheet',
    <AdaptiveSheetScaffold title="Group">
      <p style={{ height: 300 }} />
    </AdaptiveSheetScaffold>,
  );
  const heading = page.getByRole('heading', { name: 'Group' });
  // The paragraph makes the sheet tall enough for 60 px to be well short of half its height. The
  // rest makes the pull slow, so the speed rule does not close it either.
  await touch(heading.element(), { steps: [{ y: 60, rest: 200 }] });
  await expect.element(page.getByRole('status')).toHaveTextContent('nothing yet');
  // Pulling 250 px without a rest must close the sheet. No value is passed on that way, hence
  // "dismissed".
  await touch(heading.element(), { steps: [{ y: 250 }] });
  await expect.element(page.getByRole('status')).toHaveTextContent('dismissed');
});

test('going back returns the edited list', async () => {
  await opened('page', <ListInputPage title="Servers" items={['one', 'two']} />);
  const field = page.getByRole('textbox', { name: 'Value' });
  await button('Add').click();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Value cannot be empty')).toBeVisible();
  // "two" is already in the list, so the validator from `useEntryDialog` has to refuse it while it
  // is being typed.
  await field.fill('two');
  await expect.element(page.getByText('Current Value already exists')).toBeVisible();
  await field.fill('three');
  await button('Confirm').click();
  await expect.element(page.getByText('three')).toBeVisible();
  // The reset button appears because the list now differs from the original.
  await expect.element(button('Reset')).toBeVisible();

  await page.getByRole('checkbox').first().click();
  await button('Select all').click();
  await expect.element(page.getByRole('checkbox').nth(2)).toBeChecked();
  // With a selection present, Escape must clear it and leave the page open. This depends on the
  // order in which the page registers its guard and the selection.
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('checkbox').nth(2)).not.toBeChecked();
  // Selects "one" alone. Deleting it and going back leaves the untouched "two" and the added
  // "three" as the result.
  await page.getByRole('checkbox').first().click();
  await button('Delete').click();
  await button('Back').click();
  await expect.element(page.getByRole('status').first()).toHaveTextContent('["two","three"]');
});

test('a map is reset only after confirmation', async () => {
  await opened('page', <MapInputPage title="Hosts" map={new Map([['a.org', '192.0.2.1']])} />);
  await page.getByRole('button', { name: 'a.org' }).click();
  // The key stays "a.org", which also checks that an entry being edited is not reported as a
  // duplicate of itself.
  await page.getByRole('textbox', { name: 'Value' }).fill('192.0.2.2');
  await button('Confirm').click();
  await button('Reset').click();
  // This second "Confirm" belongs to the question about resetting; the first one accepted the
  // edited value.
  await button('Confirm').click();
  await expect.element(page.getByText('192.0.2.1')).toBeVisible();
  await expect.element(button('Reset')).not.toBeInTheDocument();
  await button('Back').click();
  // The page returns a map even though nothing differs in the end. `Opening` shows it as an array
  // of pairs.
  await expect.element(page.getByRole('status').first()).toHaveTextContent('[["a.org","192.0.2.1"]]');
});

function Tabs() {
  // Starting at "b" gives the current page a neighbour on both sides and leaves "d" two steps
  // away, so it must not be rendered at first.
  const [tab, setTab] = useState('b');
  const tabs = ['a', 'b', 'c', 'd'].map((id) => ({ id, title: `Tab ${id}` }));
  return (
    <TabPages tabs={tabs} value={tab} onChanged={setTab}>
      {({ id }) => (
        <ListView>
          <p style={{ height: 2000 }}>Page {id}</p>
        </ListView>
      )}
    </TabPages>
  );
}

test('touch swipes between tabs and scrolls their lists; only adjacent pages are rendered', async () => {
  await render(
    <NavigatorView>
      <Tabs />
    </NavigatorView>,
  );
  const tab = (name: string) => page.getByRole('tab', { name, selected: true });
  // The parent of the paragraph is the element that scrolls, so its `scrollTop` shows whether a
  // touch moved the list.
  const listOf = (text: string) => page.getByText(text).element().parentElement!;
  await expect.element(page.getByText('Page b')).toBeInViewport();
  // `query` looks once without waiting, which suits a page that should never have been there.
  expect(page.getByText('Page d').query()).toBeNull();

  // Mostly vertical, 200 px against 20 px sideways: the list has to scroll and the tab has to
  // stay.
  await touch(listOf('Page b'), { steps: [{ x: -20, y: -200, rest: 200 }] });
  await expect.poll(() => listOf('Page b').scrollTop).toBeGreaterThan(100);
  await expect.element(tab('Tab b')).toBeVisible();

  // Mostly horizontal, so the tab changes in spite of the 10 px of vertical drift. With "c"
  // current, its neighbour "d" must now be rendered.
  await touch(listOf('Page b'), { steps: [{ x: -290, y: 10 }], from: { x: 120 } });
  await expect.element(tab('Tab c')).toBeVisible();
  await expect.element(page.getByText('Page d')).toBeInTheDocument();

  // A new width changes the size of the pages, and the current one must still be in view
  // afterwards.
  await page.viewport(800, 400);
  await expect.element(page.getByText('Page c')).toBeInViewport({ ratio: 0.1 });
  // Jumps from "c" to "a", past the page between them.
  await page.getByRole('tab', { name: 'Tab a' }).click();
  await expect.element(page.getByText('Page a')).toBeInViewport();
});

test('a tab tapped just as the previous slide ends stays selected', async () => {
  // Every media query now reports no match, so the settings of the machine running the test have
  // no influence. The original function is restored when the test finishes, even if it fails.
  const motion = vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: false } as MediaQueryList);
  onTestFinished(() => motion.mockRestore());
  await render(
    <NavigatorView>
      <Tabs />
    </NavigatorView>,
  );
  await expect.element(page.getByText('Page b')).toBeInViewport();
  // Clicks the element synchronously. A locator's click waits first and would miss the moment at
  // which the slide ends.
  const tap = (name: string) => (page.getByRole('tab', { name }).element() as HTMLElement).click();
  // Scroll end events of an element do not bubble, so the document has to listen in the capture
  // phase. Registered before the first tap and run once, the listener taps "b" at the end of the
  // slide to "c" and not again after the slide back.
  document.addEventListener('scrollend', () => tap('Tab b'), { capture: true, once: true });
  tap('Tab c');
  await expect.element(page.getByRole('tab', { name: 'Tab b', selected: true })).toBeVisible();
  // Checks the position as well as the selected tab, since the two could disagree if the late end
  // of the first slide won.
  await expect.element(page.getByText('Page b')).toBeInViewport();
});
