/** `npm start` on a project that has been built before. */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runStartCommand } from '../testing/start-command.ts';
import { median, type Figure } from './figure.ts';

/**
 * All five runs share one temporary folder. The first finds it empty and is left out of the
 * median, so the figure comes from the four runs after it.
 */
export async function startFigures(): Promise<Figure[]> {
  const folder = await mkdtemp(join(tmpdir(), 'lumvane-'));
  const seconds: number[] = [];
  try {
    for (let run = 0; run < 5; run++) seconds.push(await start(folder));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
  return [{ name: 'npm start until the page is served: seconds', value: median(seconds.slice(1)), bound: 3 }];
}

async function start(folder: string): Promise<number> {
  const begin = performance.now();
  const command = await runStartCommand(folder);
  // Reading the whole body makes the time include the delivery of the page. Stopping the command
  // is not timed.
  await (await fetch(command.address)).text();
  const seconds = (performance.now() - begin) / 1000;
  await command.stop();
  return seconds;
}
