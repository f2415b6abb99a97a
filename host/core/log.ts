/** The core's log lines: to the terminal, and to the app when it listens. */
import { choice, type Of } from '../../values/record.ts';

export const LogLevel = choice('CoreLogLevel', ['debug', 'info', 'warning', 'error', 'silent']);
export type LogLevel = Of<typeof LogLevel>;

export class Log {
  level: LogLevel = 'info';
  /** Whether the app wants the lines. Errors reach it anyway, because it shows them to the user. */
  isWanted = false;
  readonly #send: (line: { LogLevel: LogLevel; Payload: string }) => void;

  constructor(send: (line: { LogLevel: LogLevel; Payload: string }) => void) {
    this.#send = send;
  }

  write(level: LogLevel, text: string): void {
    const isAskedFor = isAtLeast(level, this.level);
    // Only the terminal tells why a connection was refused.
    if (isAskedFor || (isAtLeast(level, 'warning') && this.level !== 'silent'))
      console.log(`core ${level}: ${text}`);
    if ((isAskedFor && this.isWanted) || level === 'error') this.#send({ LogLevel: level, Payload: text });
  }
}

const isAtLeast = (level: LogLevel, least: LogLevel) =>
  LogLevel.names.indexOf(level) >= LogLevel.names.indexOf(least);
