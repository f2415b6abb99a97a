/*
 * Checks the secret calls from two sides: through the bridge, and in the folder where the host
 * keeps its files. Both tests share one host and therefore one store. The second damages that
 * store on disk, then goes on using it through the same bridge.
 */
import { readdir, readFile, stat, truncate } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { bridge } from '../bridge/client.ts';
import { connectHost, type TestHost } from '../testing/start-host.ts';

let host: TestHost;
beforeAll(async () => void (host = await connectHost()));
afterAll(() => host.stop());

test('secrets are kept encrypted in files that only the user may read', async () => {
  expect(await bridge.call('secret.read', 'token')).toBeNull();
  // Sent together, so a write that started from an outdated map would drop the other's entry.
  await Promise.all([
    bridge.call('secret.write', 'token', 'very secret'),
    bridge.call('secret.write', '__proto__', 'b'),
  ]);
  expect(await bridge.call('secret.read', 'token')).toBe('very secret');
  expect(await bridge.call('secret.read', '__proto__')).toBe('b');
  const folder = join(host.folder, 'secrets');
  for (const name of await readdir(folder)) {
    expect(await readFile(join(folder, name), 'latin1')).not.toContain('secret');
    // 0o600 & 0o077 gives 0, whereas 0o644 would leave 0o044.
    expect((await stat(join(folder, name))).mode & 0o077).toBe(0);
  }
  await bridge.call('secret.write', 'token', null);
  expect(await bridge.call('secret.read', 'token')).toBeNull();
});

test('a corrupt store reports an error but still accepts new secrets', async () => {
  await bridge.call('secret.write', 'a', 'lost');
  // 20 bytes keep the 12-byte IV but just 8 of the 16 tag bytes, so decryption must fail.
  await truncate(join(host.folder, 'secrets/store'), 20);
  await expect(bridge.call('secret.read', 'a')).rejects.toMatchObject({ code: 'unreadable' });
  await bridge.call('secret.write', 'b', 'kept');
  expect([await bridge.call('secret.read', 'a'), await bridge.call('secret.read', 'b')]).toEqual([
    null,
    'kept',
  ]);
});
