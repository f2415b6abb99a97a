/** The SDK's exceptions. Their message is for logs, and never holds a secret. */
import type { HttpFailureKind } from '../common/http/http.ts';

export class XBoardException extends Error {
  override readonly name: string = 'XBoardException';
  #panelWords: string | null = null;

  constructor(
    message: string,
    readonly statusCode: number | null = null,
  ) {
    super(message);
  }

  /**
   * The panel's own message before secrets were masked, only for classifying it: never log or show it. Null if `message`
   * is the SDK's own.
   */
  get panelWords(): string | null {
    return this.#panelWords;
  }

  withPanelWords(message: string | null): this {
    this.#panelWords = message;
    return this;
  }

  override toString(): string {
    const status = this.statusCode === null ? '' : `(${this.statusCode})`;
    return `XBoardException${status}: ${this.message}`;
  }
}

/** An invalid argument, found before anything was sent. */
export class ParameterException extends XBoardException {
  override readonly name = 'ParameterException';
}

/** The SDK was used before initialization, or initialized with invalid arguments. */
export class ConfigException extends XBoardException {
  override readonly name = 'ConfigException';
}

/** The panel rejected the request, or its response cannot be parsed. */
export class ApiException extends XBoardException {
  override readonly name = 'ApiException';
  constructor(
    message: string,
    statusCode: number | null = null,
    readonly fieldErrors: ReadonlyMap<string, readonly string[]> | null = null,
  ) {
    super(message, statusCode);
  }
}

/** The login has expired or is invalid. */
export class AuthException extends XBoardException {
  override readonly name = 'AuthException';
}

/** There was no usable response, or its status was neither 2xx nor 4xx. */
export class NetworkException extends XBoardException {
  override readonly name = 'NetworkException';
  /** Why there was no response; null if there was one. */
  readonly failure: HttpFailureKind | null;
  /** Nothing reached the panel, so the request is safe to retry. */
  readonly neverSent: boolean;

  constructor(
    message: string,
    {
      statusCode = null,
      failure = null,
      neverSent = false,
    }: { statusCode?: number | null; failure?: HttpFailureKind | null; neverSent?: boolean },
  ) {
    super(message, statusCode);
    this.failure = failure;
    this.neverSent = neverSent;
  }
}

const loginExpiredTexts = ['未登录', '登陆已过期', '登录已过期', 'unauthenticated', 'token expired'];

export function isLoginExpired(message: string): boolean {
  const text = message.toLowerCase();
  return loginExpiredTexts.some((each) => text.includes(each));
}
