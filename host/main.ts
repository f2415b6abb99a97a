/** Starts the host. `options.mjs` lists the options. */
import { chmod, mkdir, realpath, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { removeUnfinished } from './disk.ts';
import { chooseEdition, type Edition } from './edition.ts';
import { geoDataRoutes } from './geo-data.ts';
import type { Device } from './handlers.ts';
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
  const wanted = options.home ?? join(dataFolder(), edition.folderName);
  await mkdir(join(resolve(wanted), 'home'), { recursive: true });
  const folder = await realpath(wanted);
  const lock = await lockDataFolder(folder);
  try {
    const host = await startIn(folder, edition);
    await lock.write(host.address);
    console.log(`Lumvane runs at ${host.address}/`);
    return async () => {
      await host.stop();
      await lock.release();
    };
  } catch (error) {
    // Otherwise the lock would count as held as soon as another process has this pid.
    await lock.release();
    throw error;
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
    routes: { ...services.routes, ...geoDataRoutes, ...running.routes },
  });
  if (running.greeting) console.log(running.greeting);
  return {
    address: server.address,
    async stop() {
      running.stop?.();
      await server?.close();
      await services.stop();
    },
  };
}

let isStopping = false;

/** Shuts down on a signal, or when the parent process has exited. */
function stopWith(stop: () => Promise<void>): void {
  const parent = process.ppid;
  const end = () => {
    if (isStopping) return;
    isStopping = true;
    void stop().finally(() => process.exit(0));
  };
  process.on('SIGINT', end);
  process.on('SIGTERM', end);
  setInterval(() => process.ppid !== parent && end(), 500).unref();
}

function explain(error: unknown): unknown {
  if (error instanceof StartError) return error.message;
  const { code, syscall, message } = error as NodeJS.ErrnoException;
  if (code === 'EADDRINUSE')
    return `Port ${options.port} is in use. Choose another one: npm start -- --port N`;
  // What the system refuses, such as writing to the folder, needs no stack trace.
  return syscall ? message : error;
}

try {
  stopWith(await start());
} catch (error) {
  console.error(explain(error));
  process.exit(1);
}
