/** Stored profiles. */
import { asc, eq, sql } from 'drizzle-orm';
import { Profile } from '../models/profile.ts';
import { database, type ProfileDatabase } from './database.ts';
import { putAllAndPrune, upsert } from './rows.ts';
import type { Change, StoredQuery } from './sqlite-file.ts';
import { profilesTable } from './tables.ts';

export class ProfilesDao {
  constructor(private readonly database: () => ProfileDatabase) {}

  /** In the user's order; profiles without an order come last. */
  all(): StoredQuery<Profile[]> {
    const file = this.database();
    const { id, order } = profilesTable;
    const select = file
      .select()
      .from(profilesTable)
      .orderBy(sql`${order} nulls last`, asc(id));
    return file.query(select, (rows) => rows.map((row) => Profile(row)));
  }

  put(...profiles: Profile[]): Promise<void> {
    return this.database().atomic([upsert(profilesTable, profiles)]);
  }

  delete(id: bigint): Promise<void> {
    const file = this.database();
    return file.atomic([file.delete(profilesTable).where(eq(profilesTable.id, id))]);
  }

  /** Replaces all profiles, keeping the given order. */
  replaceAll(profiles: readonly Profile[]): Promise<void> {
    return this.database().atomic(this.replacing(profiles));
  }

  /** The statements of `replaceAll`, for use in a larger transaction. */
  replacing(profiles: readonly Profile[]): Change[] {
    const inOrder = profiles.map((profile, order) => ({ ...profile, order }));
    return putAllAndPrune(this.database(), profilesTable, inOrder);
  }
}

export const profilesDao = new ProfilesDao(database);
