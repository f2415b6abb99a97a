/** The core's log, written to the terminal and, if it has subscribed, to the app. */
import { choice, type Of } from '../../values/record.ts';
import { print } from '../print.ts';

export const LogLevel = choice('CoreLogLevel', ['debug', 'info', 'warning', 'error', 'silent']);
export type LogLevel = Of<typeof LogLevel>;

/** For so many milliseconds, the terminal shows a cause of warnings only once. */
const causeLifetime = 10 * 60_000;

export class Log {
  level: LogLevel = 'info';
  /** Whether the app has subscribed. Errors are always sent, because the app shows them to the user. */
  isWanted = false;
  readonly #recentCauses = new Set<string>();
  readonly #send: (line: { LogLevel: LogLevel; Payload: string }) => void;

  constructor(send: (line: { LogLevel: LogLevel; Payload: string }) => void) {
    this.#send = send;
  }

  /** `cause` is what the lines about one problem have in common: offline, every connection fails. */
  write(level: LogLevel, text: string, cause = text): void {
    const passesLevel = isAtLeast(level, this.level);
    // Print warnings even below the log level: only the terminal shows why a connection was rejected.
    const isWarning = isAtLeast(level, 'warning') && this.level !== 'silent';
    if (passesLevel || (isWarning && this.#isNew(cause))) print(`core ${level}: ${text.slice(0, 500)}`);
    if ((passesLevel && this.isWanted) || level === 'error') this.#send({ LogLevel: level, Payload: text });
  }

  #isNew(cause: string): boolean {
    if (this.#recentCauses.has(cause)) return false;
    this.#recentCauses.add(cause);
    setTimeout(() => this.#recentCauses.delete(cause), causeLifetime).unref();
    return true;
  }
}

const isAtLeast = (level: LogLevel, least: LogLevel) =>
  LogLevel.names.indexOf(level) >= LogLevel.names.indexOf(least);
