/*
 * Tests backup and restore with a real data folder, served by a host that is started anew for each
 * test. Sample data is stored, packed into an archive and restored over other data, and the
 * database, files and settings are then compared with what was there before. Further tests damage
 * the archive, fill the disk or kill the host at a chosen point, and expect either the complete
 * old state or the complete new one. The bridge calls go to the current `host`, so a test that
 * replaces it must assign the new one for the cleanup to stop.
 */
import { readdir } from 'node:fs/promises';
import { strToU8, unzipSync, zipSync } from 'fflate';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { bridge, attachHost } from '../../../bridge/client.ts';
import { Statement } from '../../../bridge/contract.ts';
import { fillDisk } from '../../../testing/full-disk.ts';
import { connectHost, socketFrom, type TestHost } from '../../../testing/start-host.ts';
import { appPath } from '../../common/app-path.ts';
import { newStore, type Store } from '../../common/atoms.ts';
import { restoreAll, setProfileCustomData } from '../../database/bulk-writes.ts';
import { profilesDao } from '../../database/profiles-dao.ts';
import { proxyGroupsDao } from '../../database/proxy-groups-dao.ts';
import { rulesDao } from '../../database/rules-dao.ts';
import { scriptsDao } from '../../database/scripts-dao.ts';
import { ProfileRuleLink, Script } from '../../models/overwrite.ts';
import { ProxyGroup } from '../../models/proxy-group.ts';
import { Profile } from '../../models/profile.ts';
import { fromRuleText } from '../../models/rule-line.ts';
import { AppSettingProps, Config, DAVProps, type RestoreOption } from '../../models/settings.ts';
import { MigrationData } from '../../models/task-data.ts';
import { preferences } from '../../native/preferences.ts';
import { profilesProvider } from '../../providers/database/profiles.ts';
import {
  appSettingProvider,
  applyConfig,
  configProvider,
  overrideDnsProvider,
} from '../../providers/settings.ts';
import { migrationIfNeeded } from '../../tasks/migration/migration.ts';
import { backupActionProvider } from './backup-action.ts';

/**
 * The ids are above 2^53, so passing one through a JavaScript number anywhere would show: all
 * three would round to 300000000000000000 and become the same id.
 */
const quiet = 300000000000000001n;
const busy = 300000000000000002n;
const scriptId = 300000000000000003n;
/**
 * In microseconds: 86,400 seconds times 1,000,000.
 */
const day = 86_400e6;

/**
 * Covers the variants that a restore must keep: a profile with a script and a selection, one with
 * custom data, a rule linked without a profile, and one linked to a profile with a scene.
 */
const data = MigrationData({
  profiles: [
    Profile({
      id: quiet,
      label: 'Quiet 🇭🇰',
      autoUpdateDuration: day,
      scriptId,
      selectedMap: new Map([['Proxy', 'a']]),
    }),
    Profile({ id: busy, label: 'Busy', autoUpdateDuration: day, overwriteType: 'custom' }),
  ],
  scripts: [Script({ id: scriptId, label: 'Mine', lastUpdateTime: { us: 1_700_000_000e6, utc: false } })],
  rules: [fromRuleText('AND,((DOMAIN,a.org),(NETWORK,UDP)),DIRECT', 11n), fromRuleText('MATCH,REJECT', 12n)],
  links: [
    ProfileRuleLink({ ruleId: 11n }),
    ProfileRuleLink({ ruleId: 12n, profileId: quiet, scene: 'added' }),
  ],
});
/**
 * The `override` strategy makes a restore replace the present data instead of adding to it. The
 * password is set so that the tests can check that it does not get into the archive.
 */
const config = Config({
  currentProfileId: busy,
  appSettingProps: AppSettingProps({ locale: 'ja', restoreStrategy: 'override' }),
  davProps: DAVProps({ uri: 'https://dav.example', user: 'ann', password: 'lamp' }),
});

