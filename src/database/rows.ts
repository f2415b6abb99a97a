/** Bulk writes of whole rows by primary key, for any number of rows. */
import { getTableColumns, getTableName, not, sql, type Column, type SQL } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { writeJson } from '../../values/exact-json.ts';
import { firstKeys } from '../common/order-keys.ts';
import type { Change, SqliteFile } from './sqlite-file.ts';

type Row<T extends SQLiteTable> = T['$inferInsert'];

/** Inserts rows, or updates those whose key exists. Omitted columns are left unchanged. */
export const upsert = <T extends SQLiteTable>(table: T, rows: readonly Row<T>[]): Change => ({
  toSQL: () => upsertStatement(table, rows),
});

function upsertStatement<T extends SQLiteTable>(table: T, rows: readonly Row<T>[]) {
  const first = rows[0] as Record<string, unknown> | undefined;
  const columns = Object.entries(getTableColumns(table) as Record<string, Column>).filter(
    ([field]) => !first || first[field] !== undefined,
  );
  const names = columns.map(([, column]) => `"${column.name}"`);
  const values = rows.map((row) =>
    columns.map(([field, column]) => {
      const value = storedForm(column, (row as Record<string, unknown>)[field]);
      return typeof value === 'bigint' ? String(value) : value; // the column converts the string back to an integer
    }),
  );
  const insert = `insert into "${getTableName(table)}" (${names.join()})`;
  // Send all values as one JSON string: a parameter per value would be slow and could exceed SQLite's limit.
  const source = `select ${names.map((_, i) => `value ->> ${i}`).join()} from json_each(?) where true`;
  const key = `"${keyOf(table).name}"`;
  // Setting the key as well would make SQLite look for rows that refer to the old one.
  const replace = names
    .filter((name) => name !== key)
    .map((name) => `${name} = excluded.${name}`)
    .join();
  const text = `${insert} ${source} on conflict (${key}) do update set ${replace}`;
  return { sql: text, params: [JSON.stringify(values)] };
}

/** Makes the table hold exactly these rows. */
export function putAllAndPrune<T extends SQLiteTable>(
  file: SqliteFile,
  table: T,
  rows: readonly Row<T>[],
): Change[] {
  const key = keyOf(table);
  const field = Object.entries(getTableColumns(table)).find(([, column]) => column === key)![0];
  const keys = rows.map((row) => (row as Record<string, unknown>)[field]);
  return [upsert(table, rows), file.delete(table).where(not(isAmong(key, keys)))];
}

/** SQL `IN` for lists of any length, avoiding SQLite's parameter limit. */
export const isAmong = (column: Column, values: readonly unknown[]): SQL =>
  sql`${column} in (select value from json_each(${writeJson(values.map((value) => storedForm(column, value)))}))`;

const storedForm = (column: Column, value: unknown) =>
  value == null ? null : column.mapToDriverValue(value);

/** The record as it will be read back: a column may lose precision, such as fractions of a second. */
export const asStored = <T extends object>(table: SQLiteTable, row: T): T => {
  const columns = Object.entries(getTableColumns(table) as Record<string, Column>);
  const read = ([field, column]: [string, Column]) => {
    const value = storedForm(column, (row as Record<string, unknown>)[field]);
    return [field, value === null ? null : column.mapFromDriverValue(value)];
  };
  return { ...row, ...Object.fromEntries(columns.map(read)) };
};

const keyOf = (table: SQLiteTable): Column =>
  Object.values(getTableColumns(table) as Record<string, Column>).find((column) => column.primary)!;

/** Assigns new order keys that match the items' current order. */
export function numbered<T extends object>(items: readonly T[]): (T & { order: string })[] {
  const keys = firstKeys(items.length);
  return items.map((item, i) => ({ ...item, order: keys[i]! }));
}
