/** The tables of the profile database. Existing installations and backups use the same schema, so it is fixed. */
import { integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { list, map, set, text as textKind } from '../../values/record.ts';
import { OverwriteType, RuleScene } from '../models/overwrite.ts';
import { SubscriptionInfo } from '../models/profile.ts';
import { GroupType, parseGroupType } from '../models/proxies.ts';
import { AnyRuleAction } from '../models/rule.ts';
import { choiceColumn, int64Column, jsonColumn, millisecondsColumn, secondsColumn } from './columns.ts';

/**
 * Each definition pairs a model's fields with column names and with the conversions between stored
 * and model values. The DAOs build their queries from these, and `upsert` takes the column names,
 * the primary key and the conversions from them, so a table written that way needs a single-column
 * key. Links and groups refer to their profile, and links also to their rule, with cascading
 * deletes.
 */
const boolColumn = (name: string) => integer(name, { mode: 'boolean' });
const names = jsonColumn(list(textKind));

/**
 * `scriptId` is a plain number without a foreign key, so the database does not check that the
 * script exists. `order` is a position counted from 0 by `replacing`, unlike the text order keys
 * of links and groups; null sorts last.
 */
export const profilesTable = sqliteTable('profiles', {
  id: int64Column('id').primaryKey(),
  label: text('label').notNull(),
  currentGroupName: text('current_group_name'),
  url: text('url').notNull(),
  lastUpdateDate: secondsColumn('last_update_date'),
  overwriteType: choiceColumn(OverwriteType)('overwrite_type').notNull(),
  scriptId: int64Column('script_id'),
  autoUpdateDuration: millisecondsColumn('auto_update_duration_millis').notNull(),
  subscriptionInfo: jsonColumn(SubscriptionInfo)('subscription_info'),
  autoUpdate: boolColumn('auto_update').notNull(),
  selectedMap: jsonColumn(map(textKind))('selected_map').notNull(),
  unfoldSet: jsonColumn(set(textKind))('unfold_set').notNull(),
  /** The position in the list. */
  order: integer('order'),
});

export const scriptsTable = sqliteTable('scripts', {
  id: int64Column('id').primaryKey(),
  label: text('label').notNull(),
  lastUpdateTime: secondsColumn('last_update_time').notNull(),
});

/**
 * A rule holds neither its profile nor its position; both are in its links, so one rule can be in
 * several lists. `#fromStaging` in rules-dao.ts writes these column names into SQL unquoted, so a
 * column named after a keyword, such as "order", would break it.
 */
export const rulesTable = sqliteTable('rules', {
  id: int64Column('id').primaryKey(),
  /** Also holds keywords that the app does not know. */
  ruleAction: choiceColumn(AnyRuleAction)('rule_action').notNull(),
  content: text('content'),
  ruleTarget: text('rule_target'),
  ruleProvider: text('rule_provider'),
  subRule: text('sub_rule'),
  noResolve: boolColumn('no_resolve').notNull().default(false),
  src: boolColumn('src').notNull().default(false),
});

/**
 * A null `profileId` marks a global rule. For example, disabling global rule 9 for profile 5 adds
 * the link "5_9_disabled" beside the global one, which stays in place for the other profiles.
 */
export const profileRuleLinksTable = sqliteTable('profile_rule_mapping', {
  /** Built from the next three columns, so that a rule has at most one link per list. */
  id: text('id').primaryKey(),
  profileId: int64Column('profile_id').references(() => profilesTable.id, { onDelete: 'cascade' }),
  ruleId: int64Column('rule_id')
    .notNull()
    .references(() => rulesTable.id, { onDelete: 'cascade' }),
  scene: choiceColumn(RuleScene)('scene'),
  order: text('order'),
});

/**
 * Nothing here makes names unique within a profile; only the id is. `order` holds a text key that
 * sorts as a string.
 */
export const proxyGroupsTable = sqliteTable('proxy_groups', {
  id: int64Column('id').primaryKey(),
  profileId: int64Column('profile_id').references(() => profilesTable.id, { onDelete: 'cascade' }),
  name: text('name').notNull(),
  type: choiceColumn({ read: parseGroupType, write: GroupType.write })('type').notNull(),
  proxies: names('proxies'),
  use: names('use'),
  url: text('url'),
  interval: integer('interval'),
  timeout: integer('timeout'),
  maxFailedTimes: integer('max_failed_times'),
  lazy: boolColumn('lazy'),
  disableUDP: boolColumn('disable_u_d_p'),
  filter: text('filter'),
  excludeFilter: text('exclude_filter'),
  excludeType: text('exclude_type'),
  expectedStatus: text('expected_status'),
  includeAll: boolColumn('include_all'),
  includeAllProxies: boolColumn('include_all_proxies'),
  includeAllProviders: boolColumn('include_all_providers'),
  hidden: boolColumn('hidden'),
  icon: text('icon'),
  order: text('order'),
});

/**
 * With the URL as key, using an icon again updates its time instead of adding a row.
 */
export const iconRecordsTable = sqliteTable('icon_records', {
  url: text('url').primaryKey(),
  /** Milliseconds since 1970. */
  lastAccessed: integer('last_accessed').notNull(),
});

export const allTables = [
  profilesTable,
  scriptsTable,
  rulesTable,
  profileRuleLinksTable,
  proxyGroupsTable,
  iconRecordsTable,
];

/**
 * `changesFrom` runs a schema's index statements even on files of the current version, hence IF
 * NOT EXISTS. The column order follows the queries: a rule list is found by profile and scene,
 * then read in order. The last index holds both columns that `touchIcon` needs to find the most
 * recent URLs.
 */
export const indexes = [
  'CREATE INDEX IF NOT EXISTS idx_rule_target ON rules (rule_target)',
  'CREATE INDEX IF NOT EXISTS idx_profile_scene_order ON profile_rule_mapping (profile_id, scene, "order")',
  'CREATE INDEX IF NOT EXISTS idx_profile_name_order ON proxy_groups (profile_id, name, "order")',
  // Without it, each rule deletion scans all links.
  'CREATE INDEX IF NOT EXISTS idx_linked_rule ON profile_rule_mapping (rule_id)',
  'CREATE INDEX IF NOT EXISTS last_accessed_url ON icon_records (last_accessed, url)',
];
