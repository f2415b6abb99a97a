/** The profile database's DAO layer, against the same work in raw SQL. */
import { DatabaseSync } from '@photostructure/sqlite';
import { bridge } from '../bridge/client.ts';
import { Statement } from '../bridge/contract.ts';
import { connectHost } from '../testing/start-host.ts';
import { appPath } from '../src/common/app-path.ts';
import { snowflake } from '../src/common/ids.ts';
import { firstKeys } from '../src/common/order-keys.ts';
import { setProfileCustomData } from '../src/database/bulk-writes.ts';
import { openDatabase } from '../src/database/database.ts';
import { ProfilesDao, profilesDao } from '../src/database/profiles-dao.ts';
import { rulesDao } from '../src/database/rules-dao.ts';
import { newProfile, type Profile } from '../src/models/profile.ts';
import { Rule } from '../src/models/rule.ts';
import { compare, type Figure } from './figure.ts';

/**
 * Built once and shared by both sides, so both databases get the same ids and contents. Creating
 * the rules stays outside the measured times.
 */
const rules = Array.from({ length: 20_000 }, (_, i) =>
  Rule({
    id: snowflake.nextId(),
    ruleAction: 'DOMAIN_SUFFIX',
    content: `host${i}.example.org`,
    ruleTarget: 'Proxy',
  }),
);

export async function databaseFigures(): Promise<Figure[]> {
  const host = await connectHost();
  try {
    const profile = newProfile();
    // The same profile goes into the raw database below, so both sides link their rules to the
    // same profile id.
    await profilesDao.put(profile);
    const raw = await openRaw(profile);
    // `compare` runs the candidates in the order of their keys, so both writes are followed by
    // both clears before the next round inserts the same ids again. The clears are timed too, but
    // their times are not used.
    const write = await compare(9, {
      ours: () => setProfileCustomData(profile.id, [], rules),
      raw: () => raw.write(),
      clearOurs: () => setProfileCustomData(profile.id, [], []),
      clearRaw: () => raw.clear(),
    });
    raw.close();

    // The reading part starts from an empty table, whatever the rounds above left in it.
    await bridge.call('sql.run', appPath.database, [Statement({ sql: 'DELETE FROM rules' })]);
    await setProfileCustomData(profile.id, [], rules);
    // The rules were linked as 'custom', while `bareQuery` selects the scene 'added'. The scene is
    // also part of the link's id, so both change together: `7_12_custom` becomes `7_12_added`.
    const added = `UPDATE profile_rule_mapping SET scene = 'added', id = replace(id, 'custom', 'added')`;
    await bridge.call('sql.run', appPath.database, [Statement({ sql: added })]);
    const read = await compare(15, {
      ours: () => rulesDao.effectiveRules(profile.id),
      // This query crosses the bridge as well, so the time to transport 20,000 rows is included in
      // the baseline.
      bare: () => bridge.call('sql.run', appPath.database, [bareQuery(profile)]),
    });
    return [
      { name: '20,000 rules written, against one raw transaction', value: write.ours / write.raw, bound: 3 },
      { name: '20,000 effective rules read, against the bare query', value: read.ours / read.bare, bound: 4 },
    ];
  } finally {
    await host.stop();
  }
}

/**
 * `order` is an SQL keyword and has to stay quoted.
 */
const bareQuery = ({ id }: Profile) =>
  Statement({
    sql: `SELECT rules.*, link."order" FROM rules JOIN profile_rule_mapping link ON link.rule_id = rules.id
      WHERE link.profile_id = ? AND link.scene = 'added' ORDER BY link."order" DESC`,
    values: [id],
  });

/** A second database with the same schema, written directly without the host or the DAOs. */
async function openRaw(profile: Profile) {
  const path = `${appPath.home}/raw.sqlite`;
  // The app's own function opens the file first, so the schema matches the real one. It is closed
  // again before the raw connection opens the same file.
  const file = openDatabase(path);
  await new ProfilesDao(() => file).put(profile);
  await file.close();

  const raw = new DatabaseSync(path);
  raw.exec('PRAGMA synchronous = NORMAL'); // the host uses FULL, which also syncs each commit
  // No columns are named, so the values depend on the number and order of the table's columns. A
  // schema change to either table has to be repeated in these statements and in `write`.
  const insertRule = raw.prepare('INSERT INTO rules VALUES (?, ?, ?, ?, ?, ?, ?, ?)');
  const insertLink = raw.prepare('INSERT INTO profile_rule_mapping VALUES (?, ?, ?, ?, ?)');
  // One key per rule, made before any timing; `keys[i]` belongs to `rules[i]`.
  const keys = firstKeys(rules.length);
  return {
    write() {
      // Without an explicit transaction, each of the 40,000 inserts would be committed on its own.
      raw.exec('BEGIN');
      for (const [i, { id, ruleAction, content, ruleTarget }] of rules.entries()) {
        insertRule.run(id, ruleAction, content, ruleTarget, null, null, 0, 0);
        insertLink.run(`${profile.id}_${id}_custom`, profile.id, id, 'custom', keys[i]!);
      }
      raw.exec('COMMIT');
    },
    clear: () => raw.exec('DELETE FROM rules'),
    close: () => raw.close(),
  };
}
