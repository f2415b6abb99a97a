/** Stored rules, and the links that put them into profiles. */
import {
  and,
  asc,
  count,
  desc,
  eq,
  getTableColumns,
  inArray,
  isNull,
  notInArray,
  or,
  sql,
  type SQL,
} from 'drizzle-orm';
import { alias } from 'drizzle-orm/sqlite-core';
import { snowflake } from '../common/ids.ts';
import { firstKeys } from '../common/order-keys.ts';
import { ProfileRuleLink, type RuleScene } from '../models/overwrite.ts';
import { Rule } from '../models/rule.ts';
import { database, type ProfileDatabase } from './database.ts';
import { isAmong, upsert } from './rows.ts';
import { manyRows, type Change, type StoredQuery } from './sqlite-file.ts';
import { profileRuleLinksTable as links, rulesTable } from './tables.ts';

/** Identifies one of a profile's rule lists. Where it is nullable, null means the global list. */
export interface RuleList {
  profileId: bigint;
  scene: RuleScene;
}

export class RulesDao {
  constructor(private readonly database: () => ProfileDatabase) {}

  globalRules = () => this.rules(null);
  addedRules = (profileId: bigint) => this.rules({ profileId, scene: 'added' });
  customRules = (profileId: bigint) => this.rules({ profileId, scene: 'custom' });

  /** The rules of one list, in its order. */
  rules(list: RuleList | null): StoredQuery<Rule[]> {
    return this.#linkedRules(isIn(list), asc(links.order), asc(links.ruleId));
  }

