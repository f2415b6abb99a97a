/** Downloads the images of panel HTML through the bridge, because the page's content policy blocks remote ones. */
import type { Access } from '../../common/atoms.ts';
import { pooledConcurrent } from '../../common/queue.ts';
import { createReleaseHttpClient } from '../util/release-http.ts';
import type { SafeFragment } from './safe-fragment.ts';

const timeout = 10_000;
const maxBytes = 16 * 1024 ** 2;

/** `data-state` is "missing" until an image is shown, and "broken" if it cannot be decoded. Never rejects. */
export async function loadImages(access: Access, images: SafeFragment['images'], signal: AbortSignal) {
  for (const image of images.keys()) {
    // Without a source, the browser would draw the alternative text over the placeholder.
    image.src = placeholder;
    image.dataset.state = 'missing';
  }
  await pooledConcurrent([...images], async ([image, url]) => {
    if (!url || signal.aborted) return;
    const source = url.startsWith('data:') ? url : await download(access, url, signal).catch(() => null);
    if (source && !signal.aborted) show(image, source);
  });
}

function show(image: HTMLImageElement, source: string): void {
  const showBroken = () => {
    image.src = placeholder;
    image.dataset.state = 'broken';
  };
  image.addEventListener('error', showBroken, { once: true });
  image.src = source;
  delete image.dataset.state;
}

/** Transparent; the style sheet draws an icon in its place. */
const placeholder = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>';

/** Returns a data URL. A blob URL has the app's origin, which an SVG opened in a tab of its own would run in. */
async function download(access: Access, url: string, signal: AbortSignal): Promise<string | null> {
  const response = await createReleaseHttpClient(access, timeout).send({ url, signal });
  if (!response.ok) return response.cancel().then(() => null);
  const bytes = await response.bytes(maxBytes);
  if (bytes.length === 0) return null;
  const reader = new FileReader();
  reader.readAsDataURL(new Blob([bytes], { type: response.header('content-type') ?? '' }));
  await new Promise((resolve) => reader.addEventListener('loadend', resolve));
  return reader.result as string | null;
}
