/*
 * Tests the database calls through the bridge against real files: exact values, rollback, order,
 * the ban on opening other files, and recovery from a file that is no database. The tests share a
 * host but use different database files, so they do not affect each other. Tables and rows are
 * created through the same calls that are being tested.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { bridge } from '../bridge/client.ts';
import { Statement } from '../bridge/contract.ts';
import { connectHost, type TestHost } from '../testing/start-host.ts';

let host: TestHost;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());

const run = (file: string, ...statements: [sql: string, ...values: unknown[]][]) =>
  bridge.call('sql.run', file, statements.map(([sql, ...values]) => Statement({ sql, values }))); // prettier-ignore

test('64-bit integers stay exact, and a failing statement rolls back the whole call', async () => {
  await run('a.sqlite', ['CREATE TABLE t (id INTEGER PRIMARY KEY, a, b)']);
  await run('a.sqlite', ['INSERT INTO t VALUES (?, ?, ?)', 300000000000000001n, true, new Uint8Array([1])]);
  // The DELETE succeeds before the missing table stops the call. The count of 1 below shows that
  // the rollback restored the row.
  await expect(run('a.sqlite', ['DELETE FROM t'], ['INSERT INTO none VALUES (1)'])).rejects.toThrow('none');
  expect(await run('a.sqlite', ['SELECT * FROM t'], ['SELECT count(*) FROM t'])).toEqual([
    [[300000000000000001n, 1, new Uint8Array([1])]],
    [[1]],
  ]);
});

test('calls keep their order from the first one on, and a copy includes all earlier writes', async () => {
  // None of these is awaited, so they arrive while the database is still being opened. Table n
  // does not exist in b.sqlite, and all 50 must fail. In c.sqlite, an insert that overtook CREATE
  // TABLE would fail as well.
  const writes = Array.from({ length: 50 }, (_, i) => run('b.sqlite', ['INSERT INTO n VALUES (?)', i]));
  const first = run('c.sqlite', ['CREATE TABLE n (i)']);
  const more = Array.from({ length: 50 }, (_, i) => run('c.sqlite', ['INSERT INTO n VALUES (?)', i]));
  expect((await Promise.allSettled(writes)).every(({ status }) => status === 'rejected')).toBe(true);
  await Promise.all([first, ...more, bridge.call('sql.copy', 'c.sqlite', 'copy/c.sqlite')]);
  expect(await run('copy/c.sqlite', ['SELECT count(*), max(i) FROM n'])).toEqual([[[50, 49]]]);
});

test.each(['ATTACH ? AS other', 'VACUUM INTO ?'])(
  '%s cannot open another file, even after a copy that worked or failed',
  async (sql) => {
    const outside = join(host.folder, 'outside.sqlite');
    // Gives A.db and V.db, so the two cases do not share a database.
    const file = `${sql[0]}.db`;
    // COMMIT ends the transaction that sql.run has opened, because VACUUM refuses to run inside
    // one. BEGIN would give the final COMMIT something to end.
    const escape = () => run(file, ['COMMIT'], [sql, outside], ['BEGIN']);
    await expect(escape()).rejects.toThrow('attached');
    await run(file, ['CREATE TABLE t (a)'], ['INSERT INTO t VALUES (1)']);
    // A copy raises the attach limit to 1 for a moment; the next attempt shows that it is back at
    // 0.
    await bridge.call('sql.copy', file, 'copy/db');
    await expect(escape()).rejects.toThrow('attached');
    // Closing moves the log into the file before it is read, and makes the next call open the
    // altered file.
    await bridge.call('sql.close', file);
    const pages = (await bridge.call('file.read', file))!;
    // Leaves the first 4096 bytes intact, so the file still opens and the copy is what fails.
    await bridge.call('file.write', file, pages.fill(7, 4096));
    await expect(bridge.call('sql.copy', file, 'copy/db')).rejects.toThrow('malformed');
    await expect(escape()).rejects.toThrow('attached');
    expect(existsSync(outside)).toBe(false);
  },
);

test('a file that is not a database is reported as unreadable and can be replaced', async () => {
  await bridge.call(
    'file.write',
    'd.sqlite',
    'no database at all, but long enough to be looked at'.repeat(40),
  );
  await expect(run('d.sqlite', ['SELECT 1'])).rejects.toMatchObject({ code: 'unreadable' });
  // The failed opening was not kept, so the next run opens a new, empty file.
  await bridge.call('file.delete', 'd.sqlite');
  expect(await run('d.sqlite', ['SELECT 1'])).toEqual([[[1]]]);
});
