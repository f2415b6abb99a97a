/*
 * Runs the start-up migration against a test host and checks what it returns and what it leaves
 * behind in preferences, database and files. Each test first stores raw preferences, then calls
 * migrationIfNeeded, whose path depends on the stored version and on the keys in the settings
 * document. Several tests call it twice, because a finished migration must not run again and an
 * interrupted one must be repeatable.
 */
import { readdir } from 'node:fs/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { bridge } from '../../../bridge/client.ts';
import { fillDisk } from '../../../testing/full-disk.ts';
import { connectHost, type TestHost } from '../../../testing/start-host.ts';
import { writeJson } from '../../../values/exact-json.ts';
import { appPath } from '../../common/app-path.ts';
import { profilesDao } from '../../database/profiles-dao.ts';
import { rulesDao } from '../../database/rules-dao.ts';
import { scriptsDao } from '../../database/scripts-dao.ts';
import { ruleLine } from '../../models/rule-line.ts';
import { Config, DAVProps } from '../../models/settings.ts';
import { preferences } from '../../native/preferences.ts';
import { migrationIfNeeded } from './migration.ts';

/**
 * Replaced before each test, because the tests count rows and files and would trip over leftovers.
 */
let host: TestHost;
beforeEach(async () => void (host = await connectHost()));
afterEach(() => host.stop());

const store = (entries: Record<string, unknown>) =>
  bridge.call('preferences.write', new Map(Object.entries(entries)));

/**
 * Mixes entries that must survive with ones that must be skipped: s2 has no label, r2 is no rule,
 * the ID 5 is not a string, and "../p3" contains a path separator. The empty scripts list makes
 * the conversion turn to scriptProps.
 */
const oldSettings = {
  isAccessControl: true,
  accessControl: { mode: 'acceptSelected', acceptList: ['org.example'] },
  vpnProps: { ipv6: true },
  dav: { uri: 'https://dav.example', user: 'ann', password: 'lamp' },
  appSetting: { locale: 'ru', recoveryStrategy: 'override' },
  proxiesStyle: { type: 'list' },
  themeProps: 'no settings of today',
  hotKeyActions: 5,
  currentProfileId: 'p1',
  scripts: [],
  scriptProps: { scripts: [{ id: 's1', label: 'Mine', content: 'const main = 1;' }, { id: 's2', content: '' }] }, // prettier-ignore
  rules: [
    { id: 'r1', value: 'AND,((DOMAIN,a.org),(NETWORK,UDP)),DIRECT' },
    { id: 'r2', value: 'without a target' },
    { id: 5, value: 'MATCH,DIRECT' },
  ],
  profiles: [
    {
      id: 'p1',
      label: 'Work',
      autoUpdateDuration: 3_600_000_000,
      overwrite: {
        type: 'script',
        standardOverwrite: { addedRules: [{ id: 'r3', value: 'DOMAIN-WILDCARD,*.b.org,REJECT' }], disabledRuleIds: ['r1', 'unknown'] }, // prettier-ignore
        scriptOverwrite: { scriptId: 's1' },
      },
    },
    { id: 'p2', label: 'Broken' },
    { id: '../p3', label: 'Leads out', autoUpdateDuration: 1 },
  ],
};

