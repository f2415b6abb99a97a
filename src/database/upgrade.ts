/** Version 1 of the profile database: rules are lines of text, and links are in the opposite order. */
import { Statement } from '../../bridge/contract.ts';
import { writeJson } from '../../values/exact-json.ts';
import { commonPrint } from '../common/app-log.ts';
import { firstKeys } from '../common/order-keys.ts';
import { fromRuleText } from '../models/rule-line.ts';
import type { Rule } from '../models/rule.ts';
import { createTable } from './create-table.ts';
import { upsert } from './rows.ts';
import { statements, type RunStatements } from './sqlite-file.ts';
import { allTables, rulesTable } from './tables.ts';

/**
 * Reads the old rows and answers what changes them. An earlier app may have ended in the middle of this: then the rules
 * have the new columns beside the old one, and the links are in order already.
 */
export async function upgradeSchema(_version: number, run: RunStatements): Promise<Statement[]> {
  const answers = await run(
    ...statements([...allTables.map(createTable), ...orphans, ruleColumns, linksInOrder]),
  );
  const [columns = [], links = []] = answers.slice(-2);
  const known = new Set(columns.map(([name]) => name));
  const isConverted = known.has('rule_action');
  const order = isConverted && known.has('value') ? [] : [renumber(links.map(([id]) => id))];
  const rules = known.has('value') ? await convertRules(known, run) : [];
  return [...order, ...rules];
}

/** Not every phone has removed them with the profile or rule they belong to, and no row may refer to nothing. */
const orphans = [
  'DELETE FROM profile_rule_mapping WHERE rule_id NOT IN (SELECT id FROM rules) OR profile_id NOT IN (SELECT id FROM profiles)',
  'DELETE FROM proxy_groups WHERE profile_id NOT IN (SELECT id FROM profiles)',
];

const ruleColumns = `SELECT name FROM pragma_table_info('rules')`;
const linksInOrder = 'SELECT id FROM profile_rule_mapping ORDER BY scene, "order" DESC, id DESC';

function renumber(links: readonly unknown[]): Statement {
  const keys = firstKeys(links.length);
  return Statement({
    sql: 'UPDATE profile_rule_mapping SET "order" = value ->> 1 FROM json_each(?) WHERE profile_rule_mapping.id = value ->> 0',
    values: [writeJson(links.map((id, i) => [id, keys[i]]))],
  });
}

const newColumns = {
  rule_action: `TEXT NOT NULL DEFAULT ''`,
  content: 'TEXT',
  rule_target: 'TEXT',
  rule_provider: 'TEXT',
  sub_rule: 'TEXT',
  no_resolve: 'INTEGER NOT NULL DEFAULT 0',
  src: 'INTEGER NOT NULL DEFAULT 0',
};

async function convertRules(known: ReadonlySet<unknown>, run: RunStatements): Promise<Statement[]> {
  const [rows = []] = await run(Statement({ sql: 'SELECT id, value FROM rules WHERE value IS NOT NULL' }));
  const rules = rows.flatMap(([id, line]) => readRule(BigInt(id as bigint), line));
  const { sql, params } = upsert(rulesTable, rules).toSQL();
  const missing = Object.entries(newColumns).filter(([name]) => !known.has(name));
  return [
    ...statements(missing.map(([name, type]) => `ALTER TABLE rules ADD COLUMN ${name} ${type}`)),
    ...statements(['ALTER TABLE rules DROP COLUMN value']),
    Statement({ sql, values: params }),
    ...statements([`DELETE FROM rules WHERE rule_action = ''`]),
  ];
}

function readRule(id: bigint, line: unknown): Rule[] {
  try {
    return [fromRuleText(String(line), id)];
  } catch (error) {
    commonPrint.log(`A stored rule cannot be read and is left out: ${String(error)}`, 'warning');
    return [];
  }
}
