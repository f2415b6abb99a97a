/** Runs a user's script in a worker. The engine cannot interrupt its built-ins, so a timer terminates the worker. */
import { runTask } from './run-task.ts';
import type { Configuration } from './sandbox.ts';
import { scriptTimeLimit, scriptTimeout } from './script-limit.ts';

/** Milliseconds for loading the worker and the engine, which do not count as the script's time. */
const startAllowance = 2000;

export async function runScriptInWorker(script: string, config: Configuration): Promise<Configuration> {
  const stop = new AbortController();
  const timer = setTimeout(
    () => stop.abort(scriptTimeout(scriptTimeLimit)),
    scriptTimeLimit + startAllowance,
  );
  try {
    return await runTask('runScript', { script, config }, stop.signal);
  } finally {
    clearTimeout(timer);
  }
}
