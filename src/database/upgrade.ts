/** Upgrades version 1 of the profile database, where rules are text lines and links are in reverse order. */
import { Statement } from '../../bridge/contract.ts';
import { writeJson } from '../../values/exact-json.ts';
import { firstKeys } from '../common/order-keys.ts';
import { createTable } from './create-table.ts';
import { statements, type RunStatements } from './sqlite-file.ts';
import { allTables } from './tables.ts';

/**
 * Reads the old rows and returns the statements that convert them. An older app may have been killed mid-upgrade: then
 * the rules have both the old and the new columns, and the links are already reordered. On its next start that app
 * marked the upgrade as done, so a version 2 file can be in this state too.
 */
export async function upgradeSchema(version: number, run: RunStatements): Promise<Statement[]> {
  const columns = new Set(await firstColumn(`SELECT name FROM pragma_table_info('rules')`, run));
  const hasLines = columns.has('value');
  const isHalfDone = hasLines && columns.has('rule_action');
  const converted = async (condition: string) =>
    hasLines ? (await import('./convert-rules.ts')).convertRules(columns, condition, run) : [];
  // Skip rules that are already converted: they may have been edited since.
  if (version > 1) return isHalfDone ? converted(`rule_action = ''`) : [];
  return [
    ...statements([...allTables.map(createTable), ...orphans]),
    ...(isHalfDone ? [] : [renumber(await firstColumn(linksInOrder, run))]),
    ...(await converted('true')),
  ];
}

async function firstColumn(sql: string, run: RunStatements): Promise<unknown[]> {
  const [rows = []] = await run(Statement({ sql }));
  return rows.map(([value]) => value);
}

/** Some installations did not cascade deletes, and orphaned rows violate the foreign keys. */
const orphans = [
  'DELETE FROM profile_rule_mapping WHERE rule_id NOT IN (SELECT id FROM rules) OR profile_id NOT IN (SELECT id FROM profiles)',
  'DELETE FROM proxy_groups WHERE profile_id NOT IN (SELECT id FROM profiles)',
];

const linksInOrder = 'SELECT id FROM profile_rule_mapping ORDER BY scene, "order" DESC, id DESC';

function renumber(links: readonly unknown[]): Statement {
  const keys = firstKeys(links.length);
  return Statement({
    sql: 'UPDATE profile_rule_mapping SET "order" = value ->> 1 FROM json_each(?) WHERE profile_rule_mapping.id = value ->> 0',
    values: [writeJson(links.map((id, i) => [id, keys[i]]))],
  });
}
