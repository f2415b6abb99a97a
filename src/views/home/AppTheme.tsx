/** Applies the user's colours and text size to all screens and the system bars, and shows the pre-release ribbon. */
import { useAtomValue } from 'jotai';
import { useMemo, type ReactNode } from 'react';
import type { Store } from '../../common/atoms.ts';
import { isPre } from '../../common/build-info.ts';
import { themeSettingProvider } from '../../providers/settings.ts';
import { currentBrightnessProvider, textScaleProvider } from '../../providers/view.ts';
import type { ColorScheme } from '../../theme/color-roles.ts';
import { defaultSeed } from '../../theme/ready-colors.ts';
import { prepareScheme, useScheme } from '../../theme/scheme.ts';
import { Theme } from '../../theme/Theme.tsx';
import css from './AppTheme.module.css';

/** Substitute for the system accent colour, which a web page cannot read. */
const accentColor = defaultSeed;

/** Prepares the user's colour scheme so that the first frame can use it. */
export function prepareAppTheme(store: Store): Promise<void> {
  const { primaryColor, schemeVariant } = store.get(themeSettingProvider);
  return prepareScheme(primaryColor ?? accentColor, schemeVariant);
}

export function AppTheme({ children }: { children: ReactNode }) {
  const { primaryColor, schemeVariant, pureBlack } = useAtomValue(themeSettingProvider);
  const isDark = useAtomValue(currentBrightnessProvider) === 'dark';
  const textScale = useAtomValue(textScaleProvider);
  const seed = primaryColor ?? accentColor;
  const scheme = useScheme(seed, schemeVariant, isDark);
  const isBlack = isDark && pureBlack;
  const overrides = useMemo(() => (isBlack ? blackSurfaces(scheme) : {}), [isBlack, scheme]);
  return (
    <Theme seed={seed} variant={schemeVariant} dark={isDark} textScale={textScale} overrides={overrides}>
      {/* The device uses this colour for its system bars and picks contrasting icons. */}
      <meta name="theme-color" content={overrides.surface ?? scheme.surface} />
      {children}
      {isPre ? <span className={css.pre}>PRE</span> : null}
    </Theme>
  );
}

function blackSurfaces({ surfaceContainer }: ColorScheme): Partial<ColorScheme> {
  return { surface: '#000000', surfaceContainer: darken(surfaceContainer, 0.05) };
}

/** Lowers the HSL lightness of a dark #rrggbb, whose channels then all shrink by one factor. */
function darken(color: string, amount: number): string {
  const channels = [1, 3, 5].map((at) => parseInt(color.slice(at, at + 2), 16));
  const lightness = (Math.max(...channels) + Math.min(...channels)) / 2 / 255;
  const factor = Math.max(0, 1 - amount / lightness);
  return `#${channels
    .map((value) =>
      Math.round(value * factor)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`;
}
