/** The app's own log lines, and their export to a file. */
import saveIcon from '@material-design-icons/svg/filled/save_as.svg?raw';
import { useStore } from 'jotai';
import { useState } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { filterLogs, type Log } from '../../models/log.ts';
import { logsProvider } from '../../providers/activity.ts';
import { CommonChip } from '../../widgets/control/CommonChip.tsx';
import { IconButton } from '../../widgets/control/Button.tsx';
import { useScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { ActivityPage } from './ActivityPage.tsx';
import { exportLogs } from './export-logs.ts';
import { useThrottledValue } from './throttled-value.ts';
import css from './LogsView.module.css';

/**
 * The list is throttled, but the export button passes the store itself, so that `exportLogs` reads
 * the lines at the time of the press.
 */
export function LogsView() {
  const { list } = useThrottledValue(logsProvider);
  // The function is passed, not called: React calls it once as the lazy initializer and keeps the
  // function it returns. With `numbering<Log>()`, React would take that returned function for the
  // initializer and store a number instead.
  const [numberOf] = useState(numbering<Log>);
  const store = useStore();
  const texts = useAppLocalizations();
  return (
    <ActivityPage
      title={texts.logs}
      picture="log"
      actions={
        <IconButton icon={saveIcon} label={texts.exportLogs} onPressed={() => void exportLogs(store)} />
      }
      items={list}
      keyOf={numberOf}
      filter={filterLogs}
      isFollowed
    >
      {(log) => <LogItem log={log} />}
    </ActivityPage>
  );
}

/** Assigns each object a unique number as its key, because two log lines may have the same text. */
function numbering<T extends object>() {
  // Weak keys let lines that were dropped from the log be garbage collected.
  const numbers = new WeakMap<T, number>();
  let last = 0;
  return (item: T): number => {
    // The number belongs to the object, not to its content. The first two lines get 1 and 2, and
    // asking for the first again gives 1, but a copy of it would get 3.
    const number = numbers.get(item) ?? ++last;
    numbers.set(item, number);
    return number;
  };
}

/**
 * Pressing the level chip adds the level as a keyword to the surrounding page, so that
 * `filterLogs` narrows the list to it. Without a scaffold the press does nothing.
 */
function LogItem({ log: { logLevel, payload, dateTime } }: { log: Log }) {
  const scaffold = useScaffold();
  return (
    <div className={css.item}>
      <p className={css.payload} data-level={logLevel}>
        {payload}
      </p>
      <div className={css.details}>
        <CommonChip label={logLevel} onPressed={() => scaffold?.addKeyword(logLevel)} />
        <time>{dateTime}</time>
      </div>
    </div>
  );
}
