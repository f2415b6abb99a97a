/**
 * Locks that outlive no owner: a lock file names its owner from the first moment, and is removed once that is dead.
 * Plain JavaScript, because scripts use it before the packages are installed.
 */
import { randomUUID } from 'node:crypto';
import { linkSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';

/**
 * Returns null when this process has the lock, else the content written by the owner. `isHeld` tells from the content
 * whether the owner is alive.
 * @param {string} path
 * @param {string} content
 * @param {(content: string) => boolean | Promise<boolean>} isHeld
 * @returns {Promise<string | null>}
 */
export async function takeLock(path, content, isHeld) {
  for (;;) {
    if (create(path, content)) return null;
    const owner = read(path);
    if (owner === null) continue;
    if (await isHeld(owner)) return owner;
    await removeStale(path, isHeld);
  }
}

/** One process at a time, because a second one would remove the lock that the first takes next. */
async function removeStale(path, isHeld) {
  const guard = `${path}.stale`;
  if ((await takeLock(guard, String(process.pid), isAlive)) !== null) return pause(10);
  try {
    const owner = read(path);
    if (owner !== null && !(await isHeld(owner))) rmSync(path);
  } finally {
    rmSync(guard);
  }
}

/** A link appears together with the file's content, and never replaces another file. */
function create(path, content) {
  const copy = `${path}.${randomUUID()}`;
  writeFileSync(copy, content, { flag: 'wx' });
  try {
    linkSync(copy, path);
    return true;
  } catch (error) {
    if (error.code === 'EEXIST') return false;
    throw error;
  } finally {
    rmSync(copy);
  }
}

function read(path) {
  try {
    return readFileSync(path, 'utf8');
  } catch (error) {
    if (error.code === 'ENOENT') return null;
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
