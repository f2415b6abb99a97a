import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { page } from 'vitest/browser';
import { tapTwice } from '../../testing/touch.ts';
import { NavigatorView } from './NavigatorView.tsx';
import { Navigator, type Surface } from './navigator.ts';

type Act = (navigator: Navigator) => void;

const open =
  (surface: Surface, beneath: string): Act =>
  (navigator) =>
    void navigator.push({ surface, content: <Control name={beneath} /> });
const back: Act = (navigator) => void navigator.back();

let navigator: Navigator;
let taps: string[];

/** Fills its layer, so that a tap always hits the control of the layer on top. */
function Control({ name, isIcon, act }: { name: string; isIcon?: boolean | undefined; act?: Act }) {
  return (
    <button
      style={{ width: '100vw', height: '100vh' }}
      aria-label={isIcon ? name : undefined}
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
  isIcon?: boolean;
  /** Layers over the home view, from bottom to top, that all show the control. */
  over?: Surface[];
  act: Act;
  acts: string[];
}

const cases: Case[] = [
  { first: 'settings row', act: open('page', 'setting'), acts: ['settings row'] },
  { first: 'menu button', isIcon: true, act: open('popup', 'menu item'), acts: ['menu button'] },
  { first: 'button with a question', act: open('dialog', 'Yes'), acts: ['button with a question'] },
  { first: "dialog's button", over: ['dialog'], act: back, acts: ["dialog's button"] },
  { first: 'Back', isIcon: true, over: ['page', 'page'], act: back, acts: ['Back', 'Back'] },
];

test.each([150, 300, 600].flatMap((gap) => cases.map((each) => ({ gap, ...each }))))(
  'two taps on "$first", $gap ms apart, act on $acts',
  async ({ gap, first, isIcon, over = [], act, acts }) => {
    taps = [];
    navigator = new Navigator();
    const control = <Control name={first} isIcon={isIcon} act={act} />;
    await render(
      <NavigatorView navigator={navigator}>
        {over.length > 0 ? <Control name="home" /> : control}
      </NavigatorView>,
    );
    for (const surface of over) void navigator.push({ surface, content: control });
    const target = page.getByRole('button', { name: first }).last();
    await expect.element(target).toBeVisible();
    await tapTwice(target.element(), gap);
    expect(taps).toEqual(acts);
  },
);

test.each([
  [150, []],
  [600, ['home']],
])('after a tap outside a menu, one on the same place %i ms later acts on %j', async (gap, acts) => {
  taps = [];
  navigator = new Navigator();
  await render(
    <NavigatorView navigator={navigator}>
      <Control name="home" />
    </NavigatorView>,
  );
  const home = page.getByRole('button', { name: 'home' }).element();
  void navigator.push({ surface: 'popup', content: 'menu' });
  await expect.element(page.getByText('menu')).toBeVisible();
  await tapTwice(home, gap);
  expect(taps).toEqual(acts);
  expect(navigator.routes.get().some((route) => route.isOpen)).toBe(false);
});
