/**
 * Which databases are safe to read. Views, triggers, virtual tables, generated columns and the expressions in constraints
 * and indexes run the archive's own SQL in the host, where it may never end.
 */

/** `sql` is a statement of `sqlite_master`, which stores the text as it was written after the name's start. */
export const isPlainSchema = (sql: string): boolean =>
  /^CREATE (UNIQUE )?INDEX /.test(sql) ? plainIndex.test(sql) : isPlainTable(sql);

const column = String.raw`"?\w+"?(?: (?:ASC|DESC))?`;
const plainIndex = new RegExp(
  String.raw`^CREATE (?:UNIQUE )?INDEX "?\w+"? ON "?\w+"? ?\(${column}(?:, ?${column})*\)$`,
  'i',
);

/** Looks for the words that an expression follows. The app's own tables have only one kind of them, for booleans. */
function isPlainTable(sql: string): boolean {
  const rest = sql.replace(/ CHECK \("\w+" IN \(0, 1\)\)/g, '');
  return sql.startsWith('CREATE TABLE ') && !/\b(CHECK|AS)\b|\bDEFAULT\s*\(|\/\*|--/i.test(rest);
}
