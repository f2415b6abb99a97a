/** Runs `npm start` as a user does, with a temporary data folder and any free port. */
import { spawn } from 'node:child_process';
import { waitForAddress } from './start-host.ts';

export async function runStartCommand(
  folder: string,
  options: readonly string[] = [],
  env: NodeJS.ProcessEnv = {},
) {
  const command = spawn('npm', ['start', '--', '--home', folder, '--port', '0', ...options], {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { ...process.env, ...env },
  });
  // The pipes close with the last process that writes to them, which is the host.
  const closed = new Promise((resolve) => command.once('close', resolve));
  return {
    ...(await waitForAddress(command)),
    async stop() {
      command.kill();
      await closed;
    },
  };
}
