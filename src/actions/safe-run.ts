/** Runs a step of an action and shows its error; also with a loading mark meanwhile. */
import type { Access } from '../common/atoms.ts';
import { commonPrint } from '../common/app-log.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import { showMessage, showNotifier } from '../navigation/messages.ts';
import { Loading, type LoadingTag } from '../providers/screen-state.ts';

interface Options {
  title?: string;
  /** A notice in place of a dialog. */
  silence?: boolean;
}

export const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** Answers nothing after a failure. */
export async function safeRun<T>(
  task: () => Promise<T> | T,
  { title, silence = true }: Options = {},
): Promise<T | undefined> {
  try {
    return await task();
  } catch (error) {
    commonPrint.log(`${title ?? ''} ===> ${errorText(error)}`, 'warning');
    if (silence) showNotifier(errorText(error));
    else void showMessage(errorText(error), { title: title ?? currentAppLocalizations().tip });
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
