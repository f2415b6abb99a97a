/** Log lines of the app and the core. */
import { choice, record, text, type Of } from '../../values/record.ts';
import { isoText, now, type DateTime } from '../../values/time.ts';

export const LogLevel = choice('LogLevel', ['debug', 'info', 'warning', 'error', 'silent']);
export type LogLevel = Of<typeof LogLevel>;

/** Local time to the second: 2025-03-04 05:06:07. */
export const formatLogTime = (time: DateTime): string => isoText({ ...time, utc: false }, ' ').slice(0, 19);
export const currentLogTime = (): string => formatLogTime(now());

/** A line is timestamped on arrival; any timestamp it carries is ignored. */
export const Log = record('Log', {
  logLevel: LogLevel.or('info').as('LogLevel'),
  payload: text.or('').as('Payload'),
  dateTime: text.orNew(currentLogTime).reading(currentLogTime),
});
export type Log = Of<typeof Log>;

/** The lines that contain the query and whose level equals every keyword, in their original order. */
export function filterLogs(logs: readonly Log[], keywords: readonly string[], query: string): Log[] {
  const wanted = query.toLowerCase();
  return logs.filter(
    ({ logLevel, payload }) =>
      keywords.every((keyword) => keyword === logLevel) &&
      (payload.toLowerCase().includes(wanted) || logLevel.includes(wanted)),
  );
}
