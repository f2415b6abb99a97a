/** URLs of recently used icons. */
import { desc, eq, notInArray, sql } from 'drizzle-orm';
import { database } from './database.ts';
import { upsert } from './rows.ts';
import type { StoredQuery } from './sqlite-file.ts';
import { iconRecordsTable } from './tables.ts';

const { lastAccessed, url } = iconRecordsTable;
const maxRecords = 1000;

export const iconRecordsDao = {
  /** URLs that contain the string, most recent first. */
  urlLike(text: string): StoredQuery<string[]> {
    const file = database();
    const select = file
      .select({ url })
      .from(iconRecordsTable)
      .where(sql`${url} like ${`%${text}%`}`)
      .orderBy(desc(lastAccessed));
    return file.query(select, (rows) => rows.map((row) => row.url));
  },

  has(iconUrl: string): StoredQuery<boolean> {
    const file = database();
    const select = file.select({ url }).from(iconRecordsTable).where(eq(url, iconUrl));
    return file.query(select, (rows) => rows.length > 0);
  },

  /** Marks the icon as used now, and deletes the oldest records beyond the limit. */
  touchIcon(iconUrl: string): Promise<void> {
    const file = database();
    const kept = file.select({ url }).from(iconRecordsTable).orderBy(desc(lastAccessed)).limit(maxRecords);
    return file.atomic([
      upsert(iconRecordsTable, [{ url: iconUrl, lastAccessed: Date.now() }]),
      file.delete(iconRecordsTable).where(notInArray(url, kept)),
    ]);
  },
};
