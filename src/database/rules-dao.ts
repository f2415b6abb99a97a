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
import { ProfileRuleLink, type RuleScene } from '../models/overwrite.ts';
import { Rule } from '../models/rule.ts';
import { database, type ProfileDatabase } from './database.ts';
import { isAmong, numbered, upsert } from './rows.ts';
import type { Change, StoredQuery } from './sqlite-file.ts';
import { profileRuleLinksTable as links, rulesTable } from './tables.ts';

/** One of the lists that rules stand in: a profile's, or without a profile the global one. */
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

  /** What a profile of the type "standard" adds to its own: the global rules that it leaves on, then its added ones. */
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

  /** The global rules that are switched off for the profile. */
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

  /** Every stored rule, without its places. */
  allRules(): StoredQuery<Rule[]> {
    const file = this.database();
    return file.query(file.select().from(rulesTable), (rows) => rows.map((row) => Rule(row)));
  }

  allLinks(): StoredQuery<ProfileRuleLink[]> {
    const file = this.database();
    const select = file.select().from(links).orderBy(asc(links.order));
    return file.query(select, (rows) => rows.map((row) => ProfileRuleLink(row)));
  }

  /** Stores a rule, and the places that it and others have in the list by their order keys. */
  putRule(rule: Rule, list: RuleList | null, placed: readonly Rule[] = [rule]): Promise<void> {
    return this.database().atomic([upsert(rulesTable, [rule]), linkAll(placed, list)]);
  }

  setOrder(rules: readonly Rule[], list: RuleList | null): Promise<void> {
    return this.database().atomic([linkAll(rules, list)]);
  }

  /** They disappear from every list. */
  deleteRules(ids: readonly bigint[]): Promise<void> {
    const file = this.database();
    return file.atomic([file.delete(rulesTable).where(isAmong(rulesTable.id, ids))]);
  }

  /** Switches a global rule off for one profile. */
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

  /** Lets the profile's custom rules follow a proxy group to its new name. */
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

  /** Makes these, in this order, the profile's only custom rules. Rules that are in no list any more are deleted. */
  replacingCustomRules(profileId: bigint, rules: readonly Rule[]): Change[] {
    const file = this.database();
    const list: RuleList = { profileId, scene: 'custom' };
    const linked = file.select({ id: links.ruleId }).from(links);
    return [
      upsert(rulesTable, rules),
      file.delete(links).where(isIn(list)),
      linkAll(numbered(rules), list),
      file.delete(rulesTable).where(notInArray(rulesTable.id, linked)),
    ];
  }

  #linkedRules(condition: SQL | undefined, ...order: SQL[]): StoredQuery<Rule[]> {
    const file = this.database();
    const select = file
      .select({ ...getTableColumns(rulesTable), order: links.order })
      .from(rulesTable)
      .innerJoin(links, eq(links.ruleId, rulesTable.id))
      .where(condition)
      .orderBy(...order);
    return file.query(select, (rows) => rows.map((row) => Rule(row)));
  }
}

const isIn = (list: RuleList | null): SQL | undefined =>
  list ? and(eq(links.profileId, list.profileId), eq(links.scene, list.scene)) : isNull(links.profileId);

const linkAll = (rules: readonly Rule[], list: RuleList | null): Change =>
  upsert(
    links,
    rules.map(({ id, order }) => linkRow(ProfileRuleLink({ ...list, ruleId: id, order }))),
  );

/** A link with its key, by which writing it again replaces it. */
export const linkRow = (link: ProfileRuleLink) => ({
  ...link,
  id: [link.profileId, link.ruleId, link.scene].filter((part) => part !== null).join('_'),
});

export const rulesDao = new RulesDao(database);
