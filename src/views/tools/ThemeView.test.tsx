/*
 * Drives the theme page in a browser and checks both the visible controls and the theme held in
 * the store. The first test is one long chain in which each step starts from the theme the
 * previous one left, so its order matters. The second begins with a fresh page and covers the
 * settings outside the colour grid.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { defaultTheme } from '../../models/settings.ts';
import { themeSettingProvider } from '../../providers/settings.ts';
import { showPage } from '../../../testing/show-page.tsx';
import { ThemeView } from './ThemeView.tsx';

/**
 * An exact match keeps a short name such as 'Add' from matching longer labels.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });

test('theme colours are selected, added, deleted and reset', async () => {
  const { store, navigator } = await showPage(<ThemeView />);
  const theme = () => store.get(themeSettingProvider);
  // A right click stands in for the long press.
  const mark = (name: string) => button(name).click({ button: 'right' });
  const [brown] = defaultTheme.primaryColors;

  await mark('#795548');
  // Back must only end deletion mode; the next click needs the page still open.
  navigator.back();
  await expect.element(button('Delete')).not.toBeInTheDocument();
  await button('#795548').click();
  expect(theme()).toEqual({ ...defaultTheme, primaryColor: brown });
  await mark('#795548');
  await button('Delete').click();
  await button('Confirm').click();
  const primaryColors = defaultTheme.primaryColors.slice(1);
  // Brown was active, so the default colour takes over. Polling is needed because the removal runs
  // after the dialog's promise resolves.
  await expect.poll(theme).toEqual({ ...defaultTheme, primaryColors });

  await mark('#D8C0C3');
  await button('Delete').click();
  await button('Confirm').click();
  // The default colour is now gone too, which leaves the system colour.
  await expect.poll(() => theme().primaryColor).toBeNull();
  await expect.element(button('System')).toHaveAttribute('aria-pressed', 'true');

  await button('Add').click();
  page.getByRole('slider', { name: 'V' }).element().focus();
  await userEvent.keyboard('{End}');
  await button('Confirm').click();
  // Full V on the initial black gives white, with the alpha bits still zero.
  await expect.poll(() => theme().primaryColors.at(-1)).toBe(0x00ffffff);
  await button('Content').click();
  await page.getByRole('radio', { name: 'Vibrant' }).click();
  expect(theme().schemeVariant).toBe('vibrant');

  await button('Reset').click();
  await button('Confirm').click();
  await expect.poll(theme).toEqual(defaultTheme);
  await expect.element(button('Reset')).not.toBeInTheDocument();
});

test('mode, pure black and text size are stored immediately', async () => {
  const { store } = await showPage(<ThemeView />);
  await button('Dark').click();
  await page.getByRole('switch', { name: 'Pure black mode' }).click();
  const slider = page.getByRole('slider', { name: 'Text Scaling' });
  // The slider stays disabled until its switch is on.
  await expect.element(slider).toBeDisabled();
  await page.getByRole('switch', { name: 'Text Scaling' }).click();
  slider.element().focus();
  await userEvent.keyboard('{End}');
  await expect.element(page.getByText('140%')).toBeVisible();
  expect(store.get(themeSettingProvider)).toMatchObject({
    ...defaultTheme,
    themeMode: 'dark',
    pureBlack: true,
    textScale: { enable: true, scale: 1.4 },
  });
});
