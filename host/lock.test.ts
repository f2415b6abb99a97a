import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startHost } from '../testing/start-host.ts';

test('a second host says where the first one runs; a lock that was left behind stops nobody', async () => {
  const first = await startHost();
  onTestFinished(() => first.stop());
  const { folder, address } = first;
  await expect(startHost({ folder })).rejects.toThrow(`The app runs at ${address}`);

  await first.kill();
  // The number of the dead host now belongs to another program, and nobody listens at its address.
  await writeFile(
    join(folder, 'host.lock'),
    JSON.stringify({ pid: process.pid, address: 'http://127.0.0.1:1' }),
  );
  await (await startHost({ folder })).kill();
});
