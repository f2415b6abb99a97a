/** File operations that all services share: atomic replacement, a queue for each file, and missing files as null. */
import { randomUUID } from 'node:crypto';
import { mkdir, open, readdir, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

/** Suffix of incomplete files. Any left by a killed host are deleted at the next start. */
export const unfinished = '.lumvane-unfinished';

/** Replaces a file atomically: writes a temporary file next to it, then renames. */
export async function replaceFile(target: string, content: string | Uint8Array, mode = 0o666): Promise<void> {
  const folder = dirname(target);
  await mkdir(folder, { recursive: true });
  const copy = unfinishedName(target);
  try {
    const file = await open(copy, 'wx', mode);
    try {
      await file.writeFile(content);
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(copy, target);
  } catch (error) {
    await rm(copy, { force: true });
    throw error;
  }
  await syncFolder(folder);
}

/** Makes the rename durable. Windows has no such call and needs none. */
async function syncFolder(folder: string): Promise<void> {
  if (process.platform === 'win32') return;
  const handle = await open(folder);
  try {
    await handle.sync();
  } finally {
    await handle.close();
  }
}

export const unfinishedName = (target: string) =>
  join(dirname(target), `.${basename(target).slice(0, 100)}.${randomUUID()}${unfinished}`);

/** Deletes the incomplete files left by a killed host. */
export async function removeUnfinished(folder: string): Promise<void> {
  // Not all folders are the host's own: a drive may keep an unreadable one here, and another host its lock for a moment.
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    const path = join(folder, entry.name);
    if (entry.name.endsWith(unfinished)) await rm(path, { recursive: true, force: true });
    else if (entry.isDirectory()) await removeUnfinished(path);
  }
}

const queues = new Map<string, Promise<unknown>>();

/** Serializes operations on one file in call order, so that older content cannot overwrite newer. */
export function serialized<T>(path: string, work: () => Promise<T>): Promise<T> {
  const turn = (queues.get(path) ?? Promise.resolve()).then(work);
  const end = turn.then(
    () => {},
    () => {},
  );
  queues.set(path, end);
  void end.then(() => queues.get(path) === end && queues.delete(path));
  return turn;
}

/** Resolves when no such operation is in progress. */
export const settled = (): Promise<unknown> => Promise.all(queues.values());

/** Resolves with null instead of rejecting when the file is missing. */
export async function nullIfMissing<T>(work: Promise<T>): Promise<T | null> {
  try {
    return await work;
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code === 'ENOENT' || code === 'ENOTDIR') return null;
    throw error;
  }
}
