import { defineConfig } from 'vite';

const dist = process.env.LUMVANE_DIST ?? 'dist';

export default defineConfig({
  publicDir: false,
  cacheDir: `${dist}/bench-cache`,
  // Its files import each other without endings, which Node refuses.
  ssr: { noExternal: ['@material/material-color-utilities'] },
  build: {
    ssr: true,
    rollupOptions: { input: { main: 'bench/main.ts' } },
    outDir: `${dist}/bench`,
    target: 'node20',
  },
});
