/** All work that runs in background workers: functions of one argument, loaded when they are first needed. */
import type { MakeRealProfileState } from '../models/task-data.ts';
import type { ConfigToWrite } from './final-config/write-config.ts';
import type { OldData } from './migration/old-to-now.ts';
import type { Configuration } from './sandbox.ts';

/**
 * The worker finds a task by its key here and passes on the single `argument` of the message, so a
 * task cannot take a second parameter. The type imports above vanish at build time; only the
 * `import()` in a task loads its code.
 */
export const tasks = {
  finalConfig: async (state: MakeRealProfileState) =>
    (await import('./final-config/final-config.ts')).finalConfig(state),
  writeConfig: async (config: ConfigToWrite) =>
    (await import('./final-config/write-config.ts')).writeConfig(config),
  // Two values travel as one object. No limit is passed, so `scriptTimeLimit` applies.
  runScript: async ({ script, config }: { script: string; config: Configuration }) =>
    (await import('./sandbox.ts')).runScript(script, config),
  hasProxies: async (bytes: Uint8Array) => (await import('./has-proxies.ts')).hasProxies(bytes),
  backup: async (settings: string) => (await import('./backup/backup.ts')).backup(settings),
  restore: async () => (await import('./backup/restore.ts')).restore(),
  oldToNow: async (old: OldData) => (await import('./migration/old-to-now.ts')).oldToNow(old),
};

export type Tasks = typeof tasks;
export type TaskName = keyof Tasks;
