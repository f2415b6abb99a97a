/** The profile database. */
import { perHost } from '../../bridge/client.ts';
import { appPath } from '../common/app-path.ts';
import { openSqliteFile, type SqliteFile } from './sqlite-file.ts';
import { allTables, indexes } from './tables.ts';
import { upgradeSchema } from './upgrade.ts';

export type ProfileDatabase = SqliteFile;

/** Also used for the database of a backup. */
export const openDatabase = (path: string): ProfileDatabase =>
  openSqliteFile(path, {
    version: 2,
    tables: allTables,
    indexes,
    upgrade: upgradeSchema,
  });

/**
 * The app's own database, reached by calling database(). The path is looked up inside the
 * callback, so it is read when the database is opened and not kept here.
 */
export const database = perHost(() => openDatabase(appPath.database));
