/** Imports text for the editor from a file or URL. Errors have user-readable messages. */
import type { Access } from '../common/atoms.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import { downloadFailure, httpProvider } from '../providers/http-access.ts';
import { pickContent } from './pick-content.ts';

/** Throws for invalid UTF-8: those bytes would be lost when the text is saved. */
export function textOfBytes(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch (error) {
    throw new Error(currentAppLocalizations().notText, { cause: error });
  }
}

/** Returns null if the user cancels. */
export async function pickText(): Promise<string | null> {
  const file = await pickContent();
  return file && textOfBytes(file.bytes);
}

export async function downloadText({ get }: Pick<Access, 'get'>, url: string): Promise<string> {
  return get(httpProvider)
    .text(url)
    .catch((error: unknown) => {
      throw downloadFailure(error);
    });
}
