/** Keeps paths that come from the page or a profile inside the home folder. */
import { lstat, realpath } from 'node:fs/promises';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { BridgeError } from '../bridge/contract.ts';
import { nullIfMissing } from './disk.ts';

/**
 * Returns the real path, or throws if it is outside `home`. Resolves symlinks, also in the parent folders of
 * a file that does not exist yet.
 */
export async function insideHome(home: string, path: string): Promise<string> {
  const full = resolve(home, path);
  let existing = full;
  let real = await nullIfMissing(realpath(existing));
  while (real === null) {
    const entry = await nullIfMissing(lstat(existing));
    // A dangling symlink has no real path, but writing through it would create its target.
    if (entry?.isSymbolicLink()) throw outside(path);
    // If the entry exists, it was created just now, so retry the same path.
    if (!entry) existing = dirname(existing);
    real = await nullIfMissing(realpath(existing));
  }
  const target = join(real, relative(existing, full));
  if (target !== home && !target.startsWith(home + sep)) throw outside(path);
  return target;
}

const outside = (path: string) => new BridgeError('forbidden', `${path} is not inside the home folder`);
