/*
 * Queues several notices at once and follows what the status region shows while the test moves the
 * timeouts forward. It covers both ways on to the next notice, the timeout and the action button.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { showNotifier } from '../../navigation/messages.ts';
import { StatusMessages } from './StatusMessages.tsx';

// Animation frames and the clock stay real.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

test('notices are shown one at a time for 3 seconds each; the action button dismisses its notice', async () => {
  const { container } = await render(<StatusMessages />);
  const shown = () =>
    container.querySelector('[role=status]')!.lastElementChild!.lastElementChild!.textContent;
  const undo = vi.fn();
  // A notice without text must not take a turn: `First` is expected at the front.
  showNotifier('');
  showNotifier('First');
  showNotifier('Second', { text: 'Undo', run: undo });
  showNotifier('Third');

  await vi.waitFor(() => expect(shown()).toBe('First'));
  await vi.advanceTimersByTimeAsync(2900);
  expect(shown()).toBe('First');
  // Now 3100 ms have passed since the check for `First`, just over the limit of 3000.
  await vi.advanceTimersByTimeAsync(200);
  expect(shown()).toBe('SecondUndo');
  [...container.querySelectorAll('button')].at(-1)!.click();
  await vi.waitFor(() => expect(shown()).toBe('Third'));
  expect(undo).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(3000);
  expect(shown()).toBe('');
});
