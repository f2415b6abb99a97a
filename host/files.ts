/** The app's file calls. Confined to the home folder, even through symlinks; writes are atomic. */
import { appendFile, cp, lstat, mkdir, open, readdir, readFile, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { BridgeError } from '../bridge/contract.ts';
import { serialized, nullIfMissing, replaceFile, unfinished, unfinishedName } from './disk.ts';
import type { Device, Handlers } from './handlers.ts';
import { insideHome } from './inside-home.ts';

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
  | 'file.copyBundled'
  | 'file.delete'
>;

/**
 * Reads go straight to the disk, while changes wait in the queue of the path they change. Written
 * and copied files appear by rename, so a concurrent read finds the old or the new file, not half
 * of one.
 */
export function fileCalls({ home }: Device): FileCalls {
  const inHome = (path: string) => insideHome(home, path);
  /** Joins the file's queue before any await, so that calls keep their order. */
  const change = <T>(path: string, work: (target: string) => Promise<T>) =>
    serialized(resolve(home, path), async () => work(await inHome(path)));
  return {
    async 'file.read'(path, start, length) {
      // The path check runs before `nullIfMissing` is called, so a forbidden path still rejects
      // instead of reading as null.
      const file = await nullIfMissing(open(await inHome(path)));
      if (!file) return null;
      try {
        const size = (await file.stat()).size - start;
        // With 7 bytes, start 3 and length 10, the remaining size is 4 and so is the buffer. A
        // start beyond the end gives a negative size, hence the lower bound of 0.
        const buffer = new Uint8Array(Math.max(0, Math.min(size, length ?? size)));
        const { bytesRead } = await file.read(buffer, 0, buffer.length, start);
        // The file may have shrunk since its size was taken, so unfilled bytes are cut off.
        return buffer.subarray(0, bytesRead);
      } finally {
        await file.close();
      }
    },
    async 'file.readText'(path) {
      return nullIfMissing(readFile(await inHome(path), 'utf8'));
    },
    async 'file.write'(path, content) {
      await change(path, (target) => replaceFile(target, content));
      return null;
    },
    async 'file.append'(path, content) {
      await change(path, async (target) => {
        await mkdir(dirname(target), { recursive: true });
        // Appends in place, without a temporary copy; `flush` writes the data through to the disk
        // before the file is closed.
        await appendFile(target, content, { flush: true });
      });
      return null;
    },
    async 'file.stat'(path) {
      const found = await nullIfMissing(stat(await inHome(path)));
      return (
        found && { size: found.size, modified: Math.round(found.mtimeMs), isFolder: found.isDirectory() }
      );
    },
    async 'file.list'(path) {
      const names = (await nullIfMissing(readdir(await inHome(path)))) ?? [];
      // Hides copies still being written. The order of `readdir` is not guaranteed, hence the
      // sorting.
      return names.filter((name) => !name.endsWith(unfinished)).toSorted();
    },
    'file.move': (from, to) =>
      change(to, async (target) => {
        const source = await inHome(from);
        // Checked before `mkdir`, so that a missing source yields false and leaves no empty
        // folders.
        if (!(await nullIfMissing(lstat(source)))) return false;
        await mkdir(dirname(target), { recursive: true });
        await rename(source, target);
        return true;
      }),
    'file.copy': (from, to) =>
      change(to, async (target) => {
        const source = await inHome(from);
        if (!(await nullIfMissing(lstat(source)))) return false;
        await mkdir(dirname(target), { recursive: true });
        // Copying a folder takes many steps, so it happens under a temporary name. That name is in
        // the target's folder, which keeps the final rename within one file system.
        const copy = unfinishedName(target);
        await cp(source, copy, { recursive: true });
        await rename(copy, target);
        return true;
      }),
    async 'file.copyBundled'(path) {
      // Only the last part of the path selects the bundled file: `x/ASN.mmdb` receives
      // `data/ASN.mmdb`.
      await change(path, async (target) =>
        replaceFile(target, await readFile(join(import.meta.dirname, 'data', basename(target)))),
      );
      return null;
    },
    async 'file.delete'(path) {
      await change(path, async (target) => {
        if (target === home) throw new BridgeError('forbidden', 'The home folder itself cannot be deleted');
        // `force` makes deleting a missing file succeed.
        await rm(target, { recursive: true, force: true });
      });
      return null;
    },
  };
}
