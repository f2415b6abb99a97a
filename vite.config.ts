import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { firstScreenChunk } from './scripts/first-screen-chunks.ts';
import { thirdPartyNotices } from './scripts/third-party-notices.ts';
import { browserCommands } from './testing/browser-commands.ts';
import { launchOptions } from './scripts/browser.mjs';

const dist = process.env.LUMVANE_DIST ?? 'dist';

export default defineConfig({
  ...(process.env.LUMVANE_DIST && { cacheDir: `${dist}/cache` }),
  plugins: [react(), thirdPartyNotices],
  publicDir: 'assets',
  build: {
    outDir: `${dist}/page`,
    target: 'es2023',
    // The page's content policy blocks inlined fonts.
    assetsInlineLimit: (file) => (file.endsWith('.woff2') ? false : undefined),
    rollupOptions: { output: { codeSplitting: { groups: [{ name: firstScreenChunk }] } } },
  },
  worker: {
    format: 'es',
    // Keeps the worker's entry apart from the modules that it shares with other chunks: if one of them imported the entry,
    // Safari would run it a second time.
    rollupOptions: {
      output: {
        codeSplitting: { groups: [{ name: 'worker-modules', tags: ['$initial'], test: /(?<!worker\.ts)$/ }] },
      },
    },
  },
  // This package loads its .wasm file relative to the module, which pre-bundling would move.
  optimizeDeps: { exclude: ['@jitl/quickjs-wasmfile-release-sync'] },
  test: {
    // This package's imports have no file extensions, which Node rejects.
    server: { deps: { inline: ['@material/material-color-utilities'] } },
    // The files of one worker share their modules, which is four times as fast.
    isolate: false,
    // Each worker runs a host and often a browser, so more workers would only compete for the CPU.
    maxWorkers: '50%',
    silent: 'passed-only',
    // Timeouts only catch hangs: they are long enough for a machine that runs several suites at once.
    testTimeout: 600_000,
    hookTimeout: 600_000,
    expect: { poll: { timeout: 60_000 } },
    // Vitest ignores this one in a project.
    browser: { connectTimeout: 300_000 },
    projects: [
      {
        extends: true,
        test: {
          name: 'logic',
          setupFiles: ['testing/setup/wait-timeout.ts', 'testing/setup/english.ts'],
          include: ['{src,host,sample,bridge,values}/**/*.test.ts'],
        },
      },
      {
        extends: true,
        // Vitest's own entries are absolute globs, which match nothing in a path with parentheses.
        optimizeDeps: { entries: ['src/**/*.test.tsx', 'testing/setup/components.ts'] },
        test: {
          name: 'components',
          setupFiles: [
            'testing/setup/wait-timeout.ts',
            'testing/setup/english.ts',
            'testing/setup/components.ts',
          ],
          include: ['src/**/*.test.tsx'],
          browser: {
            enabled: true,
            commands: browserCommands,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: launchOptions(),
              contextOptions: { reducedMotion: 'reduce' },
              actionTimeout: 60_000,
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        extends: true,
        test: {
          name: 'e2e',
          setupFiles: 'testing/setup/wait-timeout.ts',
          include: ['e2e/**/*.test.ts'],
        },
      },
    ],
  },
});
