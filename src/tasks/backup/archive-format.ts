/** The entries and size limits of a backup archive. */
import type { Profile } from '../../models/profile.ts';
import type { Script } from '../../models/overwrite.ts';

export const settingsEntry = 'config.json';
export const databaseEntry = 'database.sqlite';

/** Archive paths of the profile and script files; the same as their paths in the home folder. */
export const filesOf = (profiles: readonly Pick<Profile, 'id'>[], scripts: readonly Pick<Script, 'id'>[]) => [
  ...profiles.map(({ id }) => `profiles/${id}.yaml`),
  ...scripts.map(({ id }) => `scripts/${id}.js`),
];

/** Uncompressed bytes. Larger backups are neither created nor unpacked, so that no archive can fill the disk. */
export const largestBackup = 2 * 1024 ** 3;
/** The settings are read into memory as one string. */
export const largestSettings = 32 * 1024 ** 2;

/** Why an archive is rejected. */
export type ArchiveProblem = 'damaged' | 'incomplete' | 'noSettings' | 'tooLarge' | 'unreadable';

export class BadArchive extends Error {
  constructor(readonly problem: ArchiveProblem) {
    super(`Invalid archive: ${problem}`);
  }
}
