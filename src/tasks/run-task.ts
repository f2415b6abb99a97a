/** Runs a task in a worker of its own. Argument and result are copied, so nothing is shared. */
import { bridge, host } from '../../bridge/client.ts';
import { BridgeError } from '../../bridge/contract.ts';
import type { HostAddress } from '../../bridge/host-connection.ts';
import { deferred } from '../common/timing.ts';
import type { TaskName, Tasks } from './tasks.ts';

type Argument<N extends TaskName> = Parameters<Tasks[N]>[0];
type Result<N extends TaskName> = Awaited<ReturnType<Tasks[N]>>;

export interface TaskMessage {
  name: TaskName;
  argument: unknown;
  host: HostAddress;
}
export type TaskOutcome = { result: unknown } | { error: Error };

/** Aborting `signal` while the task runs terminates its worker and rejects with the signal's reason. */
export async function runTask<N extends TaskName>(
  name: N,
  argument: Argument<N>,
  signal?: AbortSignal,
): Promise<Result<N>> {
  // Tests in Node have no such workers. The page's build drops this branch and with it a second copy of all tasks.
  if (import.meta.env.SSR) {
    const { tasks } = await import('./tasks.ts');
    const task = tasks[name] as (argument: Argument<N>) => Promise<Result<N>>;
    return structuredClone(await task(structuredClone(argument)));
  }
  const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' });
  const { promise, resolve, reject } = deferred<Result<N>>();
  worker.onmessage = ({ data }: MessageEvent<TaskOutcome>) =>
    'error' in data ? reject(data.error) : resolve(data.result as Result<N>);
  worker.onerror = (event) => reject(new Error(event.message || 'The background task did not start'));
  signal?.addEventListener('abort', () => reject(signal.reason as Error));
  // Only the page reconnects to a restarted host. The worker would wait for the old one forever.
  const { token } = host.facts;
  const stopWatching = bridge.onState(() => {
    if (host.facts.token !== token) reject(new BridgeError('lost', 'The connection to the host was lost'));
  });
  try {
    worker.postMessage({ name, argument, host: host.address } satisfies TaskMessage);
    return await promise;
  } finally {
    stopWatching();
    worker.terminate();
  }
}
