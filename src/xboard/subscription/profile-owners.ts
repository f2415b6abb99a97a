/** The index that records which profile holds the subscription of which account. */
import { eq } from 'drizzle-orm';
import { sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { perHost } from '../../../bridge/client.ts';
import { appPath } from '../../common/app-path.ts';
import { int64Column } from '../../database/columns.ts';
import { deleteSqliteFile } from '../../database/delete-sqlite-file.ts';
import { upsert } from '../../database/rows.ts';
import { openSqliteFile } from '../../database/sqlite-file.ts';
import { xboardConfig } from '../config.ts';

const table = sqliteTable('xboard_profile_index_v1', {
  profileId: int64Column('profile_id').primaryKey(),
  flavorId: text('flavor_id').notNull(),
  owner: text('user_id_hash').notNull(),
});

const xboardDatabase = perHost(() => openSqliteFile(appPath.profileIndex, { version: 1, tables: [table] }));

export const profileOwners = {
  /** Replaces a file that cannot be read by an empty one. */
  async reset(): Promise<void> {
    await xboardDatabase().close();
    await deleteSqliteFile(appPath.profileIndex);
  },

  /** The rows of every flavour, by ascending profile id. */
  all() {
    const file = xboardDatabase();
    return file.query(file.select().from(table).orderBy(table.profileId), (rows) => rows);
  },

  put: (profileId: bigint, owner: string) =>
    xboardDatabase().atomic([upsert(table, [{ profileId, flavorId: xboardConfig().flavorId, owner }])]),

  delete(profileId: bigint) {
    const file = xboardDatabase();
    return file.atomic([file.delete(table).where(eq(table.profileId, profileId))]);
  },
};
