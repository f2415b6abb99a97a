/*
 * Turns the current log list into text, one entry after another, and hands it to the file picker
 * under a name with the app name and the date. Everything is read from the store when the function
 * is called, so it needs no React context.
 */
import { now } from '../../../values/time.ts';
import { safeRun } from '../../actions/safe-run.ts';
import type { Store } from '../../common/atoms.ts';
import { packageInfo } from '../../common/build-info.ts';
import { formatDate } from '../../common/display-text.ts';
import { appLocalizationsProvider } from '../../l10n/localizations.ts';
import type { Log } from '../../models/log.ts';
import { picker } from '../../native/picker.ts';
import { showMessage } from '../../navigation/messages.ts';
import { logsProvider } from '../../providers/activity.ts';

/**
 * The payload is inserted unescaped, so a payload with line breaks takes up several lines in the
 * file.
 */
const textOf = ({ logLevel, payload, dateTime }: Log) =>
  `Log(logLevel: LogLevel.${logLevel}, payload: ${payload}, dateTime: ${dateTime})`;

/** Lets the user save all log lines to a file, regardless of the page's filters. */
export async function exportLogs(store: Store): Promise<void> {
  const texts = store.get(appLocalizationsProvider);
  await safeRun(
    async () => {
      // Reads the provider itself, not the page's throttled copy, so lines that haven't been
      // rendered yet are included.
      const content = store.get(logsProvider).list.map(textOf).join('\n');
      const path = await picker.saveFile(`${packageInfo.appName}_${formatDate(now())}.log`, content);
      // `null` means that no file was saved, and then no success message appears.
      if (path !== null) void showMessage(texts.exportSuccess, { title: texts.tip });
    },
    { title: texts.exportLogs },
  );
}
