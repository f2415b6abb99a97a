import { bridge } from '../../bridge/client.ts';

/** Deletes a database with the log files beside it. An object that has it open must be closed first. */
export async function deleteSqliteFile(path: string): Promise<void> {
  await bridge.call('sql.close', path);
  await Promise.all(['', '-wal', '-shm'].map((ending) => bridge.call('file.delete', path + ending)));
}
