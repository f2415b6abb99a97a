/** Host and core report errors in English. These are the ones that users meet often and can act on. */
import { currentAppLocalizations } from './localizations.ts';

/** Puts them into the user's language, also inside a longer text. */
export const explainKnownErrors = (text: string): string =>
  text
    .replace(/port (\d+): already in use/, (_match, port: string) =>
      currentAppLocalizations().portInUse(port),
    )
    .replace('The disk is full', () => currentAppLocalizations().diskFull);
