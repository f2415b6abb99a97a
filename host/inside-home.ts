/** Keeps paths that come from the page or a profile inside the home folder. */
import { lstat, realpath } from 'node:fs/promises';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { BridgeError } from '../bridge/contract.ts';
import { orNothing } from './disk.ts';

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
