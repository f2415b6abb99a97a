/** The brand colour as a surface and as text, changed as little as readable text needs. Colours are `#rrggbb`. */

/** Of text and its background, as accessibility guidelines ask for. */
const leastContrast = 4.5;
/** The share of black that a surface may take to keep white text. Beyond it, black text suits the brand better. */
const mostBlack = 0.15;

const white = '#ffffff';
const black = '#000000';

interface Neutrals {
  card: string;
  fill: string;
  text: string;
}

/** `argb` is 0xAARRGGBB. */
export function brandColors(argb: number, { card, fill, text }: Neutrals) {
  const opaque = `#${(argb & 0xffffff).toString(16).padStart(6, '0')}`;
  const brand = mixed(card, opaque, (argb >>> 24) / 255);
  const share = leastShare(brand, black, [white]);
  const hasWhiteText = share <= mostBlack;
  const primary = hasWhiteText ? mixed(brand, black, share) : brand;
  const tint = mixed(fill, brand, 0.13);
  return {
    primary,
    onPrimary: hasWhiteText ? white : black,
    /** For the far end of a gradient. */
    primaryDeep: mixed(primary, hasWhiteText ? black : white, 0.22),
    /** For text and icons, on all neutrals and on tints of the brand. */
    primaryText: mixed(brand, text, leastShare(brand, text, [fill, tint])),
  };
}

/** Returns how much of `other` the colour needs to be readable with each of `partners`. */
function leastShare(color: string, other: string, partners: readonly string[]): number {
  const isReadable = (share: number) =>
    partners.every((partner) => contrast(mixed(color, other, share), partner) >= leastContrast);
  let share = 0;
  while (share < 1 && !isReadable(share)) share += 0.01;
  return share;
}

function contrast(one: string, other: string): number {
  const [a, b] = [luminance(one) + 0.05, luminance(other) + 0.05];
  return Math.max(a, b) / Math.min(a, b);
}

function luminance(color: string): number {
  const linear = (channel: number) =>
    channel <= 10 ? channel / 3295 : ((channel / 255 + 0.055) / 1.055) ** 2.4;
  const [red, green, blue] = channelsOf(color).map(linear) as [number, number, number];
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function mixed(color: string, other: string, share: number): string {
  const others = channelsOf(other);
  const mix = (channel: number, index: number) => Math.round(channel + (others[index]! - channel) * share);
  return `#${channelsOf(color)
    .map((channel, index) => mix(channel, index).toString(16).padStart(2, '0'))
    .join('')}`;
}

const channelsOf = (color: string) => [1, 3, 5].map((start) => parseInt(color.slice(start, start + 2), 16));