/** Everything that a restore brings back. */
const stored = async () => ({
  profiles: await profilesDao.all(),
  scripts: await scriptsDao.all(),
  rules: await rulesDao.allRules(),
  links: (await rulesDao.allLinks()).map((link) => ({ ...link, order: null })),
  groups: await proxyGroupsDao.all(),
  texts: await Promise.all(
    [appPath.profile(quiet), appPath.script(scriptId)].map((path) => bridge.call('file.readText', path)),
  ),
});

/**
 * Fills the database, the files and the saved settings, and returns a store holding the same
 * settings, as a running application would have.
 */
async function storeSampleData(): Promise<Store> {
  await restoreAll(data, { isOverride: true });
  await bridge.call('file.write', appPath.profile(quiet), 'proxies: []');
  await bridge.call('file.write', appPath.script(scriptId), 'const main = 1;');
  await preferences.saveConfig(config);
  return storeWith(config);
}

/** Sets a profile, file content and settings that differ from those of `storeSampleData`. */
async function changeStoredData(): Promise<Store> {
  // One profile instead of two: the tests below tell the old state from the new one by this count.
  const profiles = [Profile({ id: quiet, label: 'Old', autoUpdateDuration: day })];
  await restoreAll({ ...data, profiles, scripts: [] }, { isOverride: true });
  await bridge.call('file.write', appPath.profile(quiet), 'old');
  // The strategy must be `override` here as well, because a restore follows the present settings
  // and not those in the archive.
  await preferences.saveConfig(Config({ appSettingProps: AppSettingProps({ restoreStrategy: 'override' }) }));
  return storeWith(await migrationIfNeeded());
}

/**
 * Puts the settings into a new store without saving them. Callers that need them on disk save them
 * separately.
 */
function storeWith(settings: Config): Store {
  const store = newStore();
  applyConfig(store, settings);
  return store;
}

/** Everything in the data folder, to check that nothing has changed. */
const snapshot = async () => ({
  ...(await stored()),
  names: (await readdir(host.facts.home, { recursive: true })).filter(
    (name) => !/^(backup|temporary)/.test(name),
  ),
  settings: await preferences.getConfigMap(),
});

let host: TestHost;
beforeEach(async () => void (host = await connectHost()));
afterEach(() => host.stop());

/**
 * Returns the bytes of the archive, so that it outlives the data folder it was made in.
 */
async function makeArchive(store: Store): Promise<Uint8Array> {
  const path = await store.get(backupActionProvider).backup();
  return (await bridge.call('file.read', path))!;
}

/**
 * `restore` takes no path: it expects the archive at `appPath.backup`, so the file must be written
 * first.
 */
async function restoreFrom(archive: Uint8Array, store: Store, option: RestoreOption = 'all'): Promise<void> {
  await bridge.call('file.write', appPath.backup, archive);
  await store.get(backupActionProvider).restore(option);
}

