/** Files of the app: only inside its home folder, links included, and always replaced whole. */
import { randomUUID } from 'node:crypto';
import {
  appendFile,
  cp,
  lstat,
  mkdir,
  open,
  readdir,
  readFile,
  realpath,
  rename,
  rm,
  stat,
} from 'node:fs/promises';
import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import { BridgeError } from '../bridge/contract.ts';
import type { Handlers, Phone } from './handlers.ts';

type FileCalls = Pick<
  Handlers,
  | 'file.read'
  | 'file.readText'
  | 'file.write'
  | 'file.append'
  | 'file.stat'
  | 'file.list'
  | 'file.move'
  | 'file.copy'
  | 'file.delete'
>;

/** Ending of files that are not yet complete; what a killed host left of them is deleted at the next start. */
const unfinished = '.lumvane-unfinished';

export function fileCalls({ home }: Phone): FileCalls {
  const inHome = (path: string) => insideHome(home, path);
  /** The turn is taken at once, before anything is waited for, so that calls keep their order. */
  const change = <T>(path: string, work: (target: string) => Promise<T>) =>
    inTurn(resolve(home, path), async () => work(await inHome(path)));
  return {
    async 'file.read'(path, start, length) {
      const file = await orNothing(open(await inHome(path)));
      if (!file) return null;
      try {
        const size = (await file.stat()).size - start;
        const buffer = new Uint8Array(Math.max(0, Math.min(size, length ?? size)));
        const { bytesRead } = await file.read(buffer, 0, buffer.length, start);
        return buffer.subarray(0, bytesRead);
      } finally {
        await file.close();
      }
    },
    async 'file.readText'(path) {
      return orNothing(readFile(await inHome(path), 'utf8'));
    },
    async 'file.write'(path, content) {
      await change(path, (target) => replaceFile(target, content));
      return null;
    },
    async 'file.append'(path, content) {
      await change(path, async (target) => {
        await mkdir(dirname(target), { recursive: true });
        await appendFile(target, content, { flush: true });
      });
      return null;
    },
    async 'file.stat'(path) {
      const found = await orNothing(stat(await inHome(path)));
      return (
        found && { size: found.size, modified: Math.round(found.mtimeMs), isFolder: found.isDirectory() }
      );
    },
    async 'file.list'(path) {
      const names = (await orNothing(readdir(await inHome(path)))) ?? [];
      return names.filter((name) => !name.endsWith(unfinished)).toSorted();
    },
    'file.move': (from, to) =>
      change(to, async (target) => {
        const source = await inHome(from);
        if (!(await orNothing(lstat(source)))) return false;
        await mkdir(dirname(target), { recursive: true });
        await rename(source, target);
        return true;
      }),
    'file.copy': (from, to) =>
      change(to, async (target) => {
        const source = await inHome(from);
        if (!(await orNothing(lstat(source)))) return false;
        await mkdir(dirname(target), { recursive: true });
        const copy = unfinishedName(target);
        await cp(source, copy, { recursive: true });
        await rename(copy, target);
        return true;
      }),
    async 'file.delete'(path) {
      await change(path, async (target) => {
        if (target === home) throw new BridgeError('forbidden', 'The home folder itself cannot be deleted');
        await rm(target, { recursive: true, force: true });
      });
      return null;
    },
  };
}

/** Follows links before it compares, also those of folders above a file that does not exist yet. */
export async function insideHome(home: string, path: string): Promise<string> {
  const full = resolve(home, path);
  let existing = full;
  let real = await orNothing(realpath(existing));
  while (real === null) {
    const entry = await orNothing(lstat(existing));
    // A link that leads nowhere has no real path, but writing through it would make its target.
    if (entry?.isSymbolicLink()) throw outside(path);
    // Otherwise something with this name was made a moment ago.
    if (!entry) existing = dirname(existing);
    real = await orNothing(realpath(existing));
  }
  const target = join(real, relative(existing, full));
  if (target !== home && !target.startsWith(home + sep)) throw outside(path);
  return target;
}

const outside = (path: string) => new BridgeError('forbidden', `${path} is not inside the home folder`);

/** Writes beside the target and renames, so that the file is always the old or the new one. */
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

/** Makes the new name itself last. Windows has no such call and needs none. */
async function syncFolder(folder: string): Promise<void> {
  if (process.platform === 'win32') return;
  const handle = await open(folder);
  try {
    await handle.sync();
  } finally {
    await handle.close();
  }
}

const unfinishedName = (target: string) =>
  join(dirname(target), `.${basename(target).slice(0, 100)}.${randomUUID()}${unfinished}`);

/** Deletes what a host that was killed left half written. */
export async function removeUnfinished(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true, recursive: true }))
    if (entry.name.endsWith(unfinished))
      await rm(join(entry.parentPath, entry.name), { recursive: true, force: true });
}

const queues = new Map<string, Promise<unknown>>();

/** Work on one file runs in the order in which it was asked for, or an older content could win. */
export function inTurn<T>(path: string, work: () => Promise<T>): Promise<T> {
  const turn = (queues.get(path) ?? Promise.resolve()).then(work);
  const end = turn.then(
    () => {},
    () => {},
  );
  queues.set(path, end);
  void end.then(() => queues.get(path) === end && queues.delete(path));
  return turn;
}

/** None in place of the error for a missing file. */
export async function orNothing<T>(work: Promise<T>): Promise<T | null> {
  try {
    return await work;
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code === 'ENOENT' || code === 'ENOTDIR') return null;
    throw error;
  }
}
