/*
 * Saves, renames, reads and deletes scripts through the actions, with a connected host storing the
 * rows and source files. One test walks through the whole life of two scripts, so each step builds
 * on the rows left by the one before.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { connectHost, type TestHost } from '../../../testing/start-host.ts';
import { newStore } from '../../common/atoms.ts';
import { readScript } from '../../database/script-text.ts';
import { waitingMessages } from '../../navigation/messages.ts';
import { scriptsProvider } from '../../providers/database/scripts.ts';
import { scriptsActionProvider } from './scripts-action.ts';

let host: TestHost;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());

test('a script is unchanged when its new name is taken, and a double tap saves it once', async () => {
  const store = newStore();
  store.sub(scriptsProvider, () => {});
  // Until the list has loaded, the name check finds nothing to compare with and would accept a
  // taken name.
  await vi.waitFor(() => expect(store.get(scriptsProvider)).toEqual([]));
  const scripts = store.get(scriptsActionProvider);
  const labels = () => store.get(scriptsProvider)?.map(({ label }) => label);

  // The first call sets its flag before it first waits, so the second returns false at once
  // without checking the name.
  expect(await Promise.all([scripts.save(null, 'A', 'a'), scripts.save(null, 'A', 'a')])).toEqual([
    true,
    false,
  ]);
  expect(await scripts.save(null, 'B', 'b')).toBe(true);
  const [a, b] = store.get(scriptsProvider)!;
  // The name is checked before the file is written, so a refusal leaves both label and text as
  // they were.
  expect(await scripts.save(b!, 'A', 'changed')).toBe(false);
  const question = waitingMessages.questions.items.get().at(-1)!;
  waitingMessages.questions.resolve(question, true);
  expect(question).toMatchObject({ message: 'Current Name already exists' });
  expect([labels(), await readScript(b!.id)]).toEqual([['A', 'B'], 'b']);
  // Its own row is excluded from the check, so a script can keep its name.
  expect(await scripts.save(b!, 'B', 'changed')).toBe(true);
  expect(await scripts.read(b!)).toBe('changed');

  await scripts.delete(a!.id);
  expect([labels(), await readScript(a!.id)]).toEqual([['B'], null]);
  // For the missing file `readScript` gives null, while `read` falls back to the template.
  expect(await scripts.read(a!)).toContain('return config;');
});
