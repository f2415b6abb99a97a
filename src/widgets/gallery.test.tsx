/*
 * Checks the gallery for accessibility, first topic by topic and then with each page, sheet or
 * dialog that its "pages" topic can open. Each check joins the serious findings of axe with a
 * measurement of hit areas and expects an empty list, so a failure prints the offending HTML. Two
 * views, light with small text and dark with large text, cover both ends of contrast and size.
 */
import axe from 'axe-core';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { page, userEvent } from 'vitest/browser';
import { Gallery, topicNames } from '../../gallery/Gallery.tsx';

async function axeViolations(container: Element) {
  const { violations } = await axe.run(container);
  // Findings of lower impact are ignored.
  const serious = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical');
  return serious.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`));
}

/** Returns the controls whose hit area (the control, its label or its `::after`) is smaller than 40 by 40 px. */
function smallControls(container: Element) {
  // Controls inside an inert element can't be used, so their size doesn't matter.
  const controls = container.querySelectorAll(':is(button, input, textarea):not([inert] *)');
  const isSmall = (control: Element) => {
    if (getComputedStyle(control).pointerEvents === 'none') return false;
    const own = (control.closest('label') ?? control).getBoundingClientRect();
    // An `::after` may enlarge the hit area: a button 32 px high passes with one of 40 px. A size
    // of "auto" parses to NaN and counts as 0. The limit of 39.5 leaves room for fractional layout
    // sizes.
    const added = getComputedStyle(control, '::after');
    return (['width', 'height'] as const).some(
      (side) => Math.max(own[side], parseFloat(added[side]) || 0) < 39.5,
    );
  };
  return [...controls].filter(isSmall).map(({ outerHTML }) => outerHTML);
}

const allViolations = async (container: Element) => [
  ...(await axeViolations(container)),
  ...smallControls(container),
];

const views = [
  { isDark: false, textScale: 0.8 },
  { isDark: true, textScale: 1.4 },
];

test.each(topicNames)('the gallery topic %s is accessible', async (topic) => {
  for (const view of views) {
    const screen = await render(<Gallery topic={topic} {...view} />);
    expect(await allViolations(screen.container)).toEqual([]);
    // Otherwise the next view would be rendered beside this one.
    await screen.unmount();
  }
});

test.each(views)('pages, sheets and dialogs opened from the gallery are accessible: %o', async (view) => {
  const { container } = await render(<Gallery topic="pages" {...view} />);
  // The buttons are collected once, before anything is opened, so those inside dialogs aren't
  // taken for openers.
  for (const opener of page.getByRole('main').getByRole('button').elements()) {
    await userEvent.click(opener);
    // A message's dialog is loaded on demand, so Escape could come too early.
    await expect.poll(() => container.querySelector('[data-surface], [role=status] button')).not.toBeNull();
    expect(await allViolations(container), opener.textContent).toEqual([]);
    await userEvent.keyboard('{Escape}');
    // The next opener can be clicked only when the previous surface is gone.
    await expect.poll(() => container.querySelector('[data-surface]')).toBeNull();
  }
});
