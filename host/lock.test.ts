/*
 * Checks from outside who holds a lock after a kill, a failed start, a replaced folder, a lost
 * parent or a race. Most tests start hosts and look at two signs: the error of a start that is
 * refused, and whether `host.lock` is still listed in the folder. The others call `takeLock`
 * themselves, the last one from six processes at once.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startHost } from '../testing/start-host.ts';
import { unfinishedName } from './disk.ts';
import { takeLock } from './lock-file.mjs';

test('a second host reports the URL of the first; one that starts after a kill removes what is left', async () => {
  const first = await startHost();
  onTestFinished(() => first.stop());
  const { folder, address } = first;
  // The address comes out of the lock. It is empty there until the first host's server is up, so
  // this also shows that `updateLock` has run.
  await expect(startHost({ folder })).rejects.toThrow(`The app runs at ${address}`);

  await first.kill();
  // The dead host's pid now belongs to another process, and nothing listens on its port.
  const lock = join(folder, 'host.lock');
  // The file in the lock has a random name, so it must be looked up. The pid in it is alive, which
  // leaves only the check of the port to show that the lock is stale.
  await writeFile(
    join(lock, (await readdir(lock))[0]!),
    JSON.stringify({ pid: process.pid, address: 'http://127.0.0.1:1' }),
  );
  // Some network drives create such folders.
  await mkdir(join(lock, '@eaDir/owner'), { recursive: true });
  // It was killed while it stored a login.
  const login = unfinishedName(join(folder, 'secrets/store'));
  await mkdir(dirname(login));
  await writeFile(login, '');
  // The start succeeds only if the stale lock could be removed together with the foreign folder in
  // it. SIGTERM then lets the host release its own lock.
  await (await startHost({ folder })).kill('SIGTERM');
  expect(await readdir(dirname(login))).toEqual([]);
  expect(await readdir(folder)).not.toContain('host.lock');
});

test('a lock that cannot be taken ends in an error', async () => {
  // Each attempt fails, as the prepared folder has no parent folder. `takeLock` pauses for 2, 4, …
  // 128 ms, about a quarter of a second in all, and throws the error of the eighth attempt.
  await expect(takeLock('missing/lock', '', () => false)).rejects.toThrow('ENOENT');
});

test('a failed start leaves no lock, which another process with its pid would keep in force', async () => {
  const first = await startHost();
  onTestFinished(() => first.stop());
  // Another folder has a lock of its own, so this start gets past the lock and fails later, when
  // it must release what it has taken.
  const folder = join(first.folder, 'other');
  await expect(startHost({ folder, port: first.port })).rejects.toThrow(`Port ${first.port} is in use`);
  expect(await readdir(folder)).not.toContain('host.lock');
});

test('a host whose folder was replaced does not release the lock of the next one there', async () => {
  const first = await startHost();
  const aside = `${first.folder}-aside`;
  await rename(first.folder, aside);
  onTestFinished(() => rm(aside, { recursive: true }));
  const second = await startHost({ folder: first.folder });
  onTestFinished(() => second.stop());
  // The first host still releases by path, where the second host's lock is now. Its own file name
  // is not in there, so `unlinkSync` throws before anything is removed.
  await first.kill('SIGTERM');
  await expect(startHost({ folder: first.folder })).rejects.toThrow(`The app runs at ${second.address}`);
});

test('a host whose parent has ended during its start ends, too, and leaves no lock', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'lumvane-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const main = resolve(process.env.LUMVANE_DIST ?? 'dist', 'host/main.js');
  // The host compares this id with its real parent twice a second. They differ, so it stops by
  // itself as soon as its start is complete.
  const options = ['--base', '--home', folder, '--port', '0', '--parent', '999999999'];
  await once(spawn(process.execPath, [main, ...options]), 'exit');
  // Shows that the host came as far as using the folder. Otherwise the absence of a lock would
  // prove nothing.
  expect(await readdir(folder)).toContain('phone.json');
  expect(await readdir(folder)).not.toContain('host.lock');
});

test('of processes that find the same stale lock at the same moment, one gets it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'lumvane-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const locks = Array.from({ length: 200 }, (_, i) => join(folder, String(i)));
  // Half of them are files, as earlier versions made them.
  const stale = locks.map(async (lock, i) => {
    if (i % 2) await mkdir(lock);
    await writeFile(i % 2 ? join(lock, 'owner') : lock, '999999999');
  });
  await Promise.all(stale);
  // A process keeps its locks until its input ends. Some disks have no hard links.
  const source = `require('node:fs').linkSync = null;
  import(process.argv[1]).then(({ takeLock, isAlive }) => {
    process.stdin.once('data', async () => {
      const taken = [];
      for (const lock of process.argv.slice(2))
        if ((await takeLock(lock, String(process.pid), isAlive)) === null) taken.push(lock);
      console.log(taken.join());
    });
    console.log('ready');
  })`;
  // With `-e` there is no script path, so `argv[1]` is the module and the locks start at
  // `argv[2]`.
  const processes = Array.from({ length: 6 }, () =>
    spawn(process.execPath, ['-e', source, resolve('host/lock-file.mjs'), ...locks]),
  );
  const lines = () => Promise.all(processes.map(async ({ stdout }) => String(await once(stdout, 'data'))));
  await lines();
  // Listens before the signal goes out, so that no answer can be missed. All processes have loaded
  // the module by now and start together.
  const taken = lines();
  for (const { stdin } of processes) stdin.write('go');
  // A lock taken twice would appear twice, and one taken by nobody would be missing. A process
  // that got none prints an empty line, which the filter drops.
  expect((await taken).flatMap((line) => line.trim().split(',').filter(Boolean)).toSorted()).toEqual(
    locks.toSorted(),
  );
  for (const { stdin } of processes) stdin.end();
});