  /** The rules added to a "standard" profile: its enabled global rules, then its added rules. */
  effectiveRules(profileId: bigint): StoredQuery<Rule[]> {
    const disabled = this.database()
      .select({ id: links.ruleId })
      .from(links)
      .where(isIn({ profileId, scene: 'disabled' }));
    return this.#linkedRules(
      and(
        or(isNull(links.profileId), isIn({ profileId, scene: 'added' })),
        notInArray(links.ruleId, disabled),
      ),
      sql`${links.profileId} is null desc`,
      desc(links.order),
      desc(links.ruleId),
    );
  }

  /** The global rules that are disabled for the profile. */
  disabledRuleIds(profileId: bigint): StoredQuery<bigint[]> {
    const file = this.database();
    const select = file
      .select({ id: links.ruleId })
      .from(links)
      .where(isIn({ profileId, scene: 'disabled' }))
      .orderBy(links.ruleId);
    return file.query(select, (rows) => rows.map(({ id }) => id));
  }

  customRulesCount(profileId: bigint): StoredQuery<number> {
    const file = this.database();
    const select = file
      .select({ count: count() })
      .from(links)
      .innerJoin(rulesTable, eq(links.ruleId, rulesTable.id))
      .where(isIn({ profileId, scene: 'custom' }));
    return file.query(select, ([row]) => row?.count ?? 0);
  }

  /** Every stored rule, without order keys. */
  allRules(): StoredQuery<Rule[]> {
    const file = this.database();
    return file.query(file.select().from(rulesTable), (rows) => rows.map((row) => Rule(row)));
  }

  allLinks(): StoredQuery<ProfileRuleLink[]> {
    const file = this.database();
    const select = file.select().from(links).orderBy(asc(links.order), asc(links.ruleId));
    return file.query(select, (rows) => rows.map((row) => ProfileRuleLink(row)));
  }

  /** Stores a rule, and the order keys of the `placed` rules in the list. */
  putRule(rule: Rule, list: RuleList | null, placed: readonly Rule[] = [rule]): Promise<void> {
    return this.database().atomic([upsert(rulesTable, [rule]), linkAll(placed, list)]);
  }

  setOrder(rules: readonly Rule[], list: RuleList | null): Promise<void> {
    return this.database().atomic([linkAll(rules, list)]);
  }

  /** Also removes them from every list. */
  deleteRules(ids: readonly bigint[]): Promise<void> {
    const file = this.database();
    return file.atomic([file.delete(rulesTable).where(isAmong(rulesTable.id, ids))]);
  }

  /** Disables a global rule for one profile. */
  putDisabledLink(profileId: bigint, ruleId: bigint): Promise<void> {
    return this.database().atomic([
      upsert(links, [linkRow(ProfileRuleLink({ profileId, ruleId, scene: 'disabled' }))]),
    ]);
  }

  deleteDisabledLink(profileId: bigint, ruleId: bigint): Promise<void> {
    const file = this.database();
    const link = and(isIn({ profileId, scene: 'disabled' }), eq(links.ruleId, ruleId));
    return file.atomic([file.delete(links).where(link)]);
  }

  /** The statement that points the profile's custom rules at a proxy group's new name. */
  renamingTarget(profileId: bigint, name: string, oldName: string): Change {
    const file = this.database();
    const custom = file
      .select({ id: links.ruleId })
      .from(links)
      .where(isIn({ profileId, scene: 'custom' }));
    return file
      .update(rulesTable)
      .set({ ruleTarget: name })
      .where(and(eq(rulesTable.ruleTarget, oldName), inArray(rulesTable.id, custom)));
  }

  /**
   * Replaces the profile's custom rules, keeping the given order, in one transaction with `others`. Sending a long list
   * in one message would freeze the UI, so it is staged in a temporary table in chunks.
   */
  async replaceCustomRules(
    profileId: bigint,
    rules: readonly Rule[],
    others: readonly Change[],
  ): Promise<void> {
    const file = this.database();
    const waiting = `waiting_${snowflake.nextId()}`;
    const keys = firstKeys(rules.length);
    const drop = plain(`drop table ${waiting}`);
    await file.atomic([
      plain(`create temp table ${waiting} as select * from rules where false`),
      plain(`create unique index ${waiting}_id on ${waiting} (id)`),
    ]);
    try {
      for (let at = 0; at < rules.length; at += manyRows)
        await file.atomic([upsert(alias(rulesTable, waiting), rules.slice(at, at + manyRows))]);
      await file.atomic([...others, ...this.#fromStaging(waiting, keys, profileId), drop]);
    } catch (error) {
      file.atomic([drop]).catch(() => {}); // it may have been dropped with the connection
      throw error;
    }
  }

  /** The statements that copy the staged rules into place. Rules left without a link are deleted. */
  #fromStaging(waiting: string, keys: readonly string[], profileId: bigint): Change[] {
    const file = this.database();
    const linked = file.select({ id: links.ruleId }).from(links);
    const names = Object.values(getTableColumns(rulesTable)).map(({ name }) => name);
    const replace = names.filter((name) => name !== 'id').map((name) => `${name} = excluded.${name}`);
    return [
      plain(
        `insert into "rules" (${names.join()}) select ${names.join()} from ${waiting} where true
          on conflict (id) do update set ${replace.join()}`,
      ),
      file.delete(links).where(isIn({ profileId, scene: 'custom' })),
      // Must produce the same rows as `linkRow`.
      plain(
        `insert into "profile_rule_mapping" (id, profile_id, rule_id, scene, "order")
          select ? || '_' || rule.id || '_custom', ?, rule.id, 'custom', place.value
          from json_each(?) place join ${waiting} rule on rule.rowid = place.key + 1`,
        String(profileId),
        profileId,
        JSON.stringify(keys),
      ),
      file.delete(rulesTable).where(notInArray(rulesTable.id, linked)),
    ];
  }

  #linkedRules(condition: SQL | undefined, ...order: SQL[]): StoredQuery<Rule[]> {
    const file = this.database();
    const select = () =>
      file
        .select({ ...getTableColumns(rulesTable), order: links.order })
        .from(rulesTable)
        .innerJoin(links, eq(links.ruleId, rulesTable.id))
        .where(condition)
        .orderBy(...order);
    return file.longQuery(select, (rows) => rows.map((row) => Rule(row)));
  }
}

const plain = (text: string, ...params: unknown[]): Change => ({ toSQL: () => ({ sql: text, params }) });

const isIn = (list: RuleList | null): SQL | undefined =>
  list ? and(eq(links.profileId, list.profileId), eq(links.scene, list.scene)) : isNull(links.profileId);

const linkAll = (rules: readonly Rule[], list: RuleList | null): Change =>
  upsert(
    links,
    rules.map(({ id, order }) => linkRow(ProfileRuleLink({ ...list, ruleId: id, order }))),
  );

/** Adds the link's primary key, so that writing the same link again replaces it. */
export const linkRow = (link: ProfileRuleLink) => ({
  ...link,
  id: [link.profileId, link.ruleId, link.scene].filter((part) => part !== null).join('_'),
});

export const rulesDao = new RulesDao(database);
