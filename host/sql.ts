/** The app's SQLite files. Each call is one transaction, so it is atomic even if the host is killed. */
import { DatabaseSync, type DatabaseSyncInstance, type StatementSyncInstance } from '@photostructure/sqlite';
import { mkdir, rm } from 'node:fs/promises';
import { constants } from 'node:os';
import { dirname, resolve } from 'node:path';
import { BridgeError } from '../bridge/contract.ts';
import { insideHome } from './inside-home.ts';
import type { Device, Handlers } from './handlers.ts';

type SqlCalls = Pick<Handlers, 'sql.run' | 'sql.copy' | 'sql.close'>;

/** Size of each database's prepared-statement cache; the app uses far fewer distinct statements. */
const keptStatements = 200;

interface OpenDatabase {
  connection: DatabaseSyncInstance;
  statements: Map<string, StatementSyncInstance>;
}

export function sqlService({ home }: Device): { calls: SqlCalls; stop(): Promise<void> } {
  const databases = new Map<string, Promise<OpenDatabase>>();

  /** Calls to one database await the same promise, which preserves their order. */
  function open(path: string): Promise<OpenDatabase> {
    const file = resolve(home, path);
    let database = databases.get(file);
    if (!database) {
      database = openDatabase(home, file);
      databases.set(file, database);
      database.catch(() => databases.delete(file));
    }
    return database;
  }

  async function close(file: string): Promise<void> {
    const database = databases.get(file);
    databases.delete(file);
    const connection = (await database?.catch(() => null))?.connection;
    try {
      // Closing alone leaves the write-ahead log as it is until the prepared statements are garbage-collected.
      connection?.exec('PRAGMA wal_checkpoint(TRUNCATE)');
    } catch {
      // A corrupt file or a full disk must not keep it open; the log is replayed at the next opening.
    }
    connection?.close();
  }

  const calls: SqlCalls = {
    async 'sql.run'(path, statements) {
      const database = await open(path);
      const { connection } = database;
      try {
        connection.exec('BEGIN IMMEDIATE');
        const results = statements.map(({ sql, values }) => rowsOf(prepared(database, sql), values));
        connection.exec('COMMIT');
        return results;
      } catch (error) {
        if (connection.isTransaction) connection.exec('ROLLBACK');
        throw sqlError(error);
      }
    },
    async 'sql.copy'(path, target) {
      const { connection } = await open(path);
      const copy = await insideHome(home, target);
      await mkdir(dirname(copy), { recursive: true });
      await rm(copy, { force: true });
      try {
        connection.limits.attach = 1;
        connection.prepare('VACUUM INTO ?').run(copy);
      } catch (error) {
        throw sqlError(error);
      } finally {
        connection.limits.attach = 0;
      }
      return null;
    },
    async 'sql.close'(path) {
      await close(resolve(home, path));
      return null;
    },
  };
  return {
    calls,
    async stop() {
      await Promise.all(Array.from(databases.keys(), close));
    },
  };
}

async function openDatabase(home: string, path: string): Promise<OpenDatabase> {
  const file = await insideHome(home, path);
  await mkdir(dirname(file), { recursive: true });
  // ATTACH and VACUUM INTO, which attaches its target, could name any file of this computer.
  const connection = new DatabaseSync(file, { limits: { attach: 0 } });
  try {
    // Below FULL, a power failure can lose the last committed transactions.
    connection.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL');
    // Otherwise the rows of an account that has signed out stay readable in the file's free space.
    connection.exec('PRAGMA secure_delete = ON');
  } catch (error) {
    connection.close();
    throw sqlError(error);
  }
  return { connection, statements: new Map() };
}

function prepared({ connection, statements }: OpenDatabase, sql: string): StatementSyncInstance {
  let statement = statements.get(sql);
  if (!statement) {
    if (statements.size >= keptStatements) statements.clear();
    statement = connection.prepare(sql, { readBigInts: true, returnArrays: true });
    statements.set(sql, statement);
  }
  return statement;
}

function rowsOf(statement: StatementSyncInstance, values: readonly unknown[]): unknown[][] {
  const rows = statement.all(
    ...values.map((value) => (typeof value === 'boolean' ? Number(value) : value)),
  ) as unknown[][];
  for (const row of rows)
    for (let i = 0; i < row.length; i++) {
      const value = row[i];
      // Counts and flags arrive as ordinary numbers; only what needs 64 bits stays a bigint.
      if (typeof value === 'bigint' && Number.isSafeInteger(Number(value))) row[i] = Number(value);
    }
  return rows;
}

function sqlError(error: unknown): BridgeError {
  const { message, systemErrno } = error as Error & { systemErrno?: number };
  // What SQLite says if no room is left for the index of the write-ahead log. Other errors keep the number of an earlier one.
  const lacksRoom = message === 'disk I/O error' && systemErrno === constants.errno.ENOSPC;
  if (lacksRoom || /disk is full/.test(message)) return new BridgeError('no-space', 'The disk is full');
  if (/not a database|malformed/.test(message)) return new BridgeError('unreadable', message);
  return new BridgeError('failed', message);
}
