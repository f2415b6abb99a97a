/*
 * Drives the script list and the geo resource page in a real browser and compares the screen with
 * what the providers hold. Each test mounts one view with `showPage`, acts through accessible
 * roles and names, and polls the stored state, since a write may still be running when the click
 * that caused it has resolved. The steps of a test build on each other: the script saved first is
 * the one later edited and deleted.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { bridge } from '../../../bridge/client.ts';
import { scriptsActionProvider } from '../../actions/profiles/scripts-action.ts';
import { hostForEachTest } from '../../../testing/component-host.ts';
import { GeoXUrl } from '../../models/core-settings.ts';
import { scriptsProvider } from '../../providers/database/scripts.ts';
import { patchBraskConfigProvider } from '../../providers/settings.ts';
import { showPage } from '../../../testing/show-page.tsx';
import { ResourcesView } from './ResourcesView.tsx';
import { ScriptsView } from './ScriptsView.tsx';

hostForEachTest();

const button = (name: string) => page.getByRole('button', { name, exact: true });

test('a script is created, named on save, saved when leaving the editor, and deleted', async () => {
  const { navigator, store } = await showPage(<ScriptsView />);
  // Pairs each label with the content that the action reads back, so one comparison covers both
  // the database row and the script text.
  const storedScripts = async () => {
    const action = store.get(scriptsActionProvider);
    const scripts = (await scriptsProvider.query()) ?? [];
    return Promise.all(scripts.map(async (script) => [script.label, await action.read(script)]));
  };
  // A locator is resolved anew at each use, so this constant also finds the editor when it is
  // opened a second time.
  const editor = page.getByRole('textbox').last();
  await expect.element(page.getByText('No Script yet')).toBeVisible();
  await button('Add').click();
  await editor.click();
  // Selecting everything first makes the typed text replace the old content; otherwise the later
  // edit could not end up as exactly 'second'.
  await userEvent.keyboard('{Control>}a{/Control}first');
  await button('Save').click();
  await page.getByRole('textbox', { name: 'Please enter a script name' }).fill('Mine');
  await button('Submit').click();
  await expect.poll(storedScripts).toEqual([['Mine', 'first']]);

  await page.getByRole('button', { name: /^Mine/ }).click();
  // Two taps before the script has loaded open only one editor.
  const edit = button('Edit').element() as HTMLElement;
  // Direct DOM clicks run back to back in one task, so no asynchronous load can finish between
  // them, as it could between two awaited locator clicks.
  edit.click();
  edit.click();
  await editor.click();
  await userEvent.keyboard('{Control>}a{/Control}second');
  navigator.back();
  await expect.element(page.getByText('Do you want to save the changes?')).toBeVisible();
  await button('Confirm').click();
  await expect.poll(storedScripts).toEqual([['Mine', 'second']]);

  await button('Delete').click();
  await button('Confirm').click();
  await expect.element(page.getByText('No Script yet')).toBeVisible();
  await expect.poll(storedScripts).toEqual([]);
});

test('a geo database shows its file info, accepts only a valid URL, and reports a failed update', async () => {
  // 1536 / 1024 = 1.5, the size expected below; the file must exist before the page mounts.
  await bridge.call('file.write', 'GEOIP.dat', new Uint8Array(1536));
  const { store } = await showPage(<ResourcesView />);
  const storedUrl = () => store.get(patchBraskConfigProvider).geoXUrl.geoip;
  await expect.element(page.getByText('1.5KB · Just now')).toBeVisible();

  // The first URL has no host, so the default stays stored and a further dialog must be confirmed;
  // the second is stored as typed and skips that step.
  for (const [text, stored] of [
    ['https:///geoip.dat', GeoXUrl().geoip],
    ['ftp://a.example/geoip.dat', 'ftp://a.example/geoip.dat'],
  ] as const) {
    await button('Edit').first().click();
    await page.getByRole('textbox', { name: 'URL' }).fill(text);
    await button('Submit').click();
    if (text !== stored) await button('Confirm').click();
    await expect.poll(storedUrl).toBe(stored);
  }
  await button('Edit').first().click();
  await button('Reset').click();
  await expect.poll(storedUrl).toBe(GeoXUrl().geoip);

  await button('Sync').first().click();
  await expect.element(page.getByRole('heading', { name: 'tip' })).toBeVisible();
  await button('Confirm').click();
  expect(button('Sync').elements()).toHaveLength(4);
});
