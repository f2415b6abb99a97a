/**
 * Locks that outlive no owner. A lock is a folder with one file, which describes the owner. The folder is prepared beside
 * its place and then renamed: that takes effect at once, fails if there is a lock, and needs no hard links, which some
 * disks lack. Plain JavaScript, because scripts use it before the packages are installed.
 */
import { randomUUID } from 'node:crypto';
import {
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';

/** Names the file in all locks of this process, so that no process can delete the lock of another. */
const own = randomUUID();

/**
 * Returns null when this process has the lock, else the content written by the owner. `isHeld` tells from the content
 * whether the owner is alive.
 * @param {string} path
 * @param {string} content
 * @param {(content: string) => boolean | Promise<boolean>} isHeld
 * @returns {Promise<string | null>}
 */
export async function takeLock(path, content, isHeld) {
  const prepared = `${path}.${own}`;
  for (;;) {
    // First, because on a full disk the room of a stale lock is needed for the next.
    for (const file of filesOf(path)) {
      const owner = read(file);
      if (owner === null) continue;
      if (await isHeld(owner)) return owner;
      removeFile(file);
    }
    removeEmpty(path);
    try {
      mkdirSync(prepared);
      writeFileSync(join(prepared, own), content);
      if (place(prepared, path)) return null;
    } finally {
      rmSync(prepared, { recursive: true, force: true });
    }
  }
}

/** Replaces the content of a lock that this process has by one that is not shorter. */
export function updateLock(path, content) {
  // Within the file, so that it works on a full disk, too.
  writeFileSync(join(path, own), content, { flag: 'r+' });
}

/** Has no effect on the lock of another process. */
export function releaseLock(path) {
  rmSync(join(path, own), { force: true });
  removeEmpty(path);
}

/** Returns whether it was possible. An empty folder is replaced, except on Windows, which reports EPERM for any folder. */
const place = (prepared, path) =>
  nullAfter(['ENOTEMPTY', 'EEXIST', 'ENOTDIR', 'EPERM'], () => {
    renameSync(prepared, path);
    return true;
  }) ?? false;

/** Earlier versions made the lock itself a file. */
const filesOf = (path) =>
  nullAfter(['ENOENT', 'ENOTDIR'], () => readdirSync(path).map((name) => join(path, name))) ?? [path];

const read = (file) => nullAfter(['ENOENT', 'EISDIR'], () => readFileSync(file, 'utf8'));

function removeFile(file) {
  try {
    unlinkSync(file);
  } catch (error) {
    // Another process may have removed it, or have put its own lock in place of an earlier version's.
    if (statSync(file, { throwIfNoEntry: false })?.isFile()) throw error;
  }
}

const removeEmpty = (folder) =>
  nullAfter(['ENOTEMPTY', 'EEXIST', 'ENOENT', 'ENOTDIR'], () => rmdirSync(folder));

/** Returns the result, or null after an error with one of the codes. */
function nullAfter(codes, work) {
  try {
    return work();
  } catch (error) {
    if (codes.includes(error.code)) return null;
    throw error;
  }
}

/**
 * Whether another process has this id. A lock with the id of this one is left from an earlier process.
 * @param {string | number} pid
 */
export function isAlive(pid) {
  const id = Number(pid);
  // To the system, 0 means this process and its relatives.
  if (id === process.pid || id === 0) return false;
  try {
    process.kill(id, 0);
    return true;
  } catch (error) {
    return error.code === 'EPERM';
  }
}
