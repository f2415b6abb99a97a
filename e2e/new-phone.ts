import { mkdir, mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** The folder of a phone on which the proxy will listen on a port that nobody else uses. */
export async function newPhone(port: number): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'lumvane-'));
  await mkdir(join(folder, 'home'));
  const config = JSON.stringify({ patchBraskConfig: { 'mixed-port': port } });
  await writeFile(join(folder, 'home/shared_preferences.json'), JSON.stringify({ config, version: 1 }));
  return folder;
}
