/*
 * Checks saving, cleaning up and wiping of stored data on a real test host, reading the results
 * back from preferences, files and secrets instead of trusting the store. Each test makes its own
 * store, but all share one host and its database. The wipe therefore has to stay last: it closes
 * the database and empties the home directory that the other tests use.
 */
import { readdir } from 'node:fs/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { bridge } from '../../bridge/client.ts';
import { Statement } from '../../bridge/contract.ts';
import { fillDisk } from '../../testing/full-disk.ts';
import { connectHost, type TestHost } from '../../testing/start-host.ts';
import { appPath } from '../common/app-path.ts';
import { newStore } from '../common/atoms.ts';
import { profilesDao } from '../database/profiles-dao.ts';
import { appLocalizationsProvider, loadAppLocalizations } from '../l10n/localizations.ts';
import { Profile } from '../models/profile.ts';
import { Config, DAVProps } from '../models/settings.ts';
import { withDavPassword } from '../native/dav-password.ts';
import { preferences } from '../native/preferences.ts';
import { waitingMessages } from '../navigation/messages.ts';
import { davSettingProvider, overrideDnsProvider } from '../providers/settings.ts';
import { storeActionProvider } from './store-action.ts';
import { systemActionProvider } from './system-action.ts';

let host: TestHost;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());

/**
 * Above 2^53, so a conversion to `number` would round it. This id and the next one would both
 * become 300000000000000000, and the clean-up could no longer tell their files apart.
 */
const id = 300000000000000001n;

test('savePreferencesNow flushes the pending save', async () => {
  const store = newStore();
  const settings = store.get(storeActionProvider);
  store.set(overrideDnsProvider, true);
  settings.savePreferencesDebounce();
  // Resolves only after the debounced save has run, so the preferences can be read right away.
  await settings.savePreferencesNow();
  expect(Config.read(await preferences.getConfigMap()).overrideDns).toBe(true);
});

test('a setting that cannot be saved is reported', async () => {
  const store = newStore();
  store.set(appLocalizationsProvider, await loadAppLocalizations('en'));
  fillDisk(() => true);
  store.get(storeActionProvider).savePreferencesDebounce();
  // Does not reject although the write fails, since the debounced task catches the error itself
  // and turns it into a notice.
  await store.get(storeActionProvider).savePreferencesNow();
  const notice = waitingMessages.notices.items.get().at(-1)!;
  waitingMessages.notices.resolve(notice);
  expect(notice.text).toBe(`${store.get(appLocalizationsProvider).saveFailed}: The disk is full`);
});

test('only files that no profile or script uses are deleted', async () => {
  await profilesDao.put(Profile({ id, label: 'Work', autoUpdateDuration: 1 }));
  // The last path stays although there is no profile 13: the clean-up leaves files inside provider
  // folders alone, whoever they belonged to.
  const kept = [`profiles/${id}.yaml`, `profiles/providers/${id}/a`, 'profiles/providers/13/a'];
  const unused = [
    'profiles/13.yaml',
    `profiles/${id}.yaml.bak`,
    'profiles/notes',
    `profiles/${id + 1n}.yaml`,
  ];
  // Both go too: the first lies beside the provider folders, not in one, and the second carries
  // the id of a profile, which does not count as a script.
  const others = ['profiles/providers/13.yaml', `scripts/${id}.js`];
  for (const name of [...kept, ...unused, ...others]) await bridge.call('file.write', name, '');
  await newStore().get(storeActionProvider).shakingStore();
  const left = await Promise.all(
    [...kept, ...unused, ...others].map((name) => bridge.call('file.stat', name)),
  );
  // Follows the order of the lists: three kept files, then four unused and two others, whose
  // `stat` is null once they are deleted.
  expect(left.map((stat) => stat !== null)).toEqual([true, true, true, ...Array<boolean>(6).fill(false)]);
});

test('clearing the data removes all files and secrets', async () => {
  const store = newStore();
  const davProps = DAVProps({ uri: 'https://dav.example', user: 'ann', password: 'lamp' });
  store.set(davSettingProvider, davProps);
  store.get(storeActionProvider).savePreferencesDebounce();
  await store.get(storeActionProvider).savePreferencesNow();
  await bridge.call('file.write', appPath.config, 'secret-key: a');
  // Creates the index database on disk, so that the wipe has a real SQLite file to remove.
  await bridge.call('sql.run', appPath.profileIndex, [Statement({ sql: 'CREATE TABLE owners (id)' })]);
  // The real `exit` would close the page. The spy works because `clearData` gets the same action
  // object from this store.
  const exit = vi.spyOn(store.get(systemActionProvider), 'exit').mockImplementation(() => {});
  await store.get(storeActionProvider).clearData();
  expect(exit).toHaveBeenCalled();
  // Strict on purpose: any file or folder that `clearData` leaves behind fails the test.
  expect(await readdir(host.facts.home)).toEqual([]);
  // Comes back unchanged only if no stored password is left to fill in.
  const unknown = Config({ davProps: { ...davProps, password: '' } });
  expect(await withDavPassword(unknown)).toEqual(unknown);
});
