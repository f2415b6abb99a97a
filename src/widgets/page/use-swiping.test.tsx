/*
 * Renders the swiping hook in a container three pages wide, hides it through `Activity`, and then
 * sends it the scroll events that would arrive late.
 */
import { Activity } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { page } from 'vitest/browser';
import { useSwiping } from './use-swiping.ts';

test('a slide that is cut short by leaving the page neither fails nor counts as a swipe', async () => {
  const [onSwiped, onError] = [
    vi.fn<(index: number) => void>(),
    vi.fn((event: Event) => event.preventDefault()),
  ];
  // An exception inside an event handler does not come out of `dispatchEvent`. It surfaces as an
  // `error` event on the window, so without this listener the test could not assert on it.
  addEventListener('error', onError);
  onTestFinished(() => removeEventListener('error', onError));
  function Pages() {
    const { pages, handlers } = useSwiping(1, onSwiped);
    return (
      <div ref={pages} data-testid="pages" {...handlers}>
        <div style={{ width: '300%', height: 10 }} />
      </div>
    );
  }
  const view = (mode: 'visible' | 'hidden') => (
    <Activity mode={mode}>
      <Pages />
    </Activity>
  );
  const { rerender } = await render(view('visible'));
  const element = page.getByTestId('pages').element();
  await rerender(view('hidden'));
  // `Activity` keeps the hidden element and its handlers but clears the ref, so both handlers have
  // to cope with null.
  for (const type of ['scroll', 'scrollend']) element.dispatchEvent(new Event(type));
  expect(onError).not.toHaveBeenCalled();
  expect(onSwiped).not.toHaveBeenCalled();
});
