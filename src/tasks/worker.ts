/** The other end of `runTask`. */
import { useHost } from '../../bridge/client.ts';
import type { TaskMessage, TaskOutcome } from './run-task.ts';
import { tasks } from './tasks.ts';

onmessage = async ({ data: { name, argument, host } }: MessageEvent<TaskMessage>) => {
  useHost(host);
  const task = tasks[name] as (argument: unknown) => Promise<unknown>;
  let outcome: TaskOutcome;
  try {
    outcome = { result: await task(argument) };
  } catch (error) {
    // An error of a class of ours arrives as a plain one, with its message.
    outcome = { error: error instanceof Error ? error : new Error(String(error)) };
  }
  postMessage(outcome);
};
