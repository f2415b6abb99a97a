/** Starts a real host in a temporary folder, for every test that is more than a unit test. */
import { spawn, type ChildProcessByStdio } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import type { Readable } from 'node:stream';
import { WebSocket as NodeSocket } from 'ws';
import { attachHost } from '../bridge/client.ts';
import type { BrandValues } from '../bridge/contract.ts';
import { findHost, type HostAddress } from '../bridge/host-connection.ts';

/** The folder of the built page and host; each run of the tests has its own. */
const built = () => resolve(process.env.LUMVANE_DIST ?? 'dist');

export interface TestHost extends HostAddress {
  /** The data folder, which contains `home` and `phone.json`. */
  folder: string;
  port: number;
  /** Everything that the host has printed. */
  output(): string;
  kill(signal?: NodeJS.Signals): Promise<void>;
  /** Kills the host and deletes its folder. */
  stop(): Promise<void>;
}

export interface HostOptions {
  /** An earlier host's data folder, to restart on its data. */
  folder?: string;
  port?: number;
  origins?: string[];
  /** A brand's settings, or 'sample' for the provider that `npm start` runs. Without one it is the base app. */
  brand?: BrandValues | 'sample';
}

export async function startHost({
  folder,
  port = 0,
  origins = [],
  brand,
}: HostOptions = {}): Promise<TestHost> {
  const home = folder ?? (await mkdtemp(join(tmpdir(), 'lumvane-')));
  const child = spawn(
    process.execPath,
    [
      '--require',
      resolve('testing/no-network.cjs'),
      join(built(), 'host/main.js'),
      ...(await editionArguments(home, brand)),
      '--home',
      home,
      '--port',
      String(port),
      '--page',
      join(built(), 'page'),
      ...origins.flatMap((origin) => ['--origin', origin]),
    ],
    {
      stdio: ['ignore', 'pipe', 'pipe'],
      // Keeps tests away from the user's download folder and programs.
      env: { LUMVANE_DOWNLOADS: 'downloads', LUMVANE_OPENER: '', ...process.env },
    },
  );
  const ended = new Promise<void>((done) => child.once('exit', () => done()));
  const { address, output } = await waitForAddress(child);
  const kill = async (signal: NodeJS.Signals = 'SIGKILL') => {
    child.kill(signal);
    await ended;
  };
  return {
    ...(await findHost(address)),
    folder: home,
    port: Number(new URL(address).port),
    output,
    kill,
    async stop() {
      await kill();
      await rm(home, { recursive: true, force: true });
    },
  };
}

/** Waits until the host prints its URL, and keeps collecting what it prints. */
export async function waitForAddress(child: ChildProcessByStdio<null, Readable, Readable>) {
  let output = '';
  const address = await new Promise<string>((found, failed) => {
    const read = (data: string) => {
      output += data;
      const match = /Lumvane runs at (http:\S+)\//.exec(output);
      if (match?.[1]) found(match[1]);
    };
    for (const stream of [child.stdout, child.stderr]) stream.setEncoding('utf8').on('data', read);
    child.once('close', () => failed(new Error(`The host did not start:\n${output}`)));
  });
  return { address, output: () => output };
}

async function editionArguments(folder: string, brand: HostOptions['brand']): Promise<string[]> {
  if (!brand) return ['--base'];
  if (brand === 'sample') return [];
  const file = join(folder, 'brand.env');
  const lines = Object.entries(brand).map(([key, value = '']) => `${key}="${value}"\n`);
  await writeFile(file, lines.join(''));
  return ['--brand', file];
}

/** A WebSocket class for Node tests that sends an Origin header, as a browser would. */
export function socketFrom(origin: string) {
  return class extends NodeSocket {
    constructor(address: string) {
      super(address, { origin });
      // Errors are handled through the close event that follows.
      this.on('error', () => {});
    }
  } as unknown as typeof WebSocket;
}

/** Starts a host and connects this test's bridge to it. */
export async function connectHost(options?: HostOptions): Promise<TestHost> {
  const host = await startHost(options);
  const disconnect = attachHost(host, socketFrom(host.address));
  return {
    ...host,
    async stop() {
      disconnect();
      await host.stop();
    },
  };
}
