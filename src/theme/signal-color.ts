/** Green for success, orange for warnings: readable on the theme's surfaces and close to its primary colour. */
import { Hct } from '@material/material-color-utilities';
import { cssColor } from './compute-scheme.ts';
import { useScheme } from './scheme.ts';
import { useTheme } from './Theme.tsx';

const signals = { green: 0xff4caf50, orange: 0xffff9800 };
/** How far a signal's hue may turn towards the primary colour's, in degrees. */
const maxTurn = 15;

export function useSignalColor(name: keyof typeof signals): string {
  const { seed, variant, dark } = useTheme();
  const primary = Hct.fromInt(parseInt(useScheme(seed, variant, dark).primary.slice(1), 16));
  const { hue, chroma } = Hct.fromInt(signals[name]);
  const difference = ((primary.hue - hue + 540) % 360) - 180;
  const turn = Math.max(-maxTurn, Math.min(difference / 2, maxTurn));
  return cssColor(Hct.from(hue + turn, chroma, dark ? 80 : 40).toInt());
}
