/** Converts the text lines of version 1 into columns. Loaded only for a file that has such lines. */
import { Statement } from '../../bridge/contract.ts';
import { commonPrint } from '../common/app-log.ts';
import { fromRuleText } from '../models/rule-line.ts';
import type { Rule } from '../models/rule.ts';
import { upsert } from './rows.ts';
import { statements, type RunStatements } from './sqlite-file.ts';
import { rulesTable } from './tables.ts';

/**
 * SQLite adds a NOT NULL column to an existing table only with a default that is not null, hence
 * the defaults here.
 */
const newColumns = {
  rule_action: `TEXT NOT NULL DEFAULT ''`,
  content: 'TEXT',
  rule_target: 'TEXT',
  rule_provider: 'TEXT',
  sub_rule: 'TEXT',
  no_resolve: 'INTEGER NOT NULL DEFAULT 0',
  src: 'INTEGER NOT NULL DEFAULT 0',
};

/** Reads the rules that meet the SQL condition, and returns the statements that convert them. */
export async function convertRules(
  columns: ReadonlySet<unknown>,
  condition: string,
  run: RunStatements,
): Promise<Statement[]> {
  const [rows = []] = await run(
    Statement({ sql: `SELECT id, value FROM rules WHERE value NOT NULL AND ${condition}` }),
  );
  const rules = rows.flatMap(([id, line]) => readRule(BigInt(id as bigint), line));
  const { sql, params } = upsert(rulesTable, rules).toSQL();
  const missing = Object.entries(newColumns).filter(([name]) => !columns.has(name));
  // The order matters: the upsert needs the new columns, so they are added first. Rows that it
  // does not fill keep the default rule_action and are removed by the last statement, which
  // therefore has to follow it.
  return [
    ...statements(missing.map(([name, type]) => `ALTER TABLE rules ADD COLUMN ${name} ${type}`)),
    ...statements(['ALTER TABLE rules DROP COLUMN value']),
    Statement({ sql, values: params }),
    ...statements([`DELETE FROM rules WHERE rule_action = ''`]),
  ];
}

/**
 * Returns a list so that flatMap can drop an unreadable line: one bad rule costs only itself and
 * does not stop the conversion of the others.
 */
function readRule(id: bigint, line: unknown): Rule[] {
  try {
    return [fromRuleText(String(line), id)];
  } catch (error) {
    commonPrint.log(`A stored rule cannot be read and is left out: ${String(error)}`, 'warning');
    return [];
  }
}
