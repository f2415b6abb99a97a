/** `npm start` on a project that has been built before. */
import { spawn } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { median, type Figure } from './figure.ts';

export async function startFigures(): Promise<Figure[]> {
  const folder = await mkdtemp(join(tmpdir(), 'lumvane-'));
  const seconds: number[] = [];
  try {
    for (let run = 0; run < 5; run++) seconds.push(await start(folder));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
  return [{ name: 'npm start until the page answers: seconds', value: median(seconds.slice(1)), bound: 3 }];
}

async function start(folder: string): Promise<number> {
  const begin = performance.now();
  const command = spawn('npm', ['start', '--', '--home', folder, '--port', '0'], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // With the last program that writes to it, so the next start finds the folder free.
  const closed = new Promise((resolve) => command.once('close', resolve));
  let output = '';
  const address = await new Promise<string>((found, failed) => {
    command.stdout.on('data', (data) => {
      output += String(data);
      const match = /runs at (\S+)/.exec(output);
      if (match) found(match[1]!);
    });
    command.once('exit', () => failed(new Error(`npm start has ended:\n${output}`)));
  });
  await (await fetch(address)).text();
  const seconds = (performance.now() - begin) / 1000;
  command.kill();
  await closed;
  return seconds;
}
