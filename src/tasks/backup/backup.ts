/** Writes the backup archive: database, settings, and the files of the profiles and scripts in that database. */
import { Zip, ZipDeflate } from 'fflate';
import { bridge } from '../../../bridge/client.ts';
import { appPath } from '../../common/app-path.ts';
import { FileWriter } from '../../common/file-writer.ts';
import { openDatabase } from '../../database/database.ts';
import { ProfilesDao } from '../../database/profiles-dao.ts';
import { ScriptsDao } from '../../database/scripts-dao.ts';
import { databaseEntry, filesOf, largestBackup, settingsEntry } from './archive-format.ts';

const chunkSize = 128 * 1024;

/** Takes the serialized settings. Returns the archive's path; the caller moves or deletes the file. */
export async function backup(settings: string): Promise<string> {
  const work = appPath.temporaryFile();
  const archive = new ArchiveWriter(`${work}.zip`);
  try {
    const copy = `${work}/${databaseEntry}`;
    await bridge.call('sql.copy', appPath.database, copy);
    const files = await filesInDatabase(copy);
    await archive.add(databaseEntry, copy);
    await bridge.call('file.write', `${work}/${settingsEntry}`, settings);
    await archive.add(settingsEntry, `${work}/${settingsEntry}`);
    for (const name of files) {
      // Read from a copy: the app may replace the original meanwhile.
      const file = `${work}/file`;
      if (await bridge.call('file.copy', `${appPath.home}/${name}`, file)) await archive.add(name, file);
    }
    await archive.end();
    return archive.path;
  } catch (error) {
    await bridge.call('file.delete', archive.path);
    throw error;
  } finally {
    await bridge.call('file.delete', work);
  }
}

async function filesInDatabase(path: string): Promise<string[]> {
  const file = openDatabase(path);
  try {
    return filesOf(await new ProfilesDao(() => file).all(), await new ScriptsDao(() => file).all());
  } finally {
    await file.close();
  }
}

class ArchiveWriter {
  readonly #file: FileWriter;
  readonly #zip: Zip;
  #size = 0;

  constructor(readonly path: string) {
    this.#file = new FileWriter(path);
    this.#zip = new Zip((error, chunk) => {
      if (error) throw error;
      this.#file.add(chunk);
    });
  }

  async add(name: string, path: string): Promise<void> {
    // Higher levels take three times as long for a slightly smaller archive.
    const entry = new ZipDeflate(name, { level: 1 });
    this.#zip.add(entry);
    for (let start = 0; ; start += chunkSize) {
      const chunk = await bridge.call('file.read', path, start, chunkSize);
      const isLast = !chunk || chunk.length < chunkSize;
      this.#size += chunk?.length ?? 0;
      if (this.#size > largestBackup) throw new Error('The data is too large for a backup');
      entry.push(chunk ?? new Uint8Array(), isLast);
      await this.#file.writeWhenFull();
      if (isLast) return;
    }
  }

  async end(): Promise<void> {
    this.#zip.end();
    await this.#file.end();
  }
}
