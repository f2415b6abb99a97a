import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { page } from 'vitest/browser';
import { Theme } from '../../theme/Theme.tsx';
import { touch } from '../../../testing/touch.ts';
import { TooltipText } from '../TooltipText.tsx';
import { CommonCard } from './CommonCard.tsx';

const long = 'A name that is far too long for the card that shows it';

test('a tap presses the card; a long press shows the truncated text without pressing it', async () => {
  const onPressed = vi.fn();
  await render(
    <Theme>
      <div style={{ width: 120, paddingTop: 100 }}>
        <CommonCard onPressed={onPressed}>
          <TooltipText>{long}</TooltipText>
          <TooltipText>Short</TooltipText>
        </CommonCard>
      </div>
    </Theme>,
  );
  const tooltip = () => document.querySelector('[popover]')?.textContent;
  const text = page.getByText(long).element();
  await touch(text, { hold: 600 });
  expect(tooltip()).toBe(long);
  expect(onPressed).not.toHaveBeenCalled();

  await touch(text);
  await vi.waitFor(() => expect(onPressed).toHaveBeenCalledOnce());
  expect(tooltip()).toBeUndefined();

  await touch(page.getByText('Short').element(), { hold: 600 });
  expect(tooltip()).toBeUndefined();
});
