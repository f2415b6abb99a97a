/** Computes a colour scheme. The library is large and slow, so `scheme.ts` loads this file only on demand. */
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
import { roles, type ColorScheme } from './color-roles.ts';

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

/** `seed` is 0xAARRGGBB; its alpha is ignored. */
export function computeScheme(seed: number, variant: Variant, isDark: boolean): ColorScheme {
  const colors = new variants[variant](Hct.fromInt(seed), isDark, 0);
  return Object.fromEntries(roles.map((role) => [role, cssColor(colors[role])])) as ColorScheme;
}

export const cssColor = (argb: number) => `#${(argb & 0xffffff).toString(16).padStart(6, '0')}`;
