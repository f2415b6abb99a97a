import { defineConfig } from 'vite';

const dist = process.env.LUMVANE_DIST ?? 'dist';

export default defineConfig({
  publicDir: false,
  cacheDir: `${dist}/bench-cache`,
  // This package's imports have no file extensions, which Node rejects.
  ssr: { noExternal: ['@material/material-color-utilities'] },
  build: {
    ssr: true,
    rollupOptions: { input: { main: 'bench/main.ts', screenshots: 'scripts/screenshots.ts' } },
    outDir: `${dist}/bench`,
    target: 'node20',
  },
});
