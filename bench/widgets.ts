/** The widget kit: how smoothly its cards scroll, and its bundle size. */
import { readdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { gzipSync } from 'node:zlib';
import react from '@vitejs/plugin-react';
import { build, type InlineConfig, type Rollup } from 'vite';
import { closeBrowser, newContext } from '../testing/open-page.ts';
import type { Figure } from './figure.ts';
import { medianLongFramePercent } from './scrolling.ts';

export async function widgetFigures(): Promise<Figure[]> {
  // The array's values are awaited in order, so the kit is not built while the scrolling is being
  // measured.
  return [
    {
      name: '5000 cards scrolled through: percent of frames longer than 33 ms',
      value: await scrollGallery(),
      bound: 1,
    },
    { name: 'the widget kit without React, gzipped: KB', value: (await kitSize()) / 1000, bound: 60 },
  ];
}

type Output = Rollup.RollupOutput['output'];

/**
 * Builds in memory without reading the project's Vite config. `options` is spread last, so a
 * caller can override the defaults for `write` and `target`.
 */
async function bundle(options: NonNullable<InlineConfig['build']>, plugins: InlineConfig['plugins'] = []) {
  const result = await build({
    configFile: false,
    logLevel: 'error',
    plugins: [react(), ...plugins],
    build: { write: false, target: 'es2023', ...options },
  });
  // Vite's return type also covers watchers and lists of outputs. The cast holds as long as
  // callers request neither watch mode nor several outputs.
  return (result as Rollup.RollupOutput).output;
}

const contentOf = (file: Output[number]) => (file.type === 'chunk' ? file.code : file.source);

/** Scrolls the gallery's long list. Returns the percentage of long frames. */
async function scrollGallery(): Promise<number> {
  const files = await bundle({ rollupOptions: { input: 'gallery.html' } });
  const page = await (await newContext()).newPage();
  await page.emulateMedia({ reducedMotion: 'no-preference' });
  // Answers the page's requests from the bundle in memory, so no server has to listen at this
  // address. The path loses its leading slash to match Rollup's file names: `/gallery.html`
  // becomes `gallery.html`.
  await page.route('http://gallery.test/**', (route) => {
    const path = new URL(route.request().url()).pathname.slice(1);
    const file = files.find(({ fileName }) => fileName === path);
    const types = { html: 'text/html', js: 'text/javascript', css: 'text/css' };
    // Undefined for an extension that is not in `types`; the response then gets no explicit
    // content type.
    const contentType = types[path.split('.').at(-1) as keyof typeof types];
    return file
      ? route.fulfill({ body: Buffer.from(contentOf(file)), ...(contentType && { contentType }) })
      : route.fulfill({ status: 404 });
  });
  try {
    await page.goto('http://gallery.test/gallery.html#long list');
    await page.getByRole('button', { name: /Hong Kong 1 / }).waitFor();
    // The `await` matters: without it, `finally` would close the browser while the measurement was
    // still running.
    return await medianLongFramePercent(await page.waitForSelector('[data-long-list]'));
  } finally {
    await closeBrowser();
  }
}

const kit = ['src/widgets', 'src/navigation', 'src/theme'];

/** The kit's dependencies on React, Jotai and the app do not count towards its size. */
const isOutside = (id: string) =>
  /^(react|react-dom|jotai|jotai-family)(\/|$)/.test(id) ||
  (id.startsWith(resolve('.')) &&
    !/node_modules/.test(id) &&
    !kit.some((folder) => id.startsWith(resolve(folder))));

async function kitSize(): Promise<number> {
  // Collects the source modules of all kit folders, including nested ones. A name such as
  // `card.test.tsx` or `types.d.ts` is dropped, as it would not ship with the kit.
  const modules = kit
    .flatMap((folder) => readdirSync(folder, { recursive: true }).map((file) => join(folder, String(file))))
    .filter((file) => /\.tsx?$/.test(file) && !/\.(test|testing|d)\.tsx?$/.test(file));
  // No such file exists. The plugin below claims this id and generates its source, one `export *`
  // line per module, so that the whole kit is reached from a single entry.
  const entry = 'virtual:kit';
  const everything = {
    name: 'everything',
    resolveId: (id: string) => (id === entry ? id : null),
    load: (id: string) =>
      id === entry
        ? modules.map((file) => `export * from ${JSON.stringify(resolve(file))};`).join('\n')
        : null,
  };
  // Strict entry signatures keep the entry's exports. Nothing imports them here, so otherwise the
  // bundler could drop the kit's code as unused and the size would come out far too small.
  const files = await bundle(
    { rollupOptions: { input: entry, external: isOutside, preserveEntrySignatures: 'strict' } },
    [everything],
  );
  // Each script and style sheet is compressed by itself, as it would be when served, and the
  // lengths are added up in bytes. The caller divides by 1000, so 45,000 bytes are reported as 45.
  return files
    .filter(({ fileName }) => /\.(js|css)$/.test(fileName))
    .map((file) => String(contentOf(file)).replace(/@font-face\{[^}]*\}/g, '')) // exclude fonts
    .reduce((size, text) => size + gzipSync(text).length, 0);
}
