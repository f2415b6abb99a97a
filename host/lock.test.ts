import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startHost } from '../testing/start-host.ts';

test('a second host reports the URL of the first; a stale lock is ignored', async () => {
  const first = await startHost();
  onTestFinished(() => first.stop());
  const { folder, address } = first;
  await expect(startHost({ folder })).rejects.toThrow(`The app runs at ${address}`);

  await first.kill();
  // The dead host's pid now belongs to another process, and nothing listens on its port.
  await writeFile(
    join(folder, 'host.lock'),
    JSON.stringify({ pid: process.pid, address: 'http://127.0.0.1:1' }),
  );
  await (await startHost({ folder })).kill();
});

test('a failed start leaves no lock, which another process with its pid would keep in force', async () => {
  const first = await startHost();
  onTestFinished(() => first.stop());
  const folder = join(first.folder, 'other');
  await expect(startHost({ folder, port: first.port })).rejects.toThrow(`Port ${first.port} is in use`);
  expect(await readdir(folder)).not.toContain('host.lock');
});

test('of processes that find the same stale lock at the same moment, one gets it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'lumvane-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const locks = Array.from({ length: 200 }, (_, i) => join(folder, String(i)));
  await Promise.all(locks.map((lock) => writeFile(lock, '999999999')));
  // A process keeps its locks until its input ends.
  const source = `import(process.argv[1]).then(({ takeLock, isAlive }) => {
    process.stdin.once('data', async () => {
      const taken = [];
      for (const lock of process.argv.slice(2))
        if ((await takeLock(lock, String(process.pid), isAlive)) === null) taken.push(lock);
      console.log(taken.join());
    });
    console.log('ready');
  })`;
  const processes = Array.from({ length: 6 }, () =>
    spawn(process.execPath, ['-e', source, resolve('host/lock-file.mjs'), ...locks]),
  );
  const lines = () => Promise.all(processes.map(async ({ stdout }) => String(await once(stdout, 'data'))));
  await lines();
  const taken = lines();
  for (const { stdin } of processes) stdin.write('go');
  expect((await taken).flatMap((line) => line.trim().split(',').filter(Boolean)).toSorted()).toEqual(
    locks.toSorted(),
  );
  for (const { stdin } of processes) stdin.end();
});
