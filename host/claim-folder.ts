/** Keeps a data folder for the panel that it was made for: another panel would receive the stored login. */
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { nullIfMissing, replaceFile } from './disk.ts';
import { StartError } from './start-error.ts';

/** Throws if the folder belongs to a panel with another key. Without a valid key nobody can sign in, so any folder will do. */
export async function claimFolder(folder: string, bootstrapKey = ''): Promise<void> {
  const key = Buffer.from(bootstrapKey.trim(), 'base64');
  if (key.length !== 32) return;
  const path = join(folder, 'panel.sha256');
  const digest = createHash('sha256').update(key).digest('hex');
  const stored = await nullIfMissing(readFile(path, 'utf8'));
  if (stored === null) await replaceFile(path, digest);
  else if (stored !== digest)
    throw new StartError(
      `This folder belongs to another panel: ${folder}\n` +
        'Give each brand a FLAVOR_ID of its own. With --home, each also needs a folder of its own.\n' +
        `If only the BOOTSTRAP_KEY has changed, delete ${path}`,
    );
}
