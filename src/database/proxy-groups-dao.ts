/** Stored proxy groups that the user made for a profile. */
import { and, count, eq, sql, type SQL } from 'drizzle-orm';
import { ProxyGroup } from '../models/proxy-group.ts';
import { database, type ProfileDatabase } from './database.ts';
import { RulesDao } from './rules-dao.ts';
import { numbered, upsert } from './rows.ts';
import type { Change, StoredQuery } from './sqlite-file.ts';
import { proxyGroupsTable } from './tables.ts';

/**
 * Reads build a select that is sent only when the result is awaited or watched; writes go through
 * `atomic`, so each call is one transaction, after which watched group queries rerun. Groups are
 * stored by id, while names matter for deletion and for the rules that target them. `replacing`
 * only returns statements, for the caller to run in its own transaction.
 */
const { name, order, profileId: owner } = proxyGroupsTable;

export class ProxyGroupsDao {
  constructor(private readonly database: () => ProfileDatabase) {}

  groups = (profileId: bigint) => this.#inOrder(eq(owner, profileId));
  /** The groups of all profiles. */
  all = () => this.#inOrder();

  /**
   * Without a condition the filter is omitted and groups of all profiles are mixed. Groups without
   * an order key come last, and the id settles ties.
   */
  #inOrder(condition?: SQL): StoredQuery<ProxyGroup[]> {
    const file = this.database();
    const select = file
      .select()
      .from(proxyGroupsTable)
      .where(condition)
      .orderBy(sql`${order} nulls last`, proxyGroupsTable.id);
    return file.query(select, (rows) => rows.map((row) => ProxyGroup(row)));
  }

  groupsCount(profileId: bigint): StoredQuery<number> {
    const file = this.database();
    const select = file.select({ count: count() }).from(proxyGroupsTable).where(eq(owner, profileId));
    return file.query(select, ([row]) => row?.count ?? 0);
  }

  /**
   * A group whose id exists is overwritten, even if its name changed. An empty list writes
   * nothing.
   */
  put(profileId: bigint, ...groups: ProxyGroup[]): Promise<void> {
    return this.database().atomic([upsert(proxyGroupsTable, groups.map(ownedBy(profileId)))]);
  }

  /** Stores the groups changed by a rename, and updates the profile's custom rules that target the old name. */
  putRenamed(
    profileId: bigint,
    groups: readonly ProxyGroup[],
    newName: string,
    oldName: string,
  ): Promise<void> {
    // One transaction, so the custom rules and the groups change names together or not at all.
    return this.database().atomic([
      new RulesDao(this.database).renamingTarget(profileId, newName, oldName),
      upsert(proxyGroupsTable, groups.map(ownedBy(profileId))),
    ]);
  }

  delete(profileId: bigint, groupName: string): Promise<void> {
    const file = this.database();
    return file.atomic([file.delete(proxyGroupsTable).where(and(eq(owner, profileId), eq(name, groupName)))]);
  }

  /** The statements that replace the profile's groups, keeping the given order. */
  replacing(profileId: bigint, groups: readonly ProxyGroup[]): Change[] {
    // The delete must come first, or it would also remove the new rows. An empty list leaves the
    // profile without groups.
    const file = this.database();
    return [
      file.delete(proxyGroupsTable).where(eq(owner, profileId)),
      upsert(proxyGroupsTable, numbered(groups).map(ownedBy(profileId))),
    ];
  }
}

/**
 * The given id wins over the group's own: a group with `profileId` 3 passed for profile 7 is
 * stored under 7.
 */
const ownedBy =
  (profileId: bigint) =>
  (group: ProxyGroup): ProxyGroup => ({ ...group, profileId });

export const proxyGroupsDao = new ProxyGroupsDao(database);