test('a backup made during writes restores consistent data into an empty data folder', async () => {
  const store = await storeSampleData();
  // No profile has this id. The file must be missing from the archive, which the last check of
  // this test confirms.
  await bridge.call('file.write', appPath.profile(999n), 'left by a deleted profile');
  // Taken before the writes begin. The written groups and rules are removed again at the end, so
  // that this state can be compared.
  const before = await stored();
  // Each round replaces groups, rules and file of one profile, all marked with its number.
  const write = async (round: number) => {
    const marks = Array.from({ length: 50 }, (_, i) => `${round}-${i}`);
    const groups = marks.map((name) => ProxyGroup({ name, type: 'Selector' }));
    await setProfileCustomData(
      busy,
      groups,
      marks.map((mark) => fromRuleText(`DOMAIN,${mark},DIRECT`)),
    );
    // The file is one digit repeated 2,000,000 times, so a copy taken in the middle of a write
    // would show as a second digit or another length. `% 10` keeps the length equal in all rounds:
    // round 12 writes the digit 2.
    await bridge.call('file.write', appPath.profile(busy), String(round % 10).repeat(2_000_000));
  };
  // Finished before the backup starts, so the archive holds custom data even if no later round
  // gets through.
  await write(0);
  let isStopped = false;
  const writing = (async () => {
    // Runs alongside the backup until the flag is set, and finishes the round it is in.
    for (let round = 1; !isStopped; round++) await write(round);
  })();
  const archive = await makeArchive(store);
  isStopped = true;
  // The last round must be complete before the host stops, or its calls would fail.
  await writing;
  await host.stop();

  // A new host without a given folder starts with no data.
  host = await connectHost();
  const target = storeWith(Config());
  await restoreFrom(archive, target);
  const marks = (await proxyGroupsDao.groups(busy)).map(({ name }) => name);
  // All groups must carry the number of a single round, and the rules below must have the same
  // marks in the same order. The file must be whole, but is not compared with that round.
  expect(new Set(marks.map((mark) => mark.split('-')[0])).size).toBe(1);
  expect((await rulesDao.customRules(busy)).map(({ content }) => content)).toEqual(marks);
  expect(await bridge.call('file.readText', appPath.profile(busy))).toMatch(/^(\d)\1{1999999}$/);

  // Removes what the rounds wrote, so that the rest can be compared with the state before them.
  await setProfileCustomData(busy, [], []);
  expect(await stored()).toEqual(before);
  const withoutPassword = { ...config, davProps: { ...config.davProps!, password: '' } };
  expect(target.get(configProvider)).toEqual(withoutPassword);
  // The store above shows the settings in use. This shows that they were saved as well.
  expect(await migrationIfNeeded()).toEqual(withoutPassword);
  expect(Object.keys(unzipSync(archive)).filter((name) => name.includes('999'))).toEqual([]);
});

test('an archive from an older version restores only its profiles with onlyProfiles', async () => {
  const store = await storeSampleData();
  // Replaces the `override` strategy of the sample settings with the default, so the profile from
  // the archive is added to the two present ones.
  store.set(appSettingProvider, AppSettingProps());
  const profile = { id: 'old', label: 'Old', autoUpdateDuration: day };
  const settings = {
    profiles: [profile],
    scripts: [{ id: 's', label: 'Old', content: '1' }],
    overrideDns: true,
  };
  // Three oddities to cope with: a leading slash in an entry name, a byte order mark, which
  // `JSON.parse` rejects, and an entry whose path leads out of the folder.
  const archive = zipSync({
    '/config.json': strToU8(`\uFEFF${JSON.stringify(settings)}`),
    'profiles/old.yaml': strToU8('proxies: []'),
    'profiles/../../escaped.yaml': strToU8('{}'),
  });
  await restoreFrom(archive, store, 'onlyProfiles');
  // The archive says true, so false shows that its settings were left out.
  expect(store.get(overrideDnsProvider)).toBe(false);
  expect(store.get(profilesProvider).map(({ label }) => label)).toEqual(['Quiet 🇭🇰', 'Busy', 'Old']);
  // The id in the archive is the text `old`. The file must be found under the id that the restored
  // profile was given.
  const { id } = store.get(profilesProvider)[2]!;
  expect(await bridge.call('file.readText', appPath.profile(id))).toBe('proxies: []');
  // The script of the sample data and the one from the archive: `onlyProfiles` leaves out the
  // settings, not the scripts.
  expect(await bridge.call('file.list', appPath.scripts)).toHaveLength(2);
  // Searches the whole folder of the host, since the entry would land outside the profiles folder.
  expect((await readdir(host.folder, { recursive: true })).join()).not.toContain('escaped');
});

