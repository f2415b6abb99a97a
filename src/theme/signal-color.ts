/** Green for success, orange for warnings: readable on the theme's surfaces and harmonized with its primary colour. */
import { argbFromHex, Blend, Hct, hexFromArgb } from '@material/material-color-utilities';
import { useScheme } from './scheme.ts';
import { useTheme } from './Theme.tsx';

const signals = { green: 0xff4caf50, orange: 0xffff9800 };

export function useSignalColor(name: keyof typeof signals): string {
  const { seed, variant, dark } = useTheme();
  const own = argbFromHex(useScheme(seed, variant, dark).primary);
  const color = Hct.fromInt(Blend.harmonize(signals[name], own));
  color.tone = dark ? 80 : 40;
  return hexFromArgb(color.toInt());
}
