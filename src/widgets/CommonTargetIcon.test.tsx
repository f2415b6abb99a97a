import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { CommonTargetIcon } from './CommonTargetIcon.tsx';

const pixel =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

test.each([
  { name: 'a picture in the text', src: `data:image/png;base64,${pixel}`, hasPicture: true },
  { name: 'a damaged picture', src: `base64,${btoa('no picture')}`, hasPicture: false },
  { name: 'damaged base64', src: 'base64,%%%', hasPicture: false },
  { name: 'nothing', src: '', hasPicture: false },
])('for $name there is an icon', async ({ src, hasPicture }) => {
  const { container } = await render(<CommonTargetIcon src={src} />);
  await expect.poll(() => Boolean(container.querySelector('img'))).toBe(hasPicture);
  await expect.poll(() => Boolean(container.querySelector('svg'))).toBe(!hasPicture);
});
