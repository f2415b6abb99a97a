/** Finds stored files that no profile or script uses any more. */
import { bridge } from '../../bridge/client.ts';
import { appPath } from '../common/app-path.ts';

export async function findUnusedFiles(
  profileIds: readonly bigint[],
  scriptIds: readonly bigint[],
): Promise<string[]> {
  const found = await Promise.all([
    filesOfOthers(appPath.profiles, profileIds),
    filesOfOthers(appPath.providers, profileIds),
    filesOfOthers(appPath.scripts, scriptIds),
  ]);
  return found.flat();
}

/** The files in the folder that are not named after one of the IDs. Subfolders are skipped. */
async function filesOfOthers(folder: string, ids: readonly bigint[]): Promise<string[]> {
  const used = new Set(ids.map(String));
  const names = await bridge.call('file.list', folder);
  const paths = names
    .filter((name) => !used.has(name.replace(/\.[^.]*$/, '')))
    .map((name) => `${folder}/${name}`);
  const stats = await Promise.all(paths.map((path) => bridge.call('file.stat', path)));
  return paths.filter((_, i) => stats[i]?.isFolder === false);
}
