/**
 * Colour schemes from a seed colour. Precomputed ones are available immediately, others once the library has loaded.
 */
import { useEffect, useSyncExternalStore } from 'react';
import { Watched } from '../common/watched.ts';
import { roles, type ColorScheme } from './color-roles.ts';
import type { computeScheme, Variant } from './compute-scheme.ts';
import { defaultSeed, readyColors } from './ready-colors.ts';

const schemes = new Map<string, ColorScheme>();
const library = new Watched<{ computeScheme: typeof computeScheme } | null>(null);

/** Returns null if the scheme needs the library and that is not loaded yet. Schemes are cached. */
function schemeOf(seed: number, variant: Variant, isDark: boolean): ColorScheme | null {
  const key = `${seed} ${variant} ${isDark}`;
  const scheme = schemes.get(key) ?? readyScheme(key) ?? library.get()?.computeScheme(seed, variant, isDark);
  if (scheme) schemes.set(key, scheme);
  return scheme ?? null;
}

export function readyScheme(key: string): ColorScheme | null {
  const colors = readyColors.get(key)?.split(' ');
  return colors ? (Object.fromEntries(roles.map((role, i) => [role, `#${colors[i]}`])) as ColorScheme) : null;
}

/** Await this before the first frame to avoid a flash of the default colours. */
export async function prepareScheme(seed: number, variant: Variant): Promise<void> {
  if (!schemeOf(seed, variant, false)) library.set(await import('./compute-scheme.ts'));
}

/** Returns the default colours while the library is loading. */
export function useScheme(seed: number, variant: Variant, isDark: boolean): ColorScheme {
  useEffect(() => void prepareScheme(seed, variant), [seed, variant]);
  const scheme = useSyncExternalStore(library.listen, () => schemeOf(seed, variant, isDark));
  return scheme ?? schemeOf(defaultSeed, 'content', isDark)!;
}
