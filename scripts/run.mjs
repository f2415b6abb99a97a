/**
 * Runs the npm commands of this project. Until the packages are installed it uses only Node's built-in modules.
 *
 *   start [OPTION …]                builds the app and serves it; --base, --brand FILE, --home DIR, --port N
 *   test [PATH …]                   types, lint, format and all tests; with paths only those tests
 *   bench [NAME …]                  runs the benchmarks, and fails if a bound is missed
 *   soak [COUNT]                    runs the soak tests (host kills and random walks) for COUNT rounds
 *   gallery                         serves the page that shows every widget
 *   screenshots                     retakes the README's screenshots
 */
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findBrowser } from './browser.mjs';

const root = join(dirname(fileURLToPath(import.meta.url)), '..');
process.chdir(root);
const [command, ...args] = process.argv.slice(2);

/** Installs the packages when the lockfile or the version of Node has changed since the last time. */
function installPackages() {
  const stamp = 'node_modules/.installed';
  const state = createHash('sha256')
    .update(readFileSync('package-lock.json'))
    .update(process.version)
    .digest('hex');
  const isInstalled = () => existsSync(stamp) && readFileSync(stamp, 'utf8') === state;
  if (isInstalled()) return;
  withLock('.installing', () => {
    if (isInstalled()) return;
    console.log('Installing packages …');
    // Skip the audit and funding requests, so that an install needs only the packages themselves.
    const words = ['ci', '--no-audit', '--no-fund'];
    const { status } = spawnSync('npm', words, { stdio: 'inherit', shell: isWindows });
    if (status !== 0) throw new Error('The packages could not be installed');
    writeFileSync(stamp, state);
  });
}

/** Serializes `work` across concurrent commands. A lock older than ten minutes is treated as stale. */
function withLock(lock, work) {
  const isOld = () => Date.now() - (statSync(lock, { throwIfNoEntry: false })?.mtimeMs ?? 0) > 10 * 60_000;
  for (;;) {
    try {
      mkdirSync(lock);
      break;
    } catch {
      if (isOld()) rmSync(lock, { recursive: true, force: true });
      else Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 500);
    }
  }
  try {
    work();
  } finally {
    rmSync(lock, { recursive: true, force: true });
  }
}

const isWindows = process.platform === 'win32';

/** Tests and benchmarks need Chromium. If it is missing, installs it with apt where possible. */
function requireBrowser() {
  if (findBrowser()) return;
  if (process.getuid?.() !== 0 || !existsSync('/usr/bin/apt-get')) {
    console.error('The tests need Chromium. Install it, or name it in the variable CHROMIUM.');
    process.exit(1);
  }
  // apt-get update fails at once while another one runs, so other checkouts must wait for this one.
  withLock(join(tmpdir(), 'lumvane-installing-chromium'), () => {
    if (findBrowser()) return;
    console.log('Installing Chromium …');
    const apt = (...words) =>
      spawnSync('apt-get', ['-q', '-o', 'DPkg::Lock::Timeout=600', ...words], {
        stdio: ['ignore', 'ignore', 'inherit'],
        env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      });
    apt('update');
    apt('install', '-y', 'chromium');
  });
  if (!findBrowser()) {
    console.error('Chromium could not be installed.');
    process.exit(1);
  }
}

const children = new Set();

/** Runs one of the packages' programs. Quiet ones print only when they fail. */
function run(program, words, { isQuiet = false, env = {} } = {}) {
  const [file, ...before] = programs[program] ?? [program];
  return new Promise((done) => {
    const child = spawn(process.execPath, [file, ...before, ...words], {
      stdio: isQuiet ? ['ignore', 'pipe', 'pipe'] : 'inherit',
      env: { ...process.env, ...env },
    });
    children.add(child);
    let output = '';
    child.stdout?.on('data', (data) => (output += data));
    child.stderr?.on('data', (data) => (output += data));
    child.on('exit', (code) => {
      children.delete(child);
      if (code !== 0 && isQuiet) process.stdout.write(output);
      done(code ?? 1);
    });
  });
}

const programs = {
  vite: ['node_modules/vite/bin/vite.js'],
  vitest: ['node_modules/vitest/vitest.mjs'],
  tsc: ['node_modules/typescript/bin/tsc'],
  oxlint: ['node_modules/oxlint/bin/oxlint'],
  oxfmt: ['node_modules/oxfmt/bin/oxfmt'],
};

function end(code) {
  for (const child of children) child.kill();
  process.exit(code);
}
// Killing npm leaves its children running, so exit when the parent is gone.
const parent = process.ppid;
setInterval(() => process.ppid !== parent && end(1), 500).unref();
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => children.size === 0 && end(130));

const production = { NODE_ENV: 'production' };
const buildHost = (env = {}) =>
  run('vite', ['build', '--config', 'vite.host.config.ts'], {
    isQuiet: true,
    env: { ...production, ...env },
  });
const buildPage = (env = {}) => run('vite', ['build'], { isQuiet: true, env: { ...production, ...env } });

const worst = async (codes) => Math.max(...(await Promise.all(codes)));

/** Each run builds into its own folder, so that several can run concurrently. */
async function withOwnBuild(needsPage, work) {
  const env = { LUMVANE_DIST: `dist/run-${process.pid}` };
  process.on('exit', () => rmSync(env.LUMVANE_DIST, { recursive: true, force: true }));
  const failed = await worst([buildHost(env), needsPage ? buildPage(env) : 0]);
  return failed || work(env);
}

/** Runs an entry of vite.bench.config.ts against a fresh build of the app. */
function runTool(entry) {
  requireBrowser();
  return withOwnBuild(true, async (env) => {
    const built = await run('vite', ['build', '--config', 'vite.bench.config.ts'], { isQuiet: true, env });
    return built || run(`${env.LUMVANE_DIST}/bench/${entry}.js`, args, { env });
  });
}

const commands = {
  async start() {
    if (await worst([buildHost(), buildPage()])) return 1;
    const hasChosen = args.some((word) => /^--(base|brand)(=|$)/.test(word));
    const brand = !hasChosen && existsSync('brand.env') ? ['--brand', 'brand.env'] : [];
    return run(`${process.env.LUMVANE_DIST ?? 'dist'}/host/main.js`, [...brand, ...args]);
  },
  test() {
    requireBrowser();
    const pageTests = readdirSync('e2e').map((file) => `e2e/${file}`);
    const needsPage = args.length === 0 || args.some((path) => pageTests.some((test) => test.includes(path)));
    return withOwnBuild(needsPage, (env) => {
      const tests = run('vitest', ['run', ...args], { env });
      if (args.length > 0) return tests;
      return worst([
        tests,
        run('tsc', [], { isQuiet: true }),
        run('oxlint', ['--type-aware', '--quiet'], { isQuiet: true }),
        run('oxfmt', ['--check'], { isQuiet: true }),
      ]);
    });
  },
  bench: () => runTool('main'),
  screenshots: () => runTool('screenshots'),
  soak() {
    requireBrowser();
    const env = { LUMVANE_SOAK: args[0] ?? '300' };
    return withOwnBuild(true, (build) =>
      run('vitest', ['run', '--project', 'e2e', 'soak'], { env: { ...env, ...build } }),
    );
  },
  gallery() {
    return run('vite', ['--host', '127.0.0.1', '--open', '/gallery.html', ...args]);
  },
};

if (!Object.hasOwn(commands, command)) {
  console.error(`Unknown command: ${command}`);
  process.exit(1);
}
installPackages();
process.exit(await commands[command]());
