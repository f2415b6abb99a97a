/** The core's log, written to the terminal and, if it has subscribed, to the app. */
import { choice, type Of } from '../../values/record.ts';

export const LogLevel = choice('CoreLogLevel', ['debug', 'info', 'warning', 'error', 'silent']);
export type LogLevel = Of<typeof LogLevel>;

export class Log {
  level: LogLevel = 'info';
  /** Whether the app has subscribed. Errors are always sent, because the app shows them to the user. */
  isWanted = false;
  readonly #send: (line: { LogLevel: LogLevel; Payload: string }) => void;

  constructor(send: (line: { LogLevel: LogLevel; Payload: string }) => void) {
    this.#send = send;
  }

  write(level: LogLevel, text: string): void {
    const passesLevel = isAtLeast(level, this.level);
    // Print warnings even below the log level: only the terminal shows why a connection was rejected.
    if (passesLevel || (isAtLeast(level, 'warning') && this.level !== 'silent'))
      console.log(`core ${level}: ${text}`);
    if ((passesLevel && this.isWanted) || level === 'error') this.#send({ LogLevel: level, Payload: text });
  }
}

const isAtLeast = (level: LogLevel, least: LogLevel) =>
  LogLevel.names.indexOf(level) >= LogLevel.names.indexOf(least);
