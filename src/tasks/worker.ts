/** The worker side of `runTask`. */
import { attachHost } from '../../bridge/client.ts';
import type { TaskMessage, TaskOutcome } from './run-task.ts';
import { tasks } from './tasks.ts';

onmessage = async ({ data: { name, argument, host } }: MessageEvent<TaskMessage>) => {
  attachHost(host);
  const task = tasks[name] as (argument: unknown) => Promise<unknown>;
  const respond = (outcome: TaskOutcome) => postMessage(outcome);
  try {
    respond({ result: await task(argument) });
  } catch (error) {
    // Send only the message: the class is lost in transfer anyway, and the cause may not be cloneable.
    respond({ error: new Error(error instanceof Error ? error.message : String(error)) });
  }
};
