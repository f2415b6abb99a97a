/*
 * Checks whether a picture or the placeholder is shown, using only sources that need no download.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { CommonTargetIcon } from './CommonTargetIcon.tsx';

const pixel =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

// "no picture" is valid base64, so it first renders an `img`, which gives way to the placeholder
// when loading fails. `%%%` already fails in `atob`.
test.each([
  { name: 'an embedded image', src: `data:image/png;base64,${pixel}`, hasPicture: true },
  { name: 'a corrupt image', src: `base64,${btoa('no picture')}`, hasPicture: false },
  { name: 'invalid base64', src: 'base64,%%%', hasPicture: false },
  { name: 'an empty source', src: '', hasPicture: false },
])('shows an icon for $name', async ({ src, hasPicture }) => {
  const { container } = await render(<CommonTargetIcon src={src} />);
  await expect.poll(() => Boolean(container.querySelector('img'))).toBe(hasPicture);
  await expect.poll(() => Boolean(container.querySelector('svg'))).toBe(!hasPicture);
});
