/** Allows one host per data folder, since two would overwrite each other's data. */
import { once } from 'node:events';
import { connect } from 'node:net';
import { join } from 'node:path';
import { isAlive, releaseLock, takeLock, updateLock } from './lock-file.mjs';
import { StartError } from './start-error.ts';

interface Holder {
  pid: number;
  address: string;
}

/** Locks the folder. Returns functions that record the host's URL and release the lock. */
export async function lockDataFolder(folder: string) {
  const path = join(folder, 'host.lock');
  const content = (address: string) => JSON.stringify({ pid: process.pid, address } satisfies Holder);
  const holder = await takeLock(path, content(''), isRunning);
  if (holder !== null)
    throw new StartError(
      `This folder is in use: ${folder}\nThe app runs at ${read(holder)?.address || 'another address'}`,
    );
  return {
    write: (address: string) => updateLock(path, content(address)),
    release: () => releaseLock(path),
  };
}

function read(content: string): Holder | null {
  try {
    return JSON.parse(content) as Holder;
  } catch {
    return null;
  }
}

/** Also checks the port, because after a reboot another process may have the pid of a stale lock. */
async function isRunning(content: string): Promise<boolean> {
  const holder = read(content);
  return !!holder && isAlive(holder.pid) && (!holder.address || (await isListening(holder.address)));
}

function isListening(address: string): Promise<boolean> {
  const { hostname, port } = new URL(address);
  const socket = connect(Number(port), hostname);
  return once(socket, 'connect')
    .then(
      () => true,
      () => false,
    )
    .finally(() => socket.destroy());
}
