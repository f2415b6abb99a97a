import { readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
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
