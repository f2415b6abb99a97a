/** Starts the host. `options.mjs` lists the options. */
import { existsSync } from 'node:fs';
import { chmod, mkdir, realpath, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { removeUnfinished } from './disk.ts';
import { chooseEdition, type Edition } from './edition.ts';
import type { Device } from './handlers.ts';
import { LastPage } from './last-page.ts';
import { lockDataFolder } from './lock.ts';
import { readOptions } from './options.mjs';
import { PhoneFile } from './phone/phone-file.ts';
import { startServer, type Server } from './server.ts';
import { startServices } from './services.ts';
import { StartError } from './start-error.ts';

const options = readOptions(process.argv.slice(2));

function dataFolder(): string {
  if (process.platform === 'win32') return process.env.APPDATA ?? join(homedir(), 'AppData/Roaming');
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support');
  return process.env.XDG_DATA_HOME || join(homedir(), '.local/share');
}

async function start(): Promise<() => Promise<void>> {
  const edition = chooseEdition(options);
  const wanted = resolve(options.home ?? join(dataFolder(), edition.folderName));
  await createFolder(join(wanted, 'home'));
  const folder = await realpath(wanted);
  const lock = await lockDataFolder(folder);
  try {
    const host = await startIn(folder, edition);
    lock.write(host.address);
    console.log(`Lumvane runs at ${host.address}/`);
    return async () => {
      await host.stop();
      lock.release();
    };
  } catch (error) {
    // Otherwise the lock would count as held as soon as another process has this pid.
    lock.release();
    throw error;
  }
}

/** Node's recursive `mkdir` would report a read-only disk as "no such file". */
async function createFolder(path: string): Promise<void> {
  if (existsSync(path) || dirname(path) === path) return;
  await createFolder(dirname(path));
  try {
    await mkdir(path);
  } catch (error) {
    // Another host may have created it just now.
    if (!existsSync(path)) throw error;
  }
}

async function startIn(folder: string, edition: Edition) {
  const home = join(folder, 'home');
  // Profiles hold passwords.
  await chmod(folder, 0o700);
  await removeUnfinished(folder);
  await rm(join(home, 'temporary'), { recursive: true, force: true });

  const file = new PhoneFile(folder);
  await file.read();
  const { port, page = join(import.meta.dirname, '../page') } = options;
  // Before the server, so that no page is ever served without its brand.
  const running = await edition.start(folder, port && port + 1);

  const lastPage = new LastPage(folder, home, edition.folderName);
  let server: Server | null = null;
  const device: Device = {
    folder,
    home,
    file,
    address: () => server?.address ?? '',
    send: (event, data) => server?.send(event, data),
  };
  const services = startServices(device);
  server = await startServer({
    port,
    page: resolve(page),
    origins: options.origin,
    lastPage,
    // The file may be edited between two loads of the page.
    facts: {
      home,
      brand: running.brand,
      get platform() {
        return file.now.platform;
      },
      get sdk() {
        return file.now.sdk;
      },
    },
    handlers: services.handlers,
    routes: { ...services.routes, ...running.routes },
  });
  if (running.greeting) console.log(running.greeting);
  return {
    address: server.address,
    async stop() {
      running.stop?.();
      await server?.close();
      await services.stop();
      lastPage.stop();
    },
  };
}

let isStopping = false;

/** Shuts down on a signal, or when the parent process has exited. Either may come before the start is complete. */
function stopOnRequest(started: Promise<() => Promise<void>>): void {
  const end = () => {
    if (isStopping) return;
    isStopping = true;
    void started.then((stop) => stop()).finally(() => process.exit(0));
  };
  process.on('SIGINT', end);
  process.on('SIGTERM', end);
  setInterval(() => String(process.ppid) !== options.parent && end(), 500).unref();
}

function explain(error: unknown): unknown {
  if (error instanceof StartError) return error.message;
  const { code, syscall, message, path } = error as NodeJS.ErrnoException;
  if (code === 'EADDRINUSE')
    return `Port ${options.port} is in use. Choose another one: npm start -- --port N`;
  if (code === 'ENOSPC') return 'The disk is full. Free some space, and start Lumvane again.';
  if (path !== undefined && (code === 'EROFS' || code === 'EACCES'))
    return `The data folder cannot be used (${message}). Choose another one: npm start -- --home DIR`;
  // What the system refuses, such as writing to the folder, needs no stack trace.
  return syscall ? message : error;
}

try {
  const started = start();
  stopOnRequest(started);
  await started;
} catch (error) {
  console.error(explain(error));
  process.exit(1);
}
