/*
 * Turns drizzle table declarations into SQL text and answers which tables refer to a given one.
 * createTable joins the text of each column with its foreign key clause, if it has one, and ends
 * with the primary key.
 */
import { getTableConfig, type SQLiteColumn, type SQLiteTable } from 'drizzle-orm/sqlite-core';

/** Builds the CREATE TABLE statement for a table declaration. */
export function createTable(table: SQLiteTable): string {
  const { name, columns, foreignKeys } = getTableConfig(table);
  // Maps a column object to its REFERENCES clause. Only the first column of a foreign key is used,
  // so keys must have a single column.
  const parents = new Map(
    foreignKeys.map(({ reference, onDelete = 'no action' }) => {
      const { columns: own, foreignColumns, foreignTable } = reference();
      const parent = `${getTableConfig(foreignTable).name} (${foreignColumns[0]?.name})`;
      return [own[0], `REFERENCES ${parent} ON DELETE ${onDelete.toUpperCase()}`];
    }),
  );
  const lines = columns.map((column) =>
    [columnText(column), parents.get(column)].filter((part) => part !== undefined).join(' '),
  );
  const key = columns.find((column) => column.primary)?.name;
  return `CREATE TABLE IF NOT EXISTS "${name}" (${lines.join(', ')}, PRIMARY KEY ("${key}"))`;
}

function columnText(column: SQLiteColumn): string {
  const name = `"${column.name}"`;
  const parts = [name, column.getSQLType().toUpperCase(), column.notNull ? 'NOT NULL' : 'NULL'];
  // The default is converted to its stored form, so false becomes DEFAULT 0. It is inserted
  // without quotes, which suits numbers.
  if (column.hasDefault) parts.push(`DEFAULT ${String(column.mapToDriverValue(column.default as never))}`);
  if (column.dataType === 'boolean') parts.push(`CHECK (${name} IN (0, 1))`);
  return parts.join(' ');
}

/** The tables with a foreign key to `parent`. */
export const referringTables = (tables: readonly SQLiteTable[], parent: string): string[] =>
  tables
    .map(getTableConfig)
    .filter(({ foreignKeys }) =>
      foreignKeys.some((key) => getTableConfig(key.reference().foreignTable).name === parent),
    )
    .map(({ name }) => name);
