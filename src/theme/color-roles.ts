/** The colour roles of a scheme. */
export const roles = [
  'primary',
  'onPrimary',
  'primaryContainer',
  'onPrimaryContainer',
  'secondary',
  'secondaryContainer',
  'onSecondaryContainer',
  'tertiary',
  'tertiaryContainer',
  'onTertiaryContainer',
  'error',
  'onError',
  'errorContainer',
  'onErrorContainer',
  'surface',
  'onSurface',
  'onSurfaceVariant',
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

/**
 * Derived from the list, so a new role is added there. Its position counts: `readyScheme` matches
 * the precomputed colours to the roles by index.
 */
export type ColorRole = (typeof roles)[number];
/**
 * Values are CSS colours such as `#ba1a1a`.
 */
export type ColorScheme = Readonly<Record<ColorRole, string>>;
