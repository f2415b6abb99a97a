/*
 * Opens hand-written database files in the version 1 layout and checks what the DAOs return once
 * the upgrade has run. Each test first shapes the file with `writeVersionOne`; the first DAO call
 * after that opens the file and triggers the upgrade. Extra SQL passed to the helper leaves the
 * file converted, half converted, newer or slow to upgrade. The file lies in the folder of the
 * current `host`, so it has to be written after `beforeEach` and before any query.
 */
import { DatabaseSync } from '@photostructure/sqlite';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { connectHost, type TestHost } from '../../testing/start-host.ts';
import { ruleLine } from '../models/rule-line.ts';
import { Rule } from '../models/rule.ts';
import { createTable } from './create-table.ts';
import { profilesDao } from './profiles-dao.ts';
import { proxyGroupsDao } from './proxy-groups-dao.ts';
import { rulesDao } from './rules-dao.ts';
import { iconRecordsTable, proxyGroupsTable } from './tables.ts';

let host: TestHost;
beforeEach(async () => void (host = await connectHost()));
// Reads `host` when the hook runs, so a test that replaces the host gets the replacement stopped
// here.
afterEach(() => host.stop());

/**
 * A function, because `host` is assigned only when `beforeEach` runs.
 */
const path = () => join(host.folder, 'home/database.sqlite');

/** Writes a version 1 file, with the orphaned rows left by installations that never cascade deletes. */
function writeVersionOne(...more: string[]) {
  // Foreign keys are off because the inserts break them on purpose: link 7_99_added names rule 99
  // and 8_2_added names profile 8, and neither exists.
  const file = new DatabaseSync(path(), { enableForeignKeyConstraints: false });
  file.exec(`
    CREATE TABLE profiles (id INTEGER NOT NULL, label TEXT NOT NULL, current_group_name TEXT, url TEXT NOT NULL, last_update_date INTEGER, overwrite_type TEXT NOT NULL, script_id INTEGER, auto_update_duration_millis INTEGER NOT NULL, subscription_info TEXT, auto_update INTEGER NOT NULL, selected_map TEXT NOT NULL, unfold_set TEXT NOT NULL, "order" INTEGER, PRIMARY KEY (id));
    CREATE TABLE scripts (id INTEGER NOT NULL, label TEXT NOT NULL, last_update_time INTEGER NOT NULL, PRIMARY KEY (id));
    CREATE TABLE rules (id INTEGER NOT NULL, value TEXT NOT NULL, PRIMARY KEY (id));
    CREATE TABLE profile_rule_mapping (id TEXT NOT NULL, profile_id INTEGER REFERENCES profiles (id) ON DELETE CASCADE, rule_id INTEGER NOT NULL REFERENCES rules (id) ON DELETE CASCADE, scene TEXT, "order" TEXT, PRIMARY KEY (id));
    INSERT INTO profiles VALUES (7, 'Home', NULL, '', 1700000000, 'standard', NULL, 86400000, NULL, 1, '{"G":"P"}', '[]', 0);
    INSERT INTO rules VALUES (300000000000000001, 'DOMAIN-SUFFIX,a.example,Proxy'), (2, 'IP-CIDR,10.0.0.0/8,DIRECT,no-resolve'), (3, 'unreadable'), (4, 'AND,((DOMAIN,b.example),(NETWORK,UDP)),REJECT'), (5, 'DOMAIN-WILDCARD,*.c.example,Proxy');
    INSERT INTO profile_rule_mapping VALUES ('300000000000000001', NULL, 300000000000000001, NULL, 'a0'), ('2', NULL, 2, NULL, 'a1'), ('3', NULL, 3, NULL, 'a2'), ('7_4_added', 7, 4, 'added', 'a0'), ('7_99_added', 7, 99, 'added', 'a1'), ('8_2_added', 8, 2, 'added', 'a2'), ('7_5_added', 7, 5, 'added', 'a3');
    PRAGMA user_version = 1;`);
  // Runs after the version is set, so an extra statement can overwrite it. Foreign keys are still
  // off here, so `DROP TABLE rules` leaves the links in place as orphans.
  for (const sql of more) file.exec(sql);
  file.close();
}

/**
 * The id is a bigint because it is beyond the exact range of a number, where it would round to
 * 300000000000000000.
 */
const domain = { id: 300000000000000001n, ruleAction: 'DOMAIN_SUFFIX', content: 'a.example', ruleTarget: 'Proxy' } as const; // prettier-ignore
const network = { id: 2n, ruleAction: 'IP_CIDR', content: '10.0.0.0/8', ruleTarget: 'DIRECT', noResolve: true } as const; // prettier-ignore

test('a version 1 file is fully upgraded, dropping orphaned rows', async () => {
  // The keys expected below come from renumbering before rule 3 is dropped as unreadable. In
  // descending order the global links are 3, 2 and 300000000000000001, which take a0, a1 and a2.
  // Rule 3 then goes with its link, so the other two keep a1 and a2.
  writeVersionOne();
  expect(await profilesDao.all()).toMatchObject([
    { id: 7n, label: 'Home', selectedMap: new Map([['G', 'P']]) },
  ]);
  // Version 1 sorted by descending key.
  expect(await rulesDao.globalRules()).toEqual([
    Rule({ ...network, order: 'a1' }),
    Rule({ ...domain, order: 'a2' }),
  ]);
  // Link 7_5_added had the key a3 and 7_4_added had a0, so descending order puts rule 5 first. The
  // orphan 7_99_added is gone.
  expect((await rulesDao.addedRules(7n)).map(ruleLine)).toEqual([
    'DOMAIN-WILDCARD,*.c.example,Proxy',
    'AND,((DOMAIN,b.example),(NETWORK,UDP)),REJECT',
  ]);
  // Of 5 rules only the unreadable one is lost. Of 7 links, two orphans and the link of the
  // unreadable rule are lost.
  expect([(await rulesDao.allRules()).length, (await rulesDao.allLinks()).length]).toEqual([4, 4]);
  // Version 1 has no such table, so an empty list rather than an error shows that the upgrade
  // created it.
  expect(await proxyGroupsDao.all()).toEqual([]);
});

