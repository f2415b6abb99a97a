/** The file that holds an override script's source. */
import { bridge } from '../../bridge/client.ts';
import { now } from '../../values/time.ts';
import { appPath } from '../common/app-path.ts';
import type { Script } from '../models/overwrite.ts';

/** Returns null if the file was never written. */
export const readScript = (id: bigint): Promise<string | null> =>
  bridge.call('file.readText', appPath.script(id));

/** Returns the script with its new update time, for the caller to store. */
export async function saveScript(script: Script, text: string): Promise<Script> {
  await bridge.call('file.write', appPath.script(script.id), text);
  return { ...script, lastUpdateTime: now() };
}
