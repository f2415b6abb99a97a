/** Runs a task in a worker of its own. Argument and result are copied, so nothing is shared. */
import { host } from '../../bridge/client.ts';
import type { HostAddress } from '../../bridge/host-connection.ts';
import type { TaskName, Tasks } from './tasks.ts';

type Argument<N extends TaskName> = Parameters<Tasks[N]>[0];
type Result<N extends TaskName> = Awaited<ReturnType<Tasks[N]>>;

export interface TaskMessage {
  name: TaskName;
  argument: unknown;
  host: HostAddress;
}
export type TaskOutcome = { result: unknown } | { error: Error };

export async function runTask<N extends TaskName>(name: N, argument: Argument<N>): Promise<Result<N>> {
  // Tests in Node have no such workers. The page's build drops this branch and with it a second copy of all tasks.
  if (import.meta.env.SSR) {
    const { tasks } = await import('./tasks.ts');
    const task = tasks[name] as (argument: Argument<N>) => Promise<Result<N>>;
    return structuredClone(await task(structuredClone(argument)));
  }
  const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' });
  try {
    return await new Promise<Result<N>>((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<TaskOutcome>) =>
        'error' in data ? reject(data.error) : resolve(data.result as Result<N>);
      worker.onerror = (event) => reject(new Error(event.message || 'The background task did not start'));
      worker.postMessage({ name, argument, host: host.address } satisfies TaskMessage);
    });
  } finally {
    worker.terminate();
  }
}
