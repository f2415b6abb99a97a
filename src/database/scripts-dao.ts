/** Stored override scripts, without their source. */
import { eq } from 'drizzle-orm';
import { Script } from '../models/overwrite.ts';
import { database, type ProfileDatabase } from './database.ts';
import { upsert } from './rows.ts';
import type { StoredQuery } from './sqlite-file.ts';
import { scriptsTable } from './tables.ts';

/**
 * Reads and writes the script records by id; the source text is in a file that script-text.ts
 * handles. `saveScript` returns a record with a new update time, which is stored only once it is
 * passed to `put`.
 */
export class ScriptsDao {
  constructor(private readonly database: () => ProfileDatabase) {}

  all(): StoredQuery<Script[]> {
    const file = this.database();
    return file.query(file.select().from(scriptsTable), (rows) => rows.map((row) => Script(row)));
  }

  one(id: bigint): StoredQuery<Script | null> {
    const file = this.database();
    const select = file.select().from(scriptsTable).where(eq(scriptsTable.id, id));
    // The id is the primary key, so there is at most one row; null means no such script.
    return file.query(select, ([row]) => (row ? Script(row) : null));
  }

  put(script: Script): Promise<void> {
    return this.database().atomic([upsert(scriptsTable, [script])]);
  }

  /**
   * Deletes only the record: the source file is not touched, and profiles may still hold the id in
   * `scriptId`.
   */
  delete(id: bigint): Promise<void> {
    const file = this.database();
    return file.atomic([file.delete(scriptsTable).where(eq(scriptsTable.id, id))]);
  }
}

export const scriptsDao = new ScriptsDao(database);
