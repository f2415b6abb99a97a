/*
 * Generates placeholder icons as SVG files and reuses them. The file name comes from a hash of
 * package name and label, so a changed label leads to a new file and an existing one needs no
 * update. The same hash supplies the hue.
 */
import { createHash } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { nullIfMissing, replaceFile } from '../disk.ts';

/** Returns the path of a generated icon: the app's first letter on a colour derived from its name. */
export async function packageIcon(
  home: string,
  { packageName, label }: { packageName: string; label: string },
): Promise<string> {
  const digest = createHash('sha256').update(`${packageName} ${label}`).digest();
  const path = join(home, 'temporary', 'package-icons', `${digest.toString('hex').slice(0, 32)}.svg`);
  if (!(await nullIfMissing(stat(path))))
    await replaceFile(path, drawing(label, digest.readUInt16BE() % 360));
  return path;
}

/**
 * Writing the first character as a numeric reference makes escaping unnecessary: `<` becomes
 * `&#60;`. An empty label shows `?`, code 63.
 */
const drawing = (label: string, hue: number) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 48 48"><rect width="48" height="48" rx="12" fill="hsl(${hue} 55% 45%)"/><text x="24" y="33" font-family="sans-serif" font-size="26" text-anchor="middle" fill="#fff">&#${label.codePointAt(0) ?? 63};</text></svg>`;
