/**
 * Locks that outlive no owner. A lock is a folder with one file, which describes the owner. The folder is prepared beside
 * its place and then renamed: that takes effect at once, fails if there is a lock, and needs no hard links, which some
 * disks lack. Plain JavaScript, because scripts use it before the packages are installed.
 */
import { randomUUID } from 'node:crypto';
import {
  existsSync,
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
import { setTimeout as pause } from 'node:timers/promises';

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
  for (let attempt = 1; ; attempt++) {
    try {
      // First, because on a full disk the room of a stale lock is needed for the next.
      for (const file of filesOf(path)) {
        const owner = readFileSync(file, 'utf8');
        if (await isHeld(owner)) return owner;
        unlinkSync(file);
      }
      if (existsSync(path)) removeFolder(path);
      mkdirSync(prepared);
      writeFileSync(join(prepared, own), content);
      renameSync(prepared, path);
      return null;
    } catch (error) {
      // Usually another process has just taken or released the lock, or a virus scanner is reading it.
      if (attempt === 8) throw error;
    } finally {
      rmSync(prepared, { recursive: true, force: true });
    }
    await pause(2 ** attempt);
  }
}

/** Replaces the content of a lock that this process has by one that is not shorter. */
export function updateLock(path, content) {
  // Within the file, so that it works on a full disk, too.
  writeFileSync(join(path, own), content, { flag: 'r+' });
}

/** Has no effect on the lock of another process. */
export function releaseLock(path) {
  try {
    unlinkSync(join(path, own));
    removeFolder(path);
  } catch {
    // What is left without an owner does not count as a lock.
  }
}

/** Earlier versions made the lock itself a file. */
function filesOf(path) {
  if (!existsSync(path)) return [];
  if (!statSync(path).isDirectory()) return [path];
  const entries = readdirSync(path, { withFileTypes: true });
  return entries.filter((entry) => entry.isFile()).map(({ name }) => join(path, name));
}

/** Fails if there is a lock in it. Some network drives create folders of their own there. */
function removeFolder(path) {
  for (const entry of readdirSync(path, { withFileTypes: true }))
    if (!entry.isFile()) rmSync(join(path, entry.name), { recursive: true });
  rmdirSync(path);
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