test('an invalid archive is rejected, and nothing changes', async () => {
  const store = await storeSampleData();
  const archive = await makeArchive(store);
  const files = unzipSync(archive);
  const settings = { 'config.json': files['config.json']! };
  /** Falsifies the first entry's size in the central directory. */
  const claiming = (bytes: Uint8Array, size: number) => {
    // The end record of a ZIP file without a comment is 22 bytes long and holds the start of the
    // central directory at byte 16, which is 6 bytes before the end of the file. The uncompressed
    // size is at byte 24 of a directory entry. The bytes are copied first, which keeps the
    // original intact and makes the buffer start at the first byte.
    const view = new DataView(new Uint8Array(bytes).buffer);
    view.setUint32(view.getUint32(bytes.length - 6, true) + 24, size, true);
    return new Uint8Array(view.buffer);
  };
  const onlySettings = (value: unknown) => zipSync({ 'config.json': strToU8(JSON.stringify(value)) });
  // Changes the database of a valid archive with SQL and leaves the other entries alone, so a
  // rejection can come only from the changed schema.
  const withSchema = async (...changes: string[]) => {
    const path = appPath.temporaryFile();
    await bridge.call('file.write', path, files['database.sqlite']!);
    await bridge.call('sql.run', path, changes.map((sql) => Statement({ sql }))); // prettier-ignore
    await bridge.call('sql.copy', path, `${path}.copy`);
    return zipSync({ ...files, 'database.sqlite': (await bridge.call('file.read', `${path}.copy`))! });
  };
  // The recursion has no end and no row meets `id < 0`, so a query on this view would run on
  // without returning anything. It has the name and columns that a reader of the table expects.
  const endlessView = `CREATE VIEW scripts AS WITH RECURSIVE n(id) AS (SELECT 1 UNION ALL SELECT id + 1 FROM n)
    SELECT id, '' AS label, 0 AS last_update_time FROM n WHERE id < 0`;
  // Level 0 stores the entries uncompressed, so a text in them can be found and changed in place.
  // Byte 80 turns `proxies` into `Proxies`, which is still readable and differs only from the
  // checksum.
  const unpacked = Buffer.from(zipSync(files, { level: 0 }));
  // 50,000,000 zeros compress to a small archive. The profile comes first because `claiming`
  // changes the first entry: it declares 1,000 bytes, fewer than are unpacked, or 4,000,000,000,
  // which still fits into the 32-bit field.
  const bomb = zipSync({ 'profiles/1.yaml': new Uint8Array(50_000_000), ...settings });
  // Each case pairs an archive with the reason shown to the user. Cutting 30 bytes off the end
  // removes the 22-byte end record, while cutting them off the start keeps it but makes its
  // offsets wrong.
  const cases: Record<string, [archive: Uint8Array, reason: string]> = {
    'no archive': [strToU8('<html>Sign in</html>'), 'it is no ZIP archive, or its end is missing'],
    'cut off': [archive.slice(0, -30), 'it is no ZIP archive, or its end is missing'],
    'start missing': [archive.slice(30), 'it is damaged'],
    'a changed byte': [archive.with(200, archive[200]! ^ 1), 'it is damaged'],
    'a changed byte in a stored entry': [unpacked.with(unpacked.indexOf('proxies: []'), 80), 'it is damaged'],
    'settings of another program': [onlySettings({ rules: [], profiles: ['a'] }), 'it holds no settings'],
    'settings of another program, with a version': [onlySettings({ version: 1 }), 'it holds no settings'],
    'settings that are null': [onlySettings(null), 'it holds no settings'],
    'a backup inside an archive': [zipSync({ 'backup.zip': archive }, { level: 0 }), 'it holds no settings'],
    'larger than declared': [claiming(bomb, 1000), 'it is too large'],
    'over the size limit': [claiming(bomb, 4e9), 'it is too large'],
    'settings that are not an object': [
      zipSync({ ...files, 'config.json': strToU8('[]') }),
      'its content cannot be read',
    ],
    'a corrupt setting': [
      zipSync({ ...files, 'config.json': strToU8('{"version":1,"overrideDns":5}') }),
      'its content cannot be read',
    ],
    'an endless view': [await withSchema('DROP TABLE scripts', endlessView), 'its content cannot be read'],
    ...Object.fromEntries(
      await Promise.all(
        [
          'CREATE TRIGGER t AFTER DELETE ON rules BEGIN SELECT 1; END',
          'CREATE VIRTUAL TABLE t USING fts5(a)',
          'CREATE TABLE t (a, b GENERATED ALWAYS AS (a || a))',
          'CREATE TABLE t (a check (a || a))',
          'CREATE TABLE t (a DEFAULT (hex(zeroblob(9))))',
          'CREATE INDEX i ON rules (rule_target LIKE content)',
          'CREATE INDEX i ON rules (id) WHERE content LIKE content',
        ].map(async (sql) => [sql, [await withSchema(sql), 'its content cannot be read']] as const),
      ),
    ),
    'a corrupt database': [
      zipSync({ ...files, 'database.sqlite': new Uint8Array(5000).fill(7) }),
      'its content cannot be read',
    ],
  };
  const before = await snapshot();
  for (const [name, [invalid, reason]] of Object.entries(cases)) {
    // A restore that succeeds gives undefined, which fails the comparison below.
    const outcome = await restoreFrom(invalid, store).catch((error: Error) => error.message);
    // The name is part of both objects so that a failure shows which case it belongs to.
    expect({ name, outcome }).toEqual({ name, outcome: `Invalid backup file: ${reason}` });
    // Compared after each case, so a change is noticed at the archive that caused it.
    expect(await snapshot()).toEqual(before);
  }
});

