/** The SDK's logging hooks: log lines, and expected rejections by the panel. */
import { text, int, json, record, type Of } from '../../values/record.ts';
import { shown } from './http/json.ts';

export type SdkLogLevel = 'debug' | 'info' | 'warning' | 'error';

/** An expected rejection, such as a wrong password or a used coupon. Secrets in its body are masked. */
export const SdkBusinessRejection = record('SdkBusinessRejection', {
  kind: text,
  method: text,
  path: text,
  statusCode: int,
  message: text,
  body: json,
});
export type SdkBusinessRejection = Of<typeof SdkBusinessRejection>;

export interface SdkLogging {
  /** Whether to print to the console when there is no `onLog`. */
  enabled?: boolean;
  onLog?(this: void, level: SdkLogLevel, message: string, error?: unknown): void;
  onBusinessRejection?(this: void, rejection: SdkBusinessRejection): void;
  /** A response is not as documented. The message names its route and the field, and holds no content. */
  onMisfit?(this: void, message: string): void;
}

export class SdkLogger {
  readonly #logging: SdkLogging;
  constructor(logging: SdkLogging = {}) {
    this.#logging = logging;
  }

  debug(message: string): void {
    this.#log('debug', message);
  }
  info(message: string): void {
    this.#log('info', message);
  }
  warning(message: string): void {
    this.#log('warning', message);
  }
  error(message: string, error: unknown): void {
    this.#log('error', message, error);
  }

  rejected(rejection: SdkBusinessRejection): void {
    const { method, path, statusCode, body } = rejection;
    this.info(`[HttpService] Business rejection (${method} ${path}; status: ${statusCode}): ${shown(body)}`);
    this.#contained(() => this.#logging.onBusinessRejection?.(rejection));
  }

  misfit(message: string): void {
    this.warning(`[HttpService] ${message}`);
    this.#contained(() => this.#logging.onMisfit?.(message));
  }

  #log(level: SdkLogLevel, message: string, error?: unknown): void {
    const { onLog } = this.#logging;
    if (onLog) this.#contained(() => onLog(level, message, error));
    else this.#print(level, message, error);
  }

  /** An error in the app's hook must not fail the request being logged. */
  #contained(hook: () => void): void {
    try {
      hook();
    } catch (error) {
      this.#print('error', 'A log hook failed', error);
    }
  }

  #print(level: SdkLogLevel, message: string, error?: unknown): void {
    if (!this.#logging.enabled) return;
    const print = { debug: console.debug, info: console.info, warning: console.warn, error: console.error };
    print[level](`XBoardSDK: ${message}`, ...(error === undefined ? [] : [error]));
  }
}
