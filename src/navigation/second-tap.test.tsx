/*
 * Taps the same place twice in a rendered navigator view and checks which controls act and which
 * layers close. The click handlers read the shared `taps` and `navigator` when clicked, so each
 * test assigns both before it renders. The gaps, at most 600 ms, stay under the 650 ms in which a
 * newly arrived area ignores a second tap.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { page } from 'vitest/browser';
import { tapTwice } from '../../testing/touch.ts';
import { NavigatorView } from './NavigatorView.tsx';
import { Navigator, type Surface } from './navigator.ts';

type Act = (navigator: Navigator) => void;

/**
 * The new layer's control has no `act`, so a second tap that got through would only add its name
 * to `taps`.
 */
const open =
  (surface: Surface, beneath: string): Act =>
  (navigator) =>
    void navigator.push({ surface, content: <Control name={beneath} /> });
const back: Act = (navigator) => void navigator.back();

let navigator: Navigator;
let taps: string[];

/** Fills its layer, so that a tap always hits the control of the layer on top. */
function Control({ name, isBack, act }: { name: string; isBack?: boolean; act?: Act }) {
  // `isSecondTap` recognises a back button by the presence of `data-back`. With `isBack`
  // undefined, the attribute is not rendered.
  return (
    <button
      data-back={isBack}
      style={{ width: '100vw', height: '100vh' }}
      onClick={() => {
        taps.push(name);
        act?.(navigator);
      }}
    >
      {name}
    </button>
  );
}

interface Case {
  first: string;
  /** Layers over the home view, from bottom to top, that all show the control. */
  over?: Surface[];
  act: Act;
  acts: string[];
}

const cases: Case[] = [
  { first: 'settings row', act: open('page', 'setting'), acts: ['settings row'] },
  { first: 'menu button', act: open('popup', 'menu item'), acts: ['menu button'] },
  { first: 'button with a question', act: open('dialog', 'Yes'), acts: ['button with a question'] },
  { first: "dialog's button", over: ['dialog'], act: back, acts: ["dialog's button"] },
];

test.each([150, 300, 600].flatMap((gap) => cases.map((each) => ({ gap, ...each }))))(
  'two taps on "$first", $gap ms apart, act on $acts',
  async ({ gap, first, over = [], act, acts }) => {
    taps = [];
    navigator = new Navigator();
    const control = <Control name={first} act={act} />;
    await render(
      <NavigatorView navigator={navigator}>
        {over.length > 0 ? <Control name="home" /> : control}
      </NavigatorView>,
    );
    // With a dialog open, the home view shows another control. The first tap closes the dialog,
    // and a second one that got through would add 'home'.
    for (const surface of over) void navigator.push({ surface, content: control });
    const target = page.getByRole('button', { name: first }).last();
    await expect.element(target).toBeVisible();
    await tapTwice(target.element(), gap);
    expect(taps).toEqual(acts);
  },
);

// Both tags match `closest('header, search')` in `isSecondTap`, which turns the ignored tap into a
// second `back()`.
test.each([
  [150, 'header'],
  [300, 'search'],
  [600, 'header'],
] as const)('two taps on "Back", %i ms apart, go back twice over a %s, and ask first', async (gap, Bar) => {
  taps = [];
  navigator = new Navigator();
  await render(<NavigatorView navigator={navigator}>home</NavigatorView>);
  const closing = (
    <Bar>
      <Control name="Close without asking" />
    </Bar>
  );
  void navigator.push({ surface: 'page', content: closing });
  const mayClose = vi.fn(() => true);
  // The guard has to be added while its page is on top, before the next push. One call shows that
  // the second step back asked it.
  navigator.top.guards.add(mayClose);
  void navigator.push({ surface: 'page', content: <Control name="Back" isBack act={back} /> });
  const button = page.getByRole('button', { name: 'Back' });
  await expect.element(button).toBeVisible();
  await tapTwice(button.element(), gap);
  await expect.poll(() => navigator.top).toBe(navigator.home);
  expect(mayClose).toHaveBeenCalledOnce();
  // The button in the bar is missing here because the second tap went back without clicking it.
  expect(taps).toEqual(['Back']);
});

// A tap beside a popup is not kept as `lastTap`, so the next one reaches home. A tap outside a
// dialog is kept, so the next one is swallowed.
test.each([
  { surface: 'popup', gap: 150, acts: ['home'] },
  { surface: 'popup', gap: 600, acts: ['home'] },
  { surface: 'dialog', gap: 150, acts: [] },
  { surface: 'dialog', gap: 600, acts: [] },
] as const)(
  'after a tap outside a $surface, one on the same place $gap ms later acts on $acts',
  async ({ surface, gap, acts }) => {
    taps = [];
    navigator = new Navigator();
    await render(
      <NavigatorView navigator={navigator}>
        <Control name="home" />
      </NavigatorView>,
    );
    const home = page.getByRole('button', { name: 'home' }).element();
    void navigator.push({ surface, content: 'content' });
    await expect.element(page.getByText('content')).toBeVisible();
    await tapTwice(home, gap, { x: 100 });
    expect(taps).toEqual(acts);
    expect(navigator.routes.get().some((route) => route.isOpen)).toBe(false);
  },
);
