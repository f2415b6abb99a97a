/** Provides colours and typography. Themes nest: unset settings are inherited from the parent theme. */
import {
  createContext,
  useContext,
  useLayoutEffect,
  useMemo,
  useState,
  useSyncExternalStore,
  type CSSProperties,
  type ReactNode,
} from 'react';
import { Watched } from '../common/watched.ts';
import type { ColorRole, ColorScheme } from './color-roles.ts';
import type { Variant } from './compute-scheme.ts';
import { defaultSeed } from './ready-colors.ts';
import { useScheme } from './scheme.ts';
import { clampTextScale, textStyles } from './typography.ts';
import '@fontsource-variable/roboto/wght.css';
import './base.css';

export interface ThemeSettings {
  /** 0xAARRGGBB */
  seed: number;
  variant: Variant;
  dark: boolean;
  /** 0.8 to 1.4 */
  textScale: number;
  /**
   * Replaces single colours of the computed scheme; roles that are left out keep the scheme's
   * colour.
   */
  overrides: Partial<Record<ColorRole, string>>;
}

const initial: ThemeSettings = {
  seed: defaultSeed,
  variant: 'tonalSpot',
  dark: false,
  textScale: 1,
  overrides: {},
};

const ThemeContext = createContext(initial);
/**
 * Outside any `Theme`, `useThemeSource` returns this source, which holds the initial settings.
 */
const SourceContext = createContext(new Watched(initial));

type ThemeProps = Partial<ThemeSettings> & { children: ReactNode };

export function Theme({ children, ...own }: ThemeProps) {
  const around = useContext(ThemeContext);
  const { seed = around.seed, variant = around.variant, dark = around.dark } = own;
  // A nested scale replaces the outer one and is not multiplied with it. Values out of range are
  // clamped, so 2 becomes 1.4.
  const textScale = clampTextScale(own.textScale ?? around.textScale);
  // The parent's colour overrides would not match a new seed, so they are not inherited.
  const overrides = own.overrides ?? (own.seed === undefined ? around.overrides : initial.overrides);

  // The identity of this object matters: it is the context value and a dependency of the effect
  // below and of the style in `Scope`. An `overrides` literal written inline is new in each render
  // and defeats the memo.
  const settings = useMemo(
    () => ({ seed, variant, dark, textScale, overrides }),
    [seed, variant, dark, textScale, overrides],
  );
  // Created once per mounted theme, so consumers can hold on to the source while the settings
  // inside it change.
  const [source] = useState(() => new Watched(settings));
  // Publishes after the commit but before the paint. Setting it while rendering would update
  // `SameTheme` components in the middle of another component's render.
  useLayoutEffect(() => source.set(settings), [source, settings]);
  return (
    <Scope settings={settings} source={source}>
      {children}
    </Scope>
  );
}

/** Returns the active theme settings, for code that draws or measures on its own. */
export const useTheme = () => useContext(ThemeContext);

/** Pass the result to `SameTheme` to give content rendered elsewhere this theme, including later changes. */
export const useThemeSource = () => useContext(SourceContext);

interface SameThemeProps {
  source: Watched<ThemeSettings>;
  children: ReactNode;
}

export function SameTheme({ source, children }: SameThemeProps) {
  // React calls both functions without a receiver, so they must not depend on `this`.
  const settings = useSyncExternalStore(source.listen, source.get);
  return (
    <Scope settings={settings} source={source}>
      {children}
    </Scope>
  );
}

/**
 * Provides the same settings in two ways: as contexts for code and as CSS variables for style
 * sheets. `SameTheme` passes on the source it was given, so content inside it can hand the theme
 * on again.
 */
function Scope({ settings, source, children }: SameThemeProps & { settings: ThemeSettings }) {
  const scheme = useScheme(settings.seed, settings.variant, settings.dark);
  const style = useMemo(() => variablesOf(scheme, settings), [scheme, settings]);
  return (
    <SourceContext value={source}>
      <ThemeContext value={settings}>
        <div className="theme" data-dark={settings.dark || undefined} style={style}>
          {children}
        </div>
      </ThemeContext>
    </SourceContext>
  );
}

/**
 * Turns `onPrimaryContainer` into `--on-primary-container`. Style sheets rely on these names, so
 * renaming a role or text style renames its variable.
 */
const variableName = (name: string) => `--${name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}`;

/**
 * Overrides are spread after the scheme, so they win for the roles they name.
 */
function variablesOf(scheme: ColorScheme, { textScale, overrides }: ThemeSettings) {
  const colors = Object.entries({ ...scheme, ...overrides }).map(([role, color]) => [
    variableName(role),
    color,
  ]);
  return Object.fromEntries([...colors, ['--text-scale', textScale], ...fonts]) as CSSProperties;
}

/**
 * Built once, because the scale enters through `var(--text-scale)` and not as a number. The line
 * height has no unit and so follows the font size: `bodyMedium` has 20 / 14, which gives 20px at
 * scale 1 and 28px at 1.4. Letter spacing needs its own variable, as the `font` shorthand cannot
 * hold it.
 */
const fonts = Object.entries(textStyles).flatMap(([name, { size, line, weight, spacing }]) => [
  [variableName(name), `${weight} calc(${size}px * var(--text-scale)) / ${line / size} var(--font-family)`],
  [`${variableName(name)}-spacing`, `${spacing}px`],
]);
