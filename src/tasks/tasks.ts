/** All work that runs in background workers: pure functions of one argument, loaded when they are first needed. */
import type { MakeRealProfileState } from '../models/task-data.ts';
import type { Configuration } from './sandbox.ts';

export const tasks = {
  finalConfig: async (state: MakeRealProfileState) =>
    (await import('./final-config/final-config.ts')).finalConfig(state),
  runScript: async ({ script, config }: { script: string; config: Configuration }) =>
    (await import('./sandbox.ts')).runScript(script, config),
};

export type Tasks = typeof tasks;
export type TaskName = keyof Tasks;