test('the stored password is kept only if it belongs to the restored account', async () => {
  const archive = await makeArchive(await storeSampleData());
  // Restores over settings with the given address, the user name of the archive and a password of
  // their own. The archive has no password, so the result is either the present one or an empty
  // one.
  const passwordAfterRestore = async (uri: string) => {
    // The network name is not in the archive. It must still be there after a restore with `all`,
    // since the list belongs to the device.
    const own = Config({ davProps: DAVProps({ uri, user: 'ann', password: 'own' }), excludeSSIDs: ['Home'] });
    await preferences.saveConfig(own);
    const store = storeWith(own);
    await restoreFrom(archive, store);
    expect(store.get(configProvider).excludeSSIDs).toEqual(['Home']);
    return store.get(configProvider).davProps?.password;
  };
  expect(await passwordAfterRestore('https://dav.example')).toBe('own');
  expect(await passwordAfterRestore('https://other.example')).toBe('');
});

/** Runs the work on a disk that is full after `writes` writes. Returns the error message, or null on success. */
async function withRoomFor(writes: number, work: () => Promise<unknown>): Promise<string | null> {
  let written = 0;
  // With `writes` at 2, the first two writes succeed and the third is the first to fail.
  const disk = fillDisk(() => ++written > writes);
  try {
    await work();
    return null;
  } catch (error) {
    return (error as Error).message;
  } finally {
    // Freed on failure too, because the checks that follow need a working disk.
    disk.free();
  }
}

test('a backup that fills the disk reports it and leaves no files behind', async () => {
  const action = (await storeSampleData()).get(backupActionProvider);
  let room = 0;
  // Each round allows one more write, so the backup fails at each of its writes in turn. The loop
  // ends with the first backup that succeeds.
  for (let failure; (failure = await withRoomFor(room, () => action.backup())); room++) {
    expect({ room, failure }).toEqual({ room, failure: 'The disk is full' });
    expect(await bridge.call('file.list', appPath.temporary)).toEqual([]);
  }
  // Makes sure that the loop has tested several points of failure, and did not end because no
  // write was counted.
  expect(room).toBeGreaterThan(3);
});

