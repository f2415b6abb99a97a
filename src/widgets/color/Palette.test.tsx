/*
 * Clicks the palette at fixed offsets from its centre and reads the picked colour back as hex
 * text.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { page, userEvent } from 'vitest/browser';
import { Palette } from './Palette.tsx';

function Picker({ first }: { first: number }) {
  const [color, setColor] = useState(first);
  return (
    <div style={{ width: 250 }}>
      <Palette color={color} onChanged={setColor} />
      <output>{color.toString(16)}</output>
    </div>
  );
}

test('the ring and the square pick the colour; grey keeps its hue, and alpha is preserved', async () => {
  await render(<Picker first={0x80ff0000} />);
  const palette = page.getByRole('group');
  const output = page.getByRole('status');
  const pick = (x: number, y: number) => palette.click({ position: { x: 125 + x, y: 125 + y } });

  await pick(-115, 0); // nine o'clock on the ring
  await expect.element(output).toHaveTextContent('8000ffff');
  // At distance 90 the click is outside the square (half side about 68.6) and inside the ring's
  // inner radius of 105, so it picks nothing.
  await pick(0, -90); // between ring and square
  await expect.element(output).toHaveTextContent('8000ffff');
  await pick(-68, -68); // no saturation
  await expect.element(output).toHaveTextContent(/^80f[def]f/);
  // Saturation was almost 0 before this click, yet the hue is still 180: red stays near 0 while
  // green and blue are near full.
  await pick(68, -68);
  await expect.element(output).toHaveTextContent(/^800[0-3]f[def]f[def]$/);

  page.getByRole('slider', { name: 'V' }).element().focus();
  await userEvent.keyboard('{Home}');
  await expect.element(output).toHaveTextContent('80000000');
});
