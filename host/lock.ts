/** Allows one host per data folder, since two would overwrite each other's data. */
import { once } from 'node:events';
import { open, readFile, rm } from 'node:fs/promises';
import { connect } from 'node:net';
import { join } from 'node:path';
import { nullIfMissing } from './disk.ts';
import { StartError } from './start-error.ts';

interface Holder {
  pid: number;
  address: string;
}

/** Locks the folder. Returns functions that record the host's URL and release the lock. */
export async function lockDataFolder(folder: string) {
  const path = join(folder, 'host.lock');
  for (;;) {
    try {
      const file = await open(path, 'wx');
      const write = async (address: string) => {
        await file.truncate();
        await file.write(JSON.stringify({ pid: process.pid, address }), 0);
      };
      await write('');
      return {
        write,
        async release() {
          await file.close();
          await rm(path, { force: true });
        },
      };
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
    const holder = readHolder(await nullIfMissing(readFile(path, 'utf8')));
    if (holder && (await isRunning(holder)))
      throw new StartError(
        `This folder is in use: ${folder}\nThe app runs at ${holder.address || 'another address'}`,
      );
    await rm(path, { force: true });
  }
}

function readHolder(text: string | null): Holder | null {
  try {
    return text ? (JSON.parse(text) as Holder) : null;
  } catch {
    return null;
  }
}

/** Also checks the port, because after a reboot another process may have the pid of a stale lock. */
async function isRunning({ pid, address }: Holder): Promise<boolean> {
  return isAlive(pid) && (!address || (await isListening(address)));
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

function isAlive(pid: number): boolean {
  if (pid === process.pid) return false;
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}
