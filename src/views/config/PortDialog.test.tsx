/*
 * Runs the port dialog in a browser, opened from the config page on a store with known settings.
 * It first types invalid values and expects their messages, then submits with an error in the
 * collapsed section, corrects it and compares the whole saved object. Finally it resets the ports.
 * The steps build on each other, so their order matters.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { newStore } from '../../common/atoms.ts';
import { PatchBraskConfig } from '../../models/core-settings.ts';
import { patchBraskConfigProvider } from '../../providers/settings.ts';
import { showPage } from '../../../testing/show-page.tsx';
import { ConfigView } from './ConfigView.tsx';

/**
 * Exact matching is needed because a name otherwise matches as a part of longer labels.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const port = (name: string) => page.getByRole('textbox', { name, exact: true });

test('ports are checked for conflicts, even collapsed ones, and saved together', async () => {
  const store = newStore();
  // Port 8080 sits in the collapsed section and provides the conflict; the log level shows that
  // other settings survive.
  store.set(patchBraskConfigProvider, PatchBraskConfig({ port: 8080, logLevel: 'debug' }));
  await showPage(<ConfigView />, { store });
  await page.getByRole('button', { name: /^Port/ }).click();
  // 0x1f90 is 8080 in hexadecimal, which Number would accept. 08080 equals 8080 once parsed, so it
  // conflicts.
  for (const [text, problem] of [
    ['', 'Mixed Port cannot be empty'],
    ['0x1f90', 'Mixed Port must be a number'],
    ['0', 'Mixed Port must be between 1024 and 49151'],
    ['49152', 'Mixed Port must be between 1024 and 49151'],
    ['08080', 'Please enter a different port'],
  ] as const) {
    await port('Mixed Port').fill(text);
    await expect.element(page.getByText(problem)).toBeVisible();
  }

  await port('Mixed Port').fill('49151');
  await button('More').click();
  await port('Socks Port').fill('70000');
  await button('More').click();
  await expect.element(port('Socks Port')).not.toBeInTheDocument();
  // Submitting has to open the section again, or the error would stay hidden.
  await button('Submit').click();
  await expect.element(page.getByText('Socks Port must be between')).toBeVisible();
  await port('Socks Port').fill(' 1024 ');
  await userEvent.keyboard('{Enter}');
  const saved = PatchBraskConfig({ mixedPort: 49151, port: 8080, socksPort: 1024, logLevel: 'debug' });
  await expect.poll(() => store.get(patchBraskConfigProvider)).toEqual(saved);

  await page.getByRole('button', { name: 'Port 49151' }).click();
  await button('Reset').click();
  await button('Confirm').click();
  await expect.element(page.getByRole('button', { name: 'Port 7890' })).toBeVisible();
  expect(store.get(patchBraskConfigProvider)).toEqual(PatchBraskConfig({ logLevel: 'debug' }));
});
