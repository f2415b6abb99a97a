/** Runs a step of an action and shows its error, optionally with a loading indicator. */
import { ReadError } from '../../values/record.ts';
import type { Access } from '../common/atoms.ts';
import { commonPrint } from '../common/app-log.ts';
import { explainKnownErrors } from '../l10n/known-errors.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import { showMessage, showNotifier } from '../navigation/messages.ts';
import { Loading, type LoadingTag } from '../providers/screen-state.ts';

interface Options {
  title?: string;
  /** Show a notice instead of a dialog. */
  silence?: boolean;
}

/** A `ReadError` uses its string form, which includes the path in the document. */
export const errorText = (error: unknown): string =>
  explainKnownErrors(error instanceof Error && !(error instanceof ReadError) ? error.message : String(error));

export function showError(error: unknown, { title, silence = true }: Options = {}): void {
  commonPrint.log(`${title ?? ''} ===> ${errorText(error)}`, 'warning');
  if (silence) showNotifier(errorText(error));
  else void showMessage(errorText(error), { title: title ?? currentAppLocalizations().tip });
}

/** Returns undefined after a failure. */
export async function safeRun<T>(task: () => Promise<T> | T, options?: Options): Promise<T | undefined> {
  try {
    return await task();
  } catch (error) {
    showError(error, options);
    return undefined;
  }
}

export async function loadingRun<T>(
  { set }: Access,
  tag: LoadingTag | null,
  task: () => Promise<T> | T,
  options?: Options,
): Promise<T | undefined> {
  if (tag) set(Loading.start, tag);
  try {
    return await safeRun(task, options);
  } finally {
    if (tag) void set(Loading.stop, tag);
  }
}
