/*
 * Touches a rendered card to check that taps and long presses stay apart and that the tooltip goes
 * away by itself. The card is 120 px wide, which cuts the long text but not the short one.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { page } from 'vitest/browser';
import { Theme } from '../../theme/Theme.tsx';
import { touch } from '../../../testing/touch.ts';
import { TooltipText } from '../TooltipText.tsx';
import { CommonCard } from './CommonCard.tsx';

const long = 'A name that is far too long for the card that shows it';

const Card = ({ onPressed = () => {} }) => (
  <Theme>
    <div style={{ width: 120, paddingTop: 100 }}>
      <CommonCard onPressed={onPressed}>
        <TooltipText>{long}</TooltipText>
        <TooltipText>Short</TooltipText>
      </CommonCard>
    </div>
  </Theme>
);

const tooltip = () => document.querySelector('[popover]')?.textContent;

async function showTooltip() {
  const text = page.getByText(long).element();
  // Not awaited yet, so that the tooltip can be checked while the finger is still down.
  const pressed = touch(text, { hold: 600 });
  // Check during the press: the tooltip disappears soon after it.
  await vi.waitFor(() => expect(tooltip()).toBe(long));
  await pressed;
  return text;
}

test('a tap presses the card; a long press shows the truncated text without pressing it', async () => {
  const onPressed = vi.fn();
  await render(<Card onPressed={onPressed} />);
  const text = await showTooltip();
  expect(onPressed).not.toHaveBeenCalled();

  // This tap comes soon after the long press. Its `pointerdown` closes the tooltip, and the card
  // must still be pressed.
  await touch(text);
  await vi.waitFor(() => expect(onPressed).toHaveBeenCalledOnce());
  expect(tooltip()).toBeUndefined();

  await touch(page.getByText('Short').element(), { hold: 600 });
  expect(tooltip()).toBeUndefined();
});

test('the tooltip disappears after the press, even if the card re-renders meanwhile', async () => {
  const { rerender } = await render(<Card />);
  await showTooltip();
  // Happens after the release, while the closing timer runs, and passes a new `onPressed`. The
  // timer must survive this.
  await rerender(<Card />);
  await vi.waitFor(() => expect(tooltip()).toBeUndefined());
});
