/*
 * Renders real themes in a browser and compares the results with what the code computes without
 * rendering. This ties the length functions in `typography.ts` to the CSS that must agree with
 * them, and checks which settings a nested theme takes over.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { Theme } from './Theme.tsx';
import { lineHeight, scaleByTextScale, textStyles, type TextStyle } from './typography.ts';

const styles = Object.keys(textStyles) as TextStyle[];

test.each([0.8, 1, 1.4])('computed heights match the rendered ones at text scale %d', async (scale) => {
  const { container } = await render(
    <Theme textScale={scale}>
      {styles.map((name) => {
        // Without the `g` flag only the first capital is replaced, which is enough for names with
        // one capital: `bodyLarge` becomes `--body-large`.
        const variable = `--${name.replace(/[A-Z]/, (letter) => `-${letter.toLowerCase()}`)}`;
        return (
          <p key={name} id={name} style={{ font: `var(${variable})` }}>
            X
          </p>
        );
      })}
      <div id="box" style={{ height: 'calc(80px * var(--grow))' }} />
    </Theme>,
  );
  const drawn = (id: string) => container.querySelector(`#${id}`)!.getBoundingClientRect().height;
  for (const name of styles) expect(drawn(name), name).toBeCloseTo(lineHeight(name, scale), 1);
  // At scale 1.4 the box grows by half of the 40 percent, from 80 to 96 pixels.
  expect(drawn('box')).toBeCloseTo(scaleByTextScale(80, scale), 1);
});

test('a nested theme inherits unset settings, but not the overrides of a different seed', async () => {
  const { container } = await render(
    <Theme dark seed={0xff00695c} overrides={{ surface: '#000000' }}>
      <Theme textScale={1.2}>
        <i />
      </Theme>
      <Theme seed={0xffb71c1c}>
        <b />
      </Theme>
    </Theme>,
  );
  const surfaceOf = (tag: string) =>
    getComputedStyle(container.querySelector(tag)!).getPropertyValue('--surface');
  expect(surfaceOf('i')).toBe('#000000');
  // `dark` is still inherited. The check also holds while the library is loading, because the dark
  // default surface is #151313.
  expect(surfaceOf('b')).toMatch(/^#[12]/); // dark, but not black
});
