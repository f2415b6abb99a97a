/** One SQLite file behind the bridge. */
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { drizzle, type SqliteRemoteDatabase } from 'drizzle-orm/sqlite-proxy';
import { bridge } from '../../bridge/client.ts';
import { Statement } from '../../bridge/contract.ts';
import { pause } from '../common/timing.ts';
import { createTable, referringTables } from './create-table.ts';
import { LiveQueries } from './live-queries.ts';

/** Runs statements as one transaction and answers the rows of each. */
export type RunStatements = (...statements: readonly Statement[]) => Promise<unknown[][][]>;

export interface SqliteSchema {
  version: number;
  tables: readonly SQLiteTable[];
  /** Statements that make the indexes. */
  indexes?: readonly string[];
  /**
   * What brings a file up to date; one of the current version is asked about too. The answer runs together with the new
   * version number, or not at all.
   */
  upgrade?: (version: number, run: RunStatements) => Promise<readonly Statement[]>;
}

/** A statement that changes rows: one of the mapper's, or made by rows.ts. */
export interface Change {
  toSQL(): { sql: string; params: unknown[] };
}

type Select<Row> = Change & PromiseLike<Row[]>;
/** Its order must leave no ties, or rows could be missed where two pieces meet. */
type LongSelect<Row> = Select<Row> & { limit(count: number): { offset(count: number): Select<Row> } };

/** A query, sent when it is awaited or watched. */
export interface StoredQuery<T> extends PromiseLike<T> {
  /** Hands over the answer, now and after each change of the tables it reads. Answers the function that ends it. */
  watch(publish: (answer: T) => void): () => void;
}

/** The mapper's own transactions are left out: other statements would get in between. */
type Mapper = Pick<SqliteRemoteDatabase, 'select' | 'update' | 'delete'>;

export interface SqliteFile extends Mapper {
  query<Row, T>(select: Select<Row>, convert: (rows: Row[]) => T): StoredQuery<T>;
  /** For a list of any length: while it is watched, it is read in pieces between which the screen is drawn. */
  longQuery<Row, T>(select: () => LongSelect<Row>, convert: (rows: Row[]) => T[]): StoredQuery<T[]>;
  /** Makes all changes or, when one fails, none. */
  atomic(changes: readonly Change[]): Promise<void>;
  /** The first statement does it too; this only does it sooner. */
  open(): Promise<void>;
  /** Until the next statement, which opens it again. */
  close(): Promise<void>;
}

/** As many as can cross the bridge and be converted between two frames. */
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

  const mapper = drizzle(async (text, values) => {
    const [rows = []] = await send(Statement({ sql: text, values }));
    if (rows.length > manyRows) await pause();
    return { rows };
  });
  return Object.assign(mapper, {
    query<Row, T>(select: Select<Row>, convert: (rows: Row[]) => T): StoredQuery<T> {
      const whole = () => read(select, convert);
      return storedQuery(whole, (publish) => live.watch(select.toSQL().sql, whole, publish));
    },
    longQuery<Row, T>(select: () => LongSelect<Row>, convert: (rows: Row[]) => T[]): StoredQuery<T[]> {
      const inPieces = (isWanted: () => boolean) => readInPieces(select, convert, isWanted);
      return storedQuery(
        () => read(select(), convert),
        (publish) => live.watch(select().toSQL().sql, inPieces, publish),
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

const storedQuery = <T>(ask: () => Promise<T>, watch: StoredQuery<T>['watch']): StoredQuery<T> => ({
  // oxlint-disable-next-line unicorn/no-thenable -- a query is awaited, as the mapper's own are
  then: (done, failed) => ask().then(done, failed),
  watch,
});

async function read<Row, T>(select: Select<Row>, convert: (rows: Row[]) => T): Promise<T> {
  const rows = await select.then(
    (found) => found,
    (error: Error) => Promise.reject(error.cause ?? error),
  );
  const answer = convert(rows);
  if (rows.length > manyRows) await pause();
  return answer;
}

/** The pieces fit together, as a change between two of them makes the whole answer unwanted. */
async function readInPieces<Row, T>(
  select: () => LongSelect<Row>,
  convert: (rows: Row[]) => T[],
  isWanted: () => boolean,
): Promise<T[]> {
  const items: T[] = [];
  for (;;) {
    const piece = await read(select().limit(manyRows).offset(items.length), convert);
    items.push(...piece);
    if (piece.length < manyRows || !isWanted()) return items;
  }
}

async function bringUpToDate(schema: SqliteSchema, run: RunStatements): Promise<void> {
  const [answer] = await run(...statements(['PRAGMA user_version']));
  const version = Number(answer?.[0]?.[0]);
  const changes = await changesFrom(version, schema, run);
  if (changes.length > 0) await run(...changes);
}

async function changesFrom(
  version: number,
  { version: current, tables, indexes = [], upgrade }: SqliteSchema,
  run: RunStatements,
): Promise<Statement[]> {
  const setVersion = version === current ? [] : [`PRAGMA user_version = ${current}`];
  // A later version may have tables of another form.
  if (version > current) return statements(setVersion);
  const changes = version === 0 ? statements(tables.map(createTable)) : await upgrade?.(version, run);
  // A file from elsewhere may lack an index, whatever its version.
  return [...(changes ?? []), ...statements([...indexes, ...setVersion])];
}

export const statements = (texts: readonly string[]): Statement[] =>
  texts.map((text) => Statement({ sql: text }));
