/*
 * Runs `openUrl` against a small shell script that stands in for the system's opener and records
 * how it was called. `LUMVANE_OPENER` points to the script, which writes its arguments to a file
 * and fails for one address. The checks then compare that record, the returned value and the
 * printed message. Addresses with other schemes must give false.
 */
import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openUrl } from './open-address.ts';

test('only web, mail, telephone and payment URLs are opened, each as a single argument', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'lumvane-'));
  const opener = join(folder, 'opener');
  // The script records the number of arguments and then each one, followed by `|`. A record that
  // starts with `1|` proves that spaces, quotes and `$(id)` did not split the URL or run as shell
  // code.
  await writeFile(
    opener,
    `#!/bin/sh\nprintf '%s|' "$#" "$@" > ${folder}/opened\n[ "$1" != https://refused.test/ ]\n`,
  );
  await chmod(opener, 0o755);
  vi.stubEnv('LUMVANE_OPENER', opener);
  // On a busy machine the program may run for longer than the time after which it counts as successful.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(async () => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
    await rm(folder, { recursive: true });
  });

  expect(await openUrl('https://site.test/a b?c=$(id)&d="e";f')).toBe(true);
  expect(await readFile(join(folder, 'opened'), 'utf8')).toBe(
    '1|https://site.test/a%20b?c=$(id)&d=%22e%22;f|',
  );
  const printed = vi.spyOn(console, 'log').mockImplementation(() => {});
  expect(await openUrl('https://refused.test/')).toBe(false);
  expect(printed).toHaveBeenCalledWith(expect.stringContaining('cannot open https://refused.test/'));
  printed.mockRestore();
  for (const address of ['file:///etc/passwd', 'javascript:alert(1)', '--help', '/etc/passwd'])
    expect(await openUrl(address)).toBe(false);

  expect(await openUrl('wallet://pay?id=1')).toBe(false);
  expect(await openUrl('wallet://pay?id=1', true)).toBe(true);
  // A URL parser drops the leading space and the tab and lowercases the scheme, so the first entry
  // is really `javascript:1`. The Windows path parses as a URL with the scheme `c:`.
  const unsafe = [' Java\tScript:1', 'data:,a', 'blob:a', 'file:///a', 'content://a', 'C:\\a.exe', '--help'];
  for (const address of unsafe) expect(await openUrl(address, true)).toBe(false);
});
