import { appPath } from '../common/app-path.ts';
import { geoItems } from '../models/geo-data.ts';

/** Whether a path from a downloaded profile may be overwritten: it is in the home folder and not the app's own. */
export function isForeignFile(path: string): boolean {
  const { home } = appPath;
  const full = normalized(/^([a-z]:)?[\\/]/i.test(path) ? path : `${home}/${path}`);
  const isIn = (folder: string) => full.startsWith(normalized(folder));
  if (isIn(`${appPath.providers}/`)) return true;
  const { config, database, profileIndex, backup, restore, profiles, scripts, temporary } = appPath;
  const own = [config, database, profileIndex, backup, restore, profiles, scripts, temporary];
  const inHome = ['shared_preferences.json', ...geoItems.map(({ fileName }) => fileName)];
  return isIn(`${home}/`) && ![...own, ...inHome.map((name) => `${home}/${name}`)].some(isIn);
}

/** Lower-cased, since some file systems are case-insensitive. */
function normalized(path: string): string {
  const parts: string[] = [];
  for (const part of path.toLowerCase().split(/[\\/]/))
    if (part === '..') parts.pop();
    else if (part !== '.') parts.push(part);
  return parts.join('/');
}
