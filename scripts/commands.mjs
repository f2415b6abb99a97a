/**
 * The npm commands of this project:
 *
 *   start [OPTION …]                builds the app and serves it; `npm start -- --help` lists the options
 *   test [PATH …]                   types, lint, format and all tests; with paths only those tests
 *   bench [NAME …]                  runs the benchmarks, and fails if a bound is missed
 *   soak [COUNT]                    runs the soak tests (host kills and random walks) for COUNT rounds
 *   gallery                         serves the page that shows every widget
 *   screenshots                     retakes the README's screenshots
 */
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { readOptions } from '../host/options.mjs';
import { installPackages, requireBrowser } from './install.mjs';
import { run } from './processes.mjs';

process.chdir(join(dirname(fileURLToPath(import.meta.url)), '..'));

const node = (file, words, options) => run(process.execPath, [file, ...words], options);
const vite = (words, options) => node('node_modules/vite/bin/vite.js', words, options);
const vitest = (words, options) => node('node_modules/vitest/vitest.mjs', words, options);
/** Checks print only what they find. */
const check = (file, ...words) => node(`node_modules/${file}`, words, { isQuiet: true });

const worst = async (codes) => Math.max(...(await Promise.all(codes)));

function build({ needsPage = true, env = {} } = {}) {
  console.log('Building …');
  const options = { isQuiet: true, env: { NODE_ENV: 'production', ...env } };
  const host = vite(['build', '--config', 'vite.host.config.ts'], options);
  return worst([host, needsPage ? vite(['build'], options) : 0]);
}

/** Each run builds into its own folder, so that several can run concurrently. */
async function withOwnBuild(needsPage, work) {
  const env = { LUMVANE_DIST: `dist/run-${process.pid}` };
  process.on('exit', () => rmSync(env.LUMVANE_DIST, { recursive: true, force: true }));
  return (await build({ needsPage, env })) || work(env);
}

async function prepareTests() {
  await installPackages();
  await requireBrowser();
}

/** Runs an entry of vite.bench.config.ts against a fresh build of the app. */
async function runTool(entry, args) {
  await prepareTests();
  return withOwnBuild(true, async (env) => {
    const built = await vite(['build', '--config', 'vite.bench.config.ts'], { isQuiet: true, env });
    return built || node(`${env.LUMVANE_DIST}/bench/${entry}.js`, args, { env });
  });
}

/** Node looks up half as many names at a time as it has threads, and a dead name server holds each for ten seconds. */
const manyLookups = { UV_THREADPOOL_SIZE: '64' };

const commands = {
  async start(args) {
    readOptions(args);
    await installPackages();
    if (await build()) return 1;
    const hasChosen = args.some((word) => /^--(base|brand)(=|$)/.test(word));
    const brand = !hasChosen && existsSync('brand.env') ? ['--brand', 'brand.env'] : [];
    const main = `${process.env.LUMVANE_DIST ?? 'dist'}/host/main.js`;
    // By the time the host has loaded, this process may have ended and given it another parent.
    return node(main, ['--parent', String(process.pid), ...brand, ...args], { env: manyLookups });
  },
  async test(args) {
    await prepareTests();
    const pageTests = readdirSync('e2e').map((file) => `e2e/${file}`);
    const needsPage = args.length === 0 || args.some((path) => pageTests.some((test) => test.includes(path)));
    return withOwnBuild(needsPage, (env) => {
      const tests = vitest(['run', ...args], { env });
      if (args.length > 0) return tests;
      return worst([
        tests,
        check('typescript/bin/tsc'),
        check('oxlint/bin/oxlint', '--type-aware', '--quiet'),
        check('oxfmt/bin/oxfmt', '--check'),
      ]);
    });
  },
  bench: (args) => runTool('main', args),
  screenshots: (args) => runTool('screenshots', args),
  async soak([count = '300']) {
    await prepareTests();
    return withOwnBuild(true, (env) =>
      vitest(['run', '--project', 'e2e', 'soak'], { env: { LUMVANE_SOAK: count, ...env } }),
    );
  },
  async gallery(args) {
    await installPackages();
    return vite(['--host', '127.0.0.1', '--open', '/gallery.html', ...args]);
  },
};

export async function runCommand([name, ...args]) {
  if (!Object.hasOwn(commands, name)) {
    console.error(`Unknown command: ${name}`);
    process.exit(1);
  }
  process.exit(await commands[name](args));
}
