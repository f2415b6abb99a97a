/** Converts between 0xAARRGGBB and HSV: hue (0 to 360), saturation and value (0 to 1). */

export interface Hsv {
  hue: number;
  saturation: number;
  value: number;
}

export function toHsv(color: number): Hsv {
  const [red, green, blue] = [16, 8, 0].map((shift) => ((color >>> shift) & 255) / 255) as [
    number,
    number,
    number,
  ];
  const value = Math.max(red, green, blue);
  const chroma = value - Math.min(red, green, blue);
  // Returning early for grey also keeps black from dividing by a `value` of 0 below.
  if (chroma === 0) return { hue: 0, saturation: 0, value };
  // Red sits at 0, green at 2 and blue at 4 of six sectors. Magenta gives (0 - 1) / 1 + 6 = 5,
  // hence 300 degrees.
  const sector =
    value === red
      ? ((green - blue) / chroma + 6) % 6
      : value === green
        ? (blue - red) / chroma + 2
        : (red - green) / chroma + 4;
  return { hue: sector * 60, saturation: chroma / value, value };
}

/** `alpha` is 0 to 255. */
export function fromHsv({ hue, saturation, value }: Hsv, alpha = 255): number {
  const channel = (offset: number) => {
    // For pure red (hue 0), offset 5 yields a factor of 0, so red keeps the full value; offsets 3
    // and 1 yield 1 and drop to 0.
    const sector = (offset + hue / 60) % 6;
    const part = value - value * saturation * Math.max(0, Math.min(sector, 4 - sector, 1));
    return Math.round(part * 255);
  };
  // Bitwise operators give signed results, so an alpha of 128 or more would be negative without
  // `>>> 0`.
  return ((alpha << 24) | (channel(5) << 16) | (channel(3) << 8) | channel(1)) >>> 0;
}
