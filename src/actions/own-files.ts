import { appPath } from '../common/app-path.ts';
import { geoItems } from '../models/geo-data.ts';

/** Whether a file may be replaced that a downloaded profile names: it lies in the home folder and is not the app's own. */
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

/** Some phones do not tell small letters from capital ones. */
function normalized(path: string): string {
  const parts: string[] = [];
  for (const part of path.toLowerCase().split(/[\\/]/))
    if (part === '..') parts.pop();
    else if (part !== '.') parts.push(part);
  return parts.join('/');
}
