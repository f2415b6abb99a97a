/*
 * Checks that emoji made of several code points are drawn as one glyph in the app's fonts.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import './base.css';

test.each(['1️⃣', '🤷‍♂️', '🏳️‍🌈', '🇭🇰'])('%s is rendered as a single glyph', async (emoji) => {
  const screen = await render(<span style={{ font: '20px var(--font-family)' }}>{emoji}</span>);
  await Promise.all(['Emoji', 'Emoji Fallback'].map((name) => document.fonts.load(`20px "${name}"`, emoji)));
  const { width } = screen.getByText(emoji).element().getBoundingClientRect();
  expect(width).toBeGreaterThan(15);
  // A sequence that fell apart into separate glyphs would be wider.
  expect(width).toBeLessThan(30);
});