// `changes` are applied on top of the version 1 file, and `actions` are the global rules expected
// in order. A half converted file counts as reordered already, so its keys stay ascending and
// DOMAIN_SUFFIX (a0) precedes IP_CIDR (a1). In the file marked as version 2, rule 2 already has an
// action, so it keeps IP-ASN instead of being read from its old line again.
test.each([
  {
    file: 'whose rules are already converted keeps them',
    changes: [
      'ALTER TABLE rules ADD COLUMN rule_action TEXT NOT NULL DEFAULT "MATCH"',
      'ALTER TABLE rules DROP COLUMN value',
      ...['content', 'rule_target', 'rule_provider', 'sub_rule'].map((name) => `ALTER TABLE rules ADD COLUMN ${name} TEXT`), // prettier-ignore
      ...['no_resolve', 'src'].map(
        (name) => `ALTER TABLE rules ADD COLUMN ${name} INTEGER NOT NULL DEFAULT 0`,
      ),
    ],
    actions: ['MATCH', 'MATCH', 'MATCH'],
  },
  {
    file: 'that an older app left half converted, with its links reordered, is completed',
    changes: [`ALTER TABLE rules ADD COLUMN rule_action TEXT NOT NULL DEFAULT ''`],
    actions: ['DOMAIN_SUFFIX', 'IP_CIDR'],
  },
  {
    file: 'that an older app left half converted but marked as upgraded is completed',
    changes: [
      `ALTER TABLE rules ADD COLUMN rule_action TEXT NOT NULL DEFAULT ''`,
      `UPDATE rules SET rule_action = 'IP-ASN' WHERE id = 2`,
      ...[proxyGroupsTable, iconRecordsTable].map(createTable),
      'PRAGMA user_version = 2',
    ],
    actions: ['DOMAIN_SUFFIX', 'IP_ASN'],
  },
  { file: 'without rules gets the table', changes: ['DROP TABLE rules'], actions: [] },
  {
    file: 'of a newer version opens without conversion',
    changes: ['DROP TABLE rules', 'PRAGMA user_version = 3'],
  },
])('a file $file', async ({ changes, actions }) => {
  writeVersionOne(...changes);
  expect(await profilesDao.all()).toHaveLength(1);
  // Only the newer file has no `actions`: its missing table is not created, so the query fails. An
  // empty array is truthy, so the file without rules is still compared with an empty list.
  if (actions) expect((await rulesDao.globalRules()).map((rule) => rule.ruleAction)).toEqual(actions);
  else await expect(rulesDao.allRules()).rejects.toThrow('rules');
});

test('an upgrade that is killed half-way runs again', async () => {
  // Counts from 1000 to 30000 inclusive, which makes 29,001 rows.
  const many = `WITH RECURSIVE n (i) AS (SELECT 1000 UNION ALL SELECT i + 1 FROM n WHERE i < 30000)`;
  writeVersionOne(
    `${many} INSERT INTO rules SELECT i, 'DOMAIN,' || i || '.example,DIRECT' FROM n`,
    `${many} INSERT INTO profile_rule_mapping SELECT '7_' || i || '_custom', 7, i, 'custom', 'a' || i FROM n`,
    // Stalls the upgrade when it deletes the unreadable rule, with most of its work written.
    `CREATE TRIGGER endless AFTER DELETE ON rules BEGIN SELECT count(*) FROM rules a, rules b, rules c; END`,
  );
  // Not awaited, since the trigger keeps the query from finishing. Both outcomes are swallowed
  // because the kill can reject it, and Vitest fails a run on an unhandled rejection.
  void profilesDao.all().then(null, () => {});
  // A non-empty write-ahead log shows that the upgrade has begun to write, so the kill lands in
  // the middle. Until the file exists `stat` rejects, and `waitFor` tries again.
  await vi.waitFor(async () => expect((await stat(`${path()}-wal`)).size).toBeGreaterThan(0));
  await host.kill();
  // `host` is replaced below and `afterEach` stops only the new one, so the killed host needs its
  // own clean-up.
  const killed = host;
  onTestFinished(() => killed.stop());

  const file = new DatabaseSync(path());
  // SQLite ignores uncommitted work in the log, so the file must still be a complete version 1.
  expect(file.prepare('PRAGMA user_version').get()).toEqual({ user_version: 1 });
  // 5 original lines and 29,001 added ones. The query would fail if the old column were gone.
  expect(file.prepare('SELECT count(value) AS lines FROM rules').get()).toEqual({ lines: 29_006 });
  // Otherwise the second upgrade would stall at the same delete.
  file.exec('DROP TRIGGER endless');
  file.close();
  host = await connectHost({ folder: host.folder });
  expect(await rulesDao.globalRules()).toHaveLength(2);
  const rules = await rulesDao.customRules(7n);
  // The old keys are text, so in descending order a9999 comes before a30000, and a1000 comes last.
  expect([rules.length, rules[0]?.content, rules.at(-1)?.content]).toEqual([29_001, '9999.example', '1000.example']); // prettier-ignore
});
