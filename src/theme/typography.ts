/** Text styles, and lengths that follow the text scale. CSS uses the variables that `Theme` derives from them. */

interface Metrics {
  size: number;
  line: number;
  weight: number;
  spacing: number;
}

const style = (size: number, line: number, weight: number, spacing: number): Metrics => ({
  size,
  line,
  weight,
  spacing,
});

export const textStyles = {
  headlineSmall: style(24, 32, 400, 0),
  titleLarge: style(22, 28, 400, 0),
  titleMedium: style(16, 24, 500, 0.15),
  titleSmall: style(14, 20, 500, 0.1),
  bodyLarge: style(16, 24, 400, 0.5),
  bodyMedium: style(14, 20, 400, 0.25),
  bodySmall: style(12, 16, 400, 0.4),
  labelLarge: style(14, 20, 500, 0.1),
  labelMedium: style(12, 16, 500, 0.5),
  labelSmall: style(11, 16, 500, 0.5),
};

export type TextStyle = keyof typeof textStyles;

export const clampTextScale = (scale: number) => Math.min(1.4, Math.max(0.8, scale));

/** Height of one line, for code that needs it before rendering. */
export const lineHeight = (name: TextStyle, textScale: number) => textStyles[name].line * textScale;

/** Scales row and icon sizes at half the rate of the text, like `--grow` in CSS. */
export const scaleByTextScale = (length: number, textScale: number) => length * (1 + (textScale - 1) / 2);

/** Shrinks gaps with small text but never grows them, like `--shrink` in CSS. */
export const textScaled = (length: number, textScale: number) =>
  Math.min(length, scaleByTextScale(length, textScale));
