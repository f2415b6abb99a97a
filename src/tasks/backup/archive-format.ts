/** What a backup archive holds, and how much of it. */
import type { Profile } from '../../models/profile.ts';
import type { Script } from '../../models/overwrite.ts';

export const settingsEntry = 'config.json';
export const databaseEntry = 'database.sqlite';

/** The files of profiles and scripts, by their paths in the archive, which are those in the home folder. */
export const filesOf = (profiles: readonly Pick<Profile, 'id'>[], scripts: readonly Pick<Script, 'id'>[]) => [
  ...profiles.map(({ id }) => `profiles/${id}.yaml`),
  ...scripts.map(({ id }) => `scripts/${id}.js`),
];

/** Bytes before packing. Larger backups are neither made nor unpacked, so that no archive can fill the phone. */
export const largestBackup = 2 * 1024 ** 3;
/** The settings are read as one text. */
export const largestSettings = 32 * 1024 ** 2;

/** Why an archive is refused. */
export type ArchiveFault =
  | 'damaged'
  | 'incomplete'
  | 'noSettings'
  | 'outsidePath'
  | 'tooLarge'
  | 'unreadable';

export class BadArchive extends Error {
  constructor(readonly fault: ArchiveFault) {
    super(`The archive is refused: ${fault}`);
  }
}
