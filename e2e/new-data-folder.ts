import { mkdir, mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Creates a data folder whose settings put the proxy on `port`, so that tests do not collide. */
export async function newDataFolder(port: number, settings: object = {}): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'lumvane-'));
  await mkdir(join(folder, 'home'));
  const config = JSON.stringify({ ...settings, patchBraskConfig: { 'mixed-port': port } });
  await writeFile(join(folder, 'home/shared_preferences.json'), JSON.stringify({ config, version: 1 }));
  return folder;
}
