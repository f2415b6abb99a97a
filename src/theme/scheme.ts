/** Colour schemes from a seed colour. */
import {
  Hct,
  SchemeContent,
  SchemeExpressive,
  SchemeFidelity,
  SchemeFruitSalad,
  SchemeMonochrome,
  SchemeNeutral,
  SchemeRainbow,
  SchemeTonalSpot,
  SchemeVibrant,
} from '@material/material-color-utilities';
import { readyColors } from './ready-colors.ts';

const variants = {
  tonalSpot: SchemeTonalSpot,
  fidelity: SchemeFidelity,
  monochrome: SchemeMonochrome,
  neutral: SchemeNeutral,
  vibrant: SchemeVibrant,
  expressive: SchemeExpressive,
  content: SchemeContent,
  rainbow: SchemeRainbow,
  fruitSalad: SchemeFruitSalad,
};

export type Variant = keyof typeof variants;

const roles = [
  'primary',
  'onPrimary',
  'primaryContainer',
  'onPrimaryContainer',
  'secondary',
  'onSecondary',
  'secondaryContainer',
  'onSecondaryContainer',
  'tertiary',
  'onTertiary',
  'tertiaryContainer',
  'onTertiaryContainer',
  'error',
  'onError',
  'errorContainer',
  'onErrorContainer',
  'surface',
  'onSurface',
  'onSurfaceVariant',
  'surfaceDim',
  'surfaceBright',
  'surfaceContainerLowest',
  'surfaceContainerLow',
  'surfaceContainer',
  'surfaceContainerHigh',
  'surfaceContainerHighest',
  'inverseSurface',
  'inverseOnSurface',
  'inversePrimary',
  'outline',
  'outlineVariant',
] as const;

export type ColorRole = (typeof roles)[number];
export type ColorScheme = Readonly<Record<ColorRole, string>>;

const computed = new Map<string, ColorScheme>();

/** `seed` is 0xAARRGGBB; its alpha does not count. Each scheme is computed once. */
export function schemeOf(seed: number, variant: Variant, isDark: boolean): ColorScheme {
  const key = `${seed} ${variant} ${isDark}`;
  let scheme = computed.get(key);
  if (!scheme) {
    scheme = readyScheme(key) ?? computeScheme(seed, variant, isDark);
    computed.set(key, scheme);
  }
  return scheme;
}

/** Takes longer than anything else that the first screen does. */
export function computeScheme(seed: number, variant: Variant, isDark: boolean): ColorScheme {
  const colors = new variants[variant](Hct.fromInt(seed), isDark, 0);
  return Object.fromEntries(roles.map((role) => [role, cssColor(colors[role])])) as ColorScheme;
}

function readyScheme(key: string): ColorScheme | null {
  const colors = readyColors.get(key)?.split(' ');
  return colors ? (Object.fromEntries(roles.map((role, i) => [role, `#${colors[i]}`])) as ColorScheme) : null;
}

const cssColor = (argb: number) => `#${(argb & 0xffffff).toString(16).padStart(6, '0')}`;
