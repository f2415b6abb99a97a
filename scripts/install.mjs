/** Installs what the commands need: the packages, and a browser for the tests. */
import { existsSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { isAlive, releaseLock, takeLock } from '../host/lock-file.mjs';
import { findBrowser } from './browser.mjs';
import { run } from './processes.mjs';

/** Also accepts packages that npm was asked to install by hand, and keeps them when there is no internet. */
export async function installPackages() {
  if (hasPackages()) return;
  await withLock('.install-lock', async () => {
    if (hasPackages()) return;
    console.log('Installing packages …');
    // Ask the registry for nothing but missing packages.
    const code = await run('npm', ['ci', '--prefer-offline', '--no-audit', '--no-fund']);
    if (code !== 0) fail('The packages could not be installed. This needs the internet.');
  });
}

/** npm writes its list last, so it is missing after an interrupted install. */
function hasPackages() {
  const list = 'node_modules/.package-lock.json';
  if (!existsSync(list)) return false;
  const [wanted, installed] = ['package-lock.json', list].map((file) =>
    JSON.parse(readFileSync(file, 'utf8')),
  );
  return Object.entries(wanted.packages).every(([folder, { version, optional }]) => {
    const found = installed.packages[folder];
    // The optional packages are mostly programs for other systems.
    return folder === '' || (found ? found.version === version : optional);
  });
}

/** Tests and benchmarks need Chromium. If it is missing, installs it with apt as root, and otherwise for this user. */
export async function requireBrowser() {
  if (findBrowser()) return;
  // apt-get update fails at once while another one runs, so other checkouts must wait for this one.
  await withLock(join(tmpdir(), 'lumvane-chromium-lock'), async () => {
    if (findBrowser()) return;
    console.log('Installing Chromium …');
    if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
      const apt = (...words) =>
        run('apt-get', ['-q', '-o', 'DPkg::Lock::Timeout=600', ...words], {
          isQuiet: true,
          env: { DEBIAN_FRONTEND: 'noninteractive' },
        });
      await apt('update');
      await apt('install', '-y', 'chromium');
    } else
      await run(process.execPath, [
        'node_modules/playwright-core/cli.js',
        'install',
        '--no-shell',
        'chromium',
      ]);
  });
  if (!findBrowser())
    fail('Chromium could not be installed. Install it yourself, or name it in the variable CHROMIUM.');
}

/** Serializes `work` across concurrent commands. */
async function withLock(lock, work) {
  for (let isFirst = true; ; isFirst = false) {
    const owner = await takeLock(lock, String(process.pid), isAlive);
    if (owner === null) break;
    if (isFirst)
      console.log(`Waiting for the install of process ${owner} … If there is none, delete ${lock}`);
    await pause(500);
  }
  const release = () => releaseLock(lock);
  process.once('exit', release);
  await work();
  release();
  process.off('exit', release);
}

function fail(reason) {
  console.error(reason);
  process.exit(1);
}
