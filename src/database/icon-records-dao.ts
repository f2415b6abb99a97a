/** Addresses of the icons that were used lately. */
import { desc, eq, notInArray, sql } from 'drizzle-orm';
import { database } from './database.ts';
import { upsert } from './rows.ts';
import type { StoredQuery } from './sqlite-file.ts';
import { iconRecordsTable } from './tables.ts';

const { lastAccessed, url } = iconRecordsTable;
const most = 1000;

export const iconRecordsDao = {
  /** Addresses that contain the text, the latest first. */
  urlLike(text: string): StoredQuery<string[]> {
    const file = database();
    const select = file
      .select({ url })
      .from(iconRecordsTable)
      .where(sql`${url} like ${`%${text}%`}`)
      .orderBy(desc(lastAccessed));
    return file.query(select, (rows) => rows.map((row) => row.url));
  },

  has(address: string): StoredQuery<boolean> {
    const file = database();
    const select = file.select({ url }).from(iconRecordsTable).where(eq(url, address));
    return file.query(select, (rows) => rows.length > 0);
  },

  /** Remembers that the icon was used now, and forgets the oldest. */
  touchIcon(address: string): Promise<void> {
    const file = database();
    const kept = file.select({ url }).from(iconRecordsTable).orderBy(desc(lastAccessed)).limit(most);
    return file.atomic([
      upsert(iconRecordsTable, [{ url: address, lastAccessed: Date.now() }]),
      file.delete(iconRecordsTable).where(notInArray(url, kept)),
    ]);
  },
};
