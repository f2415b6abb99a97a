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
    if (LogLevel.names.indexOf(level) < LogLevel.names.indexOf(this.level)) return;
    console.log(`core ${level}: ${text}`);
    if (this.isWanted || level === 'error') this.#send({ LogLevel: level, Payload: text });
  }
}
