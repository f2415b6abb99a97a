/** The panel's theme, made from the brand colour. Its tokens are the `--xb-*` variables of the style sheet. */
import { useMemo, type ReactNode } from 'react';
import type { ColorScheme } from '../../theme/color-roles.ts';
import { prepareScheme } from '../../theme/scheme.ts';
import { Theme, useTheme } from '../../theme/Theme.tsx';
import { xboardConfig } from '../config.ts';
import { brandColors } from './brand-colors.ts';
import css from './XbBrandTheme.module.css';

const lightNeutrals = {
  background: '#f5f6f8',
  card: '#ffffff',
  fill: '#eef0f4',
  text: '#11141b',
  textSecondary: '#565d6b',
  border: '#e9ecf1',
};

const darkNeutrals = {
  background: '#0a0c11',
  card: '#13161d',
  fill: '#171a22',
  text: '#f1f3f8',
  textSecondary: '#9ba3b5',
  border: '#23262f',
};

/** Await it before the first frame: a brand colour other than the default one needs the colour library. */
export const prepareXbTheme = () => prepareScheme(xboardConfig().brandColor, 'fidelity');

export function XbBrandTheme({ children }: { children: ReactNode }) {
  const { brandColor } = xboardConfig();
  const { dark } = useTheme();
  const { roles, tokens } = useMemo(() => brandTheme(brandColor, dark), [brandColor, dark]);
  return (
    <Theme seed={brandColor} variant="fidelity" overrides={roles}>
      <div className={css.tokens} data-dark={dark || undefined} style={tokens}>
        {children}
      </div>
    </Theme>
  );
}

/** The neutrals replace colour roles, so that the app's own controls fit in. */
function brandTheme(argb: number, isDark: boolean) {
  const neutrals = isDark ? darkNeutrals : lightNeutrals;
  const { background, card, fill, text, textSecondary, border } = neutrals;
  const { primary, onPrimary, primaryDeep, primaryText } = brandColors(argb, neutrals);
  const roles: Partial<ColorScheme> = {
    primary,
    onPrimary,
    surface: background,
    onSurface: text,
    onSurfaceVariant: textSecondary,
    surfaceContainerLow: card,
    surfaceContainer: fill,
    surfaceContainerHigh: fill,
    surfaceContainerHighest: fill,
    outline: border,
    outlineVariant: border,
    inverseSurface: text,
    inverseOnSurface: background,
  };
  return { roles, tokens: { '--xb-primary-deep': primaryDeep, '--xb-primary-text': primaryText } };
}