test('a restore that fills the disk reports it and leaves either the old or the new state', async () => {
  const archive = await makeArchive(await storeSampleData());
  // Adds the current profile of the store to the stored data, so a restore that changes the disk
  // but not the running application is noticed.
  const inUse = async (store: Store) => ({
    ...(await stored()),
    current: store.get(configProvider).currentProfileId,
  });
  const newState = await inUse(storeWith(config));
  const outcomes = new Set<string>();
  for (let room = 0; ; room++) {
    // Set up again in each round, because the previous one may have left the new state.
    const store = await changeStoredData();
    const oldState = await inUse(store);
    await bridge.call('file.write', appPath.backup, archive);
    const failure = await withRoomFor(room, () => store.get(backupActionProvider).restore('all'));
    if (failure === null) break;
    // The count of profiles only selects which state to expect. The comparison below covers
    // everything, so a mixture of old and new fails either way.
    const state = await inUse(store);
    const isNew = state.profiles.length === 2;
    expect({ room, failure, state }).toEqual({
      room,
      failure: 'The disk is full',
      state: isNew ? newState : oldState,
    });
    // The folder with the unpacked archive must be gone after a failed restore as well.
    expect(await bridge.call('file.stat', appPath.restore)).toBeNull();
    outcomes.add(isNew ? 'new' : 'old');
  }
  // Both outcomes must occur, which shows that the disk filled up before the switch to the new
  // data in some rounds and after it in others.
  expect(outcomes.size).toBe(2);
});

test('a restore during which the host dies leaves either the old or the new state', async () => {
  const old = await storeSampleData();
  const archive = await makeArchive(old);
  // Taken from disk while the sample data is in place, as the state that a complete restore must
  // reproduce.
  const newState = await snapshot();

  /** Kills the host after `limit` calls. Returns the number of calls and the state after the next start. */
  const dieAfter = async (limit: number) => {
    const store = await changeStoredData();
    const oldState = await snapshot();
    await bridge.call('file.write', appPath.backup, archive);
    let calls = 0;
    let died = () => {};
    // Resolves once the host has been killed, so the test can wait for that and not just for the
    // restore.
    const dead = new Promise<void>((resolve) => (died = resolve));
    const Socket = socketFrom(host.address);
    class Mortal extends Socket {
      constructor(address: string) {
        super(address);
        this.addEventListener('error', () => {}); // the host is gone
      }
      override send(message: string) {
        super.send(message);
        // The message is sent before the host is killed, so the host may or may not have acted on
        // the last call. Both must lead to a valid state.
        if (++calls === limit) void host.kill().then(died);
      }
    }
    const disconnect = attachHost(host, Mortal);
    // A call that waits for a dead host may never settle, so the death ends the wait too. If the
    // restore fails first, the wait goes on until the host is gone.
    await Promise.race([dead, store.get(backupActionProvider).restore('all')]).catch(() => dead);
    disconnect();
    await host.kill();
    // Starts on the same folder, so it finds exactly what the killed host left on disk.
    host = await connectHost({ folder: host.folder });
    // Runs before the state is read, so that the comparison sees the data as the application would
    // after its next start.
    await migrationIfNeeded();
    return { calls, oldState, state: await snapshot() };
  };
  // No count equals `Infinity`, so this run completes the restore and gives the total number of
  // calls.
  const { calls } = await dieAfter(Infinity);
  const outcomes = new Set<string>();
  // Tries the end of the restore in steps of two. With 40 calls in total, the limits are 26, 28
  // and so on up to 40, which makes eight runs.
  for (let limit = calls - 14; limit <= calls; limit += 2) {
    const { state, oldState } = await dieAfter(limit);
    const isNew = state.profiles.length === 2;
    expect({ limit, state }).toEqual({ limit, state: isNew ? newState : oldState });
    outcomes.add(isNew ? 'new' : 'old');
  }
  // Shows that the tried range spans the switch: an early death keeps the old state, and a late
  // one gives the new state.
  expect(outcomes.size).toBe(2);
});
