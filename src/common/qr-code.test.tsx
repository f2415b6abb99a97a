/*
 * Draws a known code square by square and expects its text back.
 */
import { expect, test } from 'vitest';
import { readQrCode } from './qr-code.ts';

/** Each row of the code's squares as a base-36 bitmask. */
const hello =
  '18n0f mzi9 wp5p wspp wpjx mxc1 18prz 1kw 18696 wgjx cd4e 171e4 91r5 4yx 18p7a mw5a wrde wsfc wr50 mz8c 18qhe';

test('a code on a transparent background is decoded', async () => {
  const rows = hello.split(' ').map((row) => parseInt(row, 36));
  // 21 squares and a margin of 4 on each side, at 10 pixels each, make 290. The background is
  // never painted, so it stays transparent.
  const canvas = new OffscreenCanvas(290, 290);
  const context = canvas.getContext('2d')!;
  for (const [y, row] of rows.entries())
    for (let x = 0; x < rows.length; x++)
      if (row & (1 << (rows.length - 1 - x))) context.fillRect((x + 4) * 10, (y + 4) * 10, 10, 10);
  expect(await readQrCode(await canvas.convertToBlob())).toBe('hello');
});
