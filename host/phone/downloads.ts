/** The user's download folder. */
import { constants, copyFile, mkdir, readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { extname, join, resolve } from 'node:path';
import { nullIfMissing } from '../disk.ts';

/** LUMVANE_DOWNLOADS overrides the folder; a relative path is resolved against the data folder. */
async function downloadFolder(dataFolder: string): Promise<string> {
  if (process.env.LUMVANE_DOWNLOADS) return resolve(dataFolder, process.env.LUMVANE_DOWNLOADS);
  // Linux desktops store the folder's localized name here.
  const configured = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs');
  const noted = /^XDG_DOWNLOAD_DIR="(.+)"/m.exec(
    (await nullIfMissing(readFile(configured, 'utf8'))) ?? '',
  )?.[1];
  return noted ? noted.replace('$HOME', homedir()) : join(homedir(), 'Downloads');
}

/** Copies the file to the download folder, numbering the name if it is taken. Returns the path. */
export async function saveToDownloads(dataFolder: string, source: string, name: string): Promise<string> {
  const folder = await downloadFolder(dataFolder);
  await mkdir(folder, { recursive: true });
  const safe = safeName(name);
  const ending = extname(safe);
  const start = safe.slice(0, safe.length - ending.length);
  for (let number = 0; ; number++) {
    const path = join(folder, number === 0 ? safe : `${start} (${number})${ending}`);
    try {
      await copyFile(source, path, constants.COPYFILE_EXCL);
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

/** Names can come from subscriptions, so remove path separators, leading dots and invalid characters. */
const safeName = (name: string) =>
  name
    .slice(0, 100)
    .replace(/[\p{Cc}/\\:*?"<>|]/gu, '_')
    .replace(/^[. ]+|[. ]+$/g, '') || 'file';
