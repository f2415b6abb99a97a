import { atom, getDefaultStore, useAtomValue } from 'jotai';
import { holder } from '../common/atoms.ts';
import type { Messages } from './en.ts';

export type AppLocalizations = Messages;

/** Each language is loaded on demand. */
const tables = {
  en: async () => (await import('./en.ts')).en,
  ja: async () => (await import('./ja.ts')).ja,
  ru: async () => (await import('./ru.ts')).ru,
  zh_CN: async () => (await import('./zh-cn.ts')).zhCN,
} satisfies Record<string, () => Promise<AppLocalizations>>;

/** A locale as stored in the settings. `Intl` and `lang` need "-" instead of "_". */
export type AppLocale = keyof typeof tables;
export const supportedLocales = Object.keys(tables) as AppLocale[];

/** Returns the stored locale or, if there is none, the first supported device language. Falls back to English. */
export function resolveLocale(
  stored: string | null,
  device: readonly string[] = globalThis.navigator?.languages ?? [],
): AppLocale {
  const languageOf = (locale: string) => locale.split(/[-_]/)[0]!.toLowerCase();
  for (const wanted of stored ? [stored] : device) {
    const found = supportedLocales.find((locale) => languageOf(locale) === languageOf(wanted));
    if (found) return found;
  }
  return 'en';
}

/** Store the result in `appLocalizationsProvider`. */
export const loadAppLocalizations = (stored: string | null): Promise<AppLocalizations> =>
  tables[resolveLocale(stored)]();

const chosen = holder<AppLocalizations | null>(null);

/** Returns the texts most recently set in any store, for code that has no store. */
export function currentAppLocalizations(): AppLocalizations {
  const texts = getDefaultStore().get(chosen);
  if (!texts) throw new Error('No texts are loaded yet');
  return texts;
}

/** The texts in the current language, for derived values and actions. */
export const appLocalizationsProvider = atom(
  (get) => get(chosen) ?? currentAppLocalizations(),
  (_get, set, texts: AppLocalizations) => {
    set(chosen, texts);
    getDefaultStore().set(chosen, texts);
  },
);

/** The texts in the current language, for components. */
export const useAppLocalizations = (): AppLocalizations => useAtomValue(appLocalizationsProvider);
