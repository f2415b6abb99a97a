import { defineConfig } from 'vite';

export default defineConfig({
  publicDir: false,
  build: {
    ssr: true,
    rollupOptions: { input: { main: 'host/main.ts' } },
    outDir: `${process.env.LUMVANE_DIST ?? 'dist'}/host`,
    target: 'node20',
  },
});
