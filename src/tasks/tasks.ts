/** All work that runs in background workers: pure functions of one argument, loaded when they are first needed. */
import type { Configuration } from './sandbox.ts';

export const tasks = {
  runScript: async ({ script, config }: { script: string; config: Configuration }) =>
    (await import('./sandbox.ts')).runScript(script, config),
};

export type Tasks = typeof tasks;
export type TaskName = keyof Tasks;
