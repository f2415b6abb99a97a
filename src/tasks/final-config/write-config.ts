/** Writes the core's configuration file from the worker: sending megabytes from the page would stall the screen. */
import { bridge } from '../../../bridge/client.ts';
import { appPath } from '../../common/app-path.ts';
import type { MakeRealProfileState } from '../../models/task-data.ts';
import { finalConfig } from './final-config.ts';

export interface ConfigToWrite {
  state: MakeRealProfileState;
  /** The file is left alone if the new configuration has this fingerprint. */
  unless: string | null;
}

/** Returns the configuration's fingerprint. */
export async function writeConfig({ state, unless }: ConfigToWrite): Promise<string> {
  const { yaml, md5 } = finalConfig(state);
  if (md5 !== unless) await bridge.call('file.write', appPath.config, yaml);
  return md5;
}
