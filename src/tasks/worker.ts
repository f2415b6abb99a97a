/** The other end of `runTask`. */
import { attachHost } from '../../bridge/client.ts';
import type { TaskMessage, TaskOutcome } from './run-task.ts';
import { tasks } from './tasks.ts';

onmessage = async ({ data: { name, argument, host } }: MessageEvent<TaskMessage>) => {
  attachHost(host);
  const task = tasks[name] as (argument: unknown) => Promise<unknown>;
  const answer = (outcome: TaskOutcome) => postMessage(outcome);
  try {
    answer({ result: await task(argument) });
  } catch (error) {
    // The class of an error is lost on the way, and its cause may be something that cannot be copied.
    answer({ error: new Error(error instanceof Error ? error.message : String(error)) });
  }
};