test('old data is migrated to settings, rows and files, skipping unreadable entries', async () => {
  await store({ config: writeJson(oldSettings), brask_config: '{"mixed-port":7777}' });
  // Stored under the old ID before the migration, which copies it to a name made from the new ID.
  await bridge.call('file.write', `${appPath.profiles}/p1.yaml`, 'proxies: []');
  const config = await migrationIfNeeded();

  const [profiles, scripts] = [await profilesDao.all(), await scriptsDao.all()];
  const [profile, script] = [profiles[0]!, scripts[0]!];
  expect([profiles.length, scripts.length]).toEqual([1, 1]);
  expect(profile).toMatchObject({ label: 'Work', overwriteType: 'script', scriptId: script.id });
  expect(await bridge.call('file.readText', appPath.profile(profile.id))).toBe('proxies: []');
  expect(await bridge.call('file.readText', appPath.script(script.id))).toBe('const main = 1;');
  const global = await rulesDao.globalRules();
  expect(global.map(ruleLine)).toEqual(['AND,((DOMAIN,a.org),(NETWORK,UDP)),DIRECT']);
  expect((await rulesDao.addedRules(profile.id)).map(ruleLine)).toEqual(['DOMAIN-WILDCARD,*.b.org,REJECT']);
  // The disabled "r1" now points to the new ID of the global rule, while "unknown" matches no rule
  // and leaves no link.
  expect(await rulesDao.disabledRuleIds(profile.id)).toEqual([global[0]!.id]);

  expect(config).toMatchObject({
    currentProfileId: profile.id,
    appSettingProps: { locale: 'ru', restoreStrategy: 'override' },
    vpnProps: { ipv6: true, accessControlProps: { enable: true, acceptList: ['org.example'] } },
    proxiesStyleProps: { type: 'list' },
    patchBraskConfig: { mixedPort: 7777 },
    davProps: { password: 'lamp' },
  });
  const stored = await bridge.call('preferences.read');
  // The separate brask_config entry is gone, as its content now sits in the settings under
  // patchBraskConfig.
  expect(Object.keys(stored).toSorted()).toEqual(['config', 'version']);
  expect(stored.config).not.toContain('lamp');
  // The next start finds the data already migrated.
  expect(await migrationIfNeeded()).toEqual(config);
  // A second conversion would have given the profile a new ID.
  expect(await profilesDao.all()).toEqual(profiles);
});

test('an interrupted migration is repeated without duplicates or losses', async () => {
  await store({ config: writeJson(oldSettings), brask_config: '{"mixed-port":7777}' });
  // Set up after the old data is stored, since that uses the same call. Only the last step of the
  // conversion fails, so rows are already written while the old document is still in place.
  const disk = fillDisk((name) => name === 'preferences.write');
  await expect(migrationIfNeeded()).rejects.toThrow('The disk is full');
  disk.free();
  expect((await migrationIfNeeded()).patchBraskConfig.mixedPort).toBe(7777);
  expect(await profilesDao.all()).toHaveLength(1);
  // These are r1 and r3. The rows left by the first attempt had other IDs and would show up here
  // as duplicates.
  expect(await rulesDao.allRules()).toHaveLength(2);
});

const dav = DAVProps({ uri: 'https://dav.example', user: 'ann', password: 'lamp' });
// Each case gives the stored preferences and the settings expected from them. Version 2 alone
// keeps its document from counting as the old layout, since appSettingProps is missing there.
test.each([
  ['a fresh installation', {}, Config()],
  [
    'no version, but settings in the current layout',
    { config: '{"appSettingProps":{},"overrideDns":true}' },
    Config({ overrideDns: true }),
  ],
  ['a newer version', { config: '{"overrideDns":true}', version: 2 }, Config({ overrideDns: true })],
  [
    'a password in the settings',
    { config: writeJson({ davProps: { ...(DAVProps.write(dav) as object), password: 'lamp' } }), version: 1 },
    Config({ davProps: dav }),
  ],
])('%s', async (_, entries, config) => {
  await store(entries);
  expect(await migrationIfNeeded()).toEqual(config);
  expect(await preferences.getVersion()).toBe(1);
  // The returned settings carry the password, but the stored document must read back with an empty
  // one.
  expect(Config.read(await preferences.getConfigMap())).toEqual({
    ...config,
    davProps: config.davProps && { ...dav, password: '' },
  });
  // A database or a folder here would mean that a conversion had run although no data was old.
  expect(await readdir(host.facts.home)).toEqual(['shared_preferences.json']);
});

test('unreadable settings abort start-up, unless they are in the old layout', async () => {
  // The key appSettingProps rules out the old layout, so the wrong type of overrideDns is reported
  // instead of converted.
  await store({ config: '{"appSettingProps":{},"overrideDns":5}', version: 1 });
  await expect(migrationIfNeeded()).rejects.toThrow('Local data is damaged');
  await store({
    config: '{"proxiesStyle":{"type":"list"},"vpnProps":{"accessControlProps":5}}',
  });
  // The conversion overwrites the unreadable accessControlProps with the old accessControl key,
  // which is absent here, so the rest of the document survives.
  expect((await migrationIfNeeded()).proxiesStyleProps.type).toBe('list');
});
