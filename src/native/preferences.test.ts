/*
 * Runs the settings functions against a real test host and checks the results through the getters,
 * the store's file or the bridge calls. All tests share one host and its store, so what one test
 * saves is still there for the next. The first test needs an untouched store, because it expects
 * no config and version 0.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { bridge } from '../../bridge/client.ts';
import { connectHost, type TestHost } from '../../testing/start-host.ts';
import { Config, DAVProps } from '../models/settings.ts';
import { withDavPassword } from './dav-password.ts';
import { preferences } from './preferences.ts';

let host: TestHost;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());

const store = (key: string, value: unknown) => bridge.call('preferences.write', new Map([[key, value]]));

test('settings keep every digit of their IDs', async () => {
  // This ID is above 2^53, so as a plain number it would round to 300000000000000000 and the
  // comparison would fail.
  const config = Config({ currentProfileId: 300000000000000001n });
  expect([await preferences.getConfigMap(), await preferences.getVersion()]).toEqual([null, 0]);
  await preferences.saveConfig(config);
  expect(Config.read(await preferences.getConfigMap())).toEqual(config);
  expect(await preferences.getVersion()).toBe(1);
});

test('a value that is not a JSON object is treated as missing', async () => {
  // An array, a parse error, a JSON null and a non-string take different paths through
  // `readObject`, but must all give null.
  for (const text of ['[1,2]', '{"a":', 'null', 7]) {
    await store('brask_config', text);
    expect(await preferences.getBraskConfigMap()).toBeNull();
  }
  await store('brask_config', '{"mixed-port":1}');
  expect(await preferences.getBraskConfigMap()).toEqual({ 'mixed-port': 1 });
  // Saving also sends `brask_config: null`, and null removes the key.
  await preferences.saveConfig(Config());
  expect(await preferences.getBraskConfigMap()).toBeNull();
});

test('the WebDAV password is never stored in the settings, and is tied to one account', async () => {
  const davProps = DAVProps({ uri: 'https://dav.example', user: 'ann', password: 'lamp\n7' });
  await preferences.saveConfig(Config({ davProps }));
  // Searches for `lamp` only, since JSON would escape the line break in the full password.
  expect(await readFile(join(host.facts.home, 'shared_preferences.json'), 'utf8')).not.toContain('lamp');
  const stored = Config.read(await preferences.getConfigMap());
  expect(await withDavPassword(stored)).toEqual(Config({ davProps }));
  // Same user but another server, so the saved password must not be filled in.
  const other = Config({ davProps: DAVProps({ uri: 'https://other.example', user: 'ann', password: '' }) });
  expect(await withDavPassword(other)).toEqual(other);
  await preferences.saveConfig(Config());
  expect(await withDavPassword(stored)).toEqual(stored);
});

test('settings and password are both sent before any response, which a closing page never gets', async () => {
  const sent = vi.spyOn(bridge, 'call');
  const davProps = DAVProps({ uri: 'https://dav.example', user: 'ann', password: 'lamp' });
  const saving = preferences.saveConfig(Config({ davProps }));
  // Taken before the first await, so it holds only the calls that `saveConfig` makes
  // synchronously. Waiting for the password before writing the document would leave just
  // `secret.write` here.
  const names = sent.mock.calls.map(([name]) => name);
  sent.mockRestore();
  await saving;
  expect(names).toEqual(['secret.write', 'preferences.write']);
});

test('a corrupt store reads as empty and can be cleared', async () => {
  await writeFile(join(host.facts.home, 'shared_preferences.json'), 'damaged');
  expect(await preferences.isInit()).toBe(false);
  // Reads treat the damaged store as empty, but a write must fail instead of silently replacing
  // it.
  await expect(preferences.saveConfig(Config())).rejects.toMatchObject({ code: 'unreadable' });
  expect([await preferences.getConfigMap(), await preferences.getVersion()]).toEqual([null, 0]);
  await preferences.clearPreferences();
  expect(await preferences.isInit()).toBe(true);
});
