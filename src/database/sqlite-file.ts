/** One SQLite file, accessed through the bridge. */
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { drizzle, type SqliteRemoteDatabase } from 'drizzle-orm/sqlite-proxy';
import { bridge } from '../../bridge/client.ts';
import { Statement } from '../../bridge/contract.ts';
import { pause } from '../common/timing.ts';
import { createTable, referringTables } from './create-table.ts';
import { LiveQueries } from './live-queries.ts';

/** Runs statements in one transaction and returns the rows of each. */
export type RunStatements = (...statements: readonly Statement[]) => Promise<unknown[][][]>;

export interface SqliteSchema {
  version: number;
  tables: readonly SQLiteTable[];
  /** Statements that create the indexes. */
  indexes?: readonly string[];
  /**
   * Returns the statements that upgrade a file; also called for a file of the current version. They run in one
   * transaction with the version update.
   */
  upgrade?: (version: number, run: RunStatements) => Promise<readonly Statement[]>;
}

/** A statement that changes rows, built by the ORM or by rows.ts. */
export interface Change {
  toSQL(): { sql: string; params: unknown[] };
}

type Select<Row> = Change & PromiseLike<Row[]>;
/** Its sort order must have no ties, or rows could be missed at chunk boundaries. */
type LongSelect<Row> = Select<Row> & { limit(count: number): { offset(count: number): Select<Row> } };

/** A query, sent when it is awaited or watched. */
export interface StoredQuery<T> extends PromiseLike<T> {
  /** Publishes the result now and after each change to the tables it reads. Returns the unsubscribe function. */
  watch(publish: (result: T) => void): () => void;
}

/** The ORM's own transactions are omitted: other statements could interleave with them. */
type Orm = Pick<SqliteRemoteDatabase, 'select' | 'update' | 'delete'>;

export interface SqliteFile extends Orm {
  query<Row, T>(select: Select<Row>, convert: (rows: Row[]) => T): StoredQuery<T>;
  /** For long lists: while watched, it is read in chunks, letting the screen render in between. */
  longQuery<Row, T>(select: () => LongSelect<Row>, convert: (rows: Row[]) => T[]): StoredQuery<T[]>;
  /** Runs the changes in one transaction. */
  atomic(changes: readonly Change[]): Promise<void>;
  /** Opens the file early; otherwise the first statement opens it. */
  open(): Promise<void>;
  /** The next statement reopens the file. */
  close(): Promise<void>;
}

/** The number of rows that can cross the bridge and be converted between two frames. */
export const manyRows = 2000;

/** Nothing is opened before the first statement. */
export function openSqliteFile(path: string, schema: SqliteSchema): SqliteFile {
  const live = new LiveQueries((table) => referringTables(schema.tables, table));
  let opened: Promise<void> | null = null;

  const run: RunStatements = (...statements) => bridge.call('sql.run', path, statements);
  const open = () =>
    (opened ??= bringUpToDate(schema, run).catch((error: unknown) => {
      opened = null;
      throw error;
    }));
  const send = (...statements: Statement[]) =>
    live.change(
      statements.map((statement) => statement.sql),
      async () => {
        await open();
        return run(...statements);
      },
    );

  const orm = drizzle(async (text, values) => {
    const [rows = []] = await send(Statement({ sql: text, values }));
    if (rows.length > manyRows) await pause();
    return { rows };
  });
  return Object.assign(orm, {
    query<Row, T>(select: Select<Row>, convert: (rows: Row[]) => T): StoredQuery<T> {
      const whole = () => read(select, convert);
      return storedQuery(whole, (publish) => live.watch(select.toSQL().sql, whole, publish));
    },
    longQuery<Row, T>(select: () => LongSelect<Row>, convert: (rows: Row[]) => T[]): StoredQuery<T[]> {
      const inChunks = (isWanted: () => boolean) => readInChunks(select, convert, isWanted);
      return storedQuery(
        () => read(select(), convert),
        (publish) => live.watch(select().toSQL().sql, inChunks, publish),
      );
    },
    async atomic(changes: readonly Change[]) {
      const statements = changes.map((change) => {
        const { sql: text, params } = change.toSQL();
        return Statement({ sql: text, values: params });
      });
      await send(...statements);
    },
    open,
    async close() {
      opened = null;
      await bridge.call('sql.close', path);
    },
  });
}

const storedQuery = <T>(execute: () => Promise<T>, watch: StoredQuery<T>['watch']): StoredQuery<T> => ({
  // oxlint-disable-next-line unicorn/no-thenable -- a query is awaited, like the ORM's own
  then: (done, failed) => execute().then(done, failed),
  watch,
});

async function read<Row, T>(select: Select<Row>, convert: (rows: Row[]) => T): Promise<T> {
  const rows = await select.then(
    (found) => found,
    (error: Error) => Promise.reject(error.cause ?? error),
  );
  const result = convert(rows);
  if (rows.length > manyRows) await pause();
  return result;
}

/** The chunks are consistent, since a change between two of them discards the whole result. */
async function readInChunks<Row, T>(
  select: () => LongSelect<Row>,
  convert: (rows: Row[]) => T[],
  isWanted: () => boolean,
): Promise<T[]> {
  const items: T[] = [];
  for (;;) {
    const chunk = await read(select().limit(manyRows).offset(items.length), convert);
    items.push(...chunk);
    if (chunk.length < manyRows || !isWanted()) return items;
  }
}

async function bringUpToDate(schema: SqliteSchema, run: RunStatements): Promise<void> {
  const [result] = await run(...statements(['PRAGMA user_version']));
  const version = Number(result?.[0]?.[0]);
  const changes = await changesFrom(version, schema, run);
  if (changes.length > 0) await run(...changes);
}

async function changesFrom(
  version: number,
  { version: current, tables, indexes = [], upgrade }: SqliteSchema,
  run: RunStatements,
): Promise<Statement[]> {
  const setVersion = version === current ? [] : [`PRAGMA user_version = ${current}`];
  // A newer version may have a different schema, so leave its tables alone.
  if (version > current) return statements(setVersion);
  const changes = version === 0 ? statements(tables.map(createTable)) : await upgrade?.(version, run);
  // An imported file may lack an index, whatever its version.
  return [...(changes ?? []), ...statements([...indexes, ...setVersion])];
}

export const statements = (texts: readonly string[]): Statement[] =>
  texts.map((text) => Statement({ sql: text }));
