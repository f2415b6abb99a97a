/** Unpacks a backup archive and returns its content, without changing the app's data. */
import { bridge } from '../../../bridge/client.ts';
import { BridgeError, Statement } from '../../../bridge/contract.ts';
import { parseJson } from '../../../values/exact-json.ts';
import { json, map } from '../../../values/record.ts';
import { appPath } from '../../common/app-path.ts';
import { openDatabase } from '../../database/database.ts';
import { ProfilesDao } from '../../database/profiles-dao.ts';
import { ProxyGroupsDao } from '../../database/proxy-groups-dao.ts';
import { RulesDao } from '../../database/rules-dao.ts';
import { ScriptsDao } from '../../database/scripts-dao.ts';
import { Config } from '../../models/settings.ts';
import { MigrationData } from '../../models/task-data.ts';
import { isOldLayout } from '../migration/layout.ts';
import { oldToNow } from '../migration/old-to-now.ts';
import {
  BadArchive,
  databaseEntry,
  largestBackup,
  largestSettings,
  settingsEntry,
  type ArchiveProblem,
} from './archive-format.ts';
import { isPlainSchema } from './plain-schema.ts';
import { readEntries, unpack } from './zip-reader.ts';

/**
 * The parsed settings file as plain key-value pairs; no model has checked the values yet.
 */
type Settings = Readonly<Record<string, unknown>>;

/** Leaves the files in the restore folder. A bad archive is returned as a value: worker errors lose their class. */
export async function restore(): Promise<{ data: MigrationData } | { problem: ArchiveProblem }> {
  // Unpacking must finish before reading, since readAll works on the files in the restore folder
  // and not on the archive. Only a BadArchive becomes a value; a lost host, for example, is still
  // thrown.
  try {
    await unpackAll();
    return { data: await readAll() };
  } catch (error) {
    if (error instanceof BadArchive) return { problem: error.problem };
    throw error;
  }
}

/**
 * Whole names must match: "profiles/1.yaml" passes, "profiles/a/1.yaml" does not. A "plan.json" in
 * an archive is ignored too, which matters because finishRestore takes that file in the restore
 * folder as a restore to carry out.
 */
const isOurs = (name: string) =>
  name === settingsEntry ||
  name === databaseEntry ||
  /^(profiles\/[^/]+\.yaml|scripts\/[^/]+\.js)$/.test(name);

async function unpackAll(): Promise<void> {
  // Clears what an earlier attempt left, so that its files cannot mix with those of this archive.
  await bridge.call('file.delete', appPath.restore);
  const all = await readEntries(appPath.backup);
  // With duplicate names the last entry wins, so each target is written once and the size below
  // counts it once.
  const entries = new Map(all.filter(({ name }) => isOurs(name)).map((entry) => [entry.name, entry]));
  const settings = entries.get(settingsEntry);
  if (!settings) throw new BadArchive('noSettings');
  // These are the sizes that the archive declares. Checking them before unpacking is enough
  // because unpack stops an entry that grows beyond its declared size.
  const size = [...entries.values()].reduce((sum, entry) => sum + entry.size, 0);
  if (size > largestBackup || settings.size > largestSettings) throw new BadArchive('tooLarge');
  for (const [name, entry] of entries) await unpack(appPath.backup, entry, `${appPath.restore}/${name}`);
}

async function readAll(): Promise<MigrationData> {
  const settings = await readSettings();
  // The settings are read first because they decide which layout the rest is read as.
  const data = await readData(settings);
  // Many programs have a config.json. Restoring theirs would reset everything.
  if (data.profiles.length === 0 && !hasOwnKey(settings ?? {})) throw new BadArchive('noSettings');
  return data;
}

/** Keys of the old layout. Its "profiles", "rules" and "scripts" are too common elsewhere to count. */
const oldKeys = ['appSetting', 'proxiesStyle', 'isAccessControl', 'scriptProps'];

/**
 * One key of either layout is enough. Null settings arrive here as an empty object and never pass,
 * so such an archive needs at least one profile.
 */
const hasOwnKey = (settings: Settings) =>
  [...Object.keys(Config()), ...oldKeys].some((key) => key in settings);

async function readData(settings: Settings | null): Promise<MigrationData> {
  // Source and target are the same folder, so converted files end up where putInPlace later moves
  // them from.
  if (settings && isOldLayout(settings))
    return oldToNow({ settings, source: appPath.restore, target: appPath.restore });
  const path = `${appPath.restore}/${databaseEntry}`;
  // The database is optional. Without it the spread adds nothing, and MigrationData gets the
  // settings alone.
  const hasDatabase = await bridge.call('file.stat', path);
  return MigrationData({ configMap: settings, ...(hasDatabase && (await readDatabase(path))) });
}

async function readSettings(): Promise<Settings | null> {
  const text = await bridge.call('file.readText', `${appPath.restore}/${settingsEntry}`);
  try {
    // Some editors write a byte order mark.
    const settings = parseJson((text ?? '').replace(/^\uFEFF/, ''));
    return settings === null ? null : Object.fromEntries(map(json).read(settings));
  } catch {
    throw new BadArchive('unreadable');
  }
}

async function readDatabase(path: string) {
  const file = openDatabase(path);
  const database = () => file;
  const rules = new RulesDao(database);
  try {
    // The schema is checked before any DAO reads a table, because a query could already run SQL
    // that the archive brought along. Indexes that SQLite creates by itself have no SQL text and
    // are left out.
    const [schema = []] = await bridge.call('sql.run', path, [
      Statement({ sql: 'SELECT sql FROM sqlite_master WHERE sql IS NOT NULL' }),
    ]);
    if (!schema.every(([sql]) => isPlainSchema(String(sql)))) throw new BadArchive('unreadable');
    const [profiles, scripts, allRules, links, proxyGroups] = await Promise.all([
      new ProfilesDao(database).all(),
      new ScriptsDao(database).all(),
      rules.allRules(),
      rules.allLinks(),
      new ProxyGroupsDao(database).all(),
    ]);
    return { profiles, scripts, rules: allRules, links, proxyGroups };
  } catch (error) {
    // A lost host or a full disk says nothing about the archive, so these errors keep their
    // identity. Any other failure here means that the content cannot be read.
    if (error instanceof BridgeError && /^(lost|no-space)$/.test(error.code)) throw error;
    throw new BadArchive('unreadable');
  } finally {
    await file.close();
  }
}
