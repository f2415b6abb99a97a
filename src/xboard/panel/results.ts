/** Results of panel calls and the seven kinds of failure. Show a failure with `xbErrorMessage`, never its raw message. */
import type { BusinessErrorKind, NetworkErrorKind } from '../../panelkit/result.ts';

export type XbDomainError = { readonly message: string } & (
  | {
      readonly $kind: 'XbNetwork';
      readonly kind: NetworkErrorKind;
      /** No connection was made, so the panel cannot have carried the request out. */
      readonly neverSent: boolean;
    }
  | { readonly $kind: 'XbUnauthorized' }
  | { readonly $kind: 'XbBusiness'; readonly kind: BusinessErrorKind }
  | { readonly $kind: 'XbServer' }
  | { readonly $kind: 'XbSecurity' }
  | { readonly $kind: 'XbRateLimit'; readonly retryAfterMinutes: number | null }
  | { readonly $kind: 'XbUnexpected'; readonly operation: string }
);

export interface XbFailure {
  readonly ok: false;
  readonly error: XbDomainError;
}

export type XbResult<T> = { readonly ok: true; readonly value: T } | XbFailure;

export const success = <T>(value: T): XbResult<T> => ({ ok: true, value });
export const failure = (error: XbDomainError): XbFailure => ({ ok: false, error });

/** With an empty message, screens show their own fallback text. */
export const unexpectedFailure = (operation: string, message = '') =>
  failure({ $kind: 'XbUnexpected', message, operation });

/** Replaces the result of a call whose session ended while it ran. */
export const sessionEndedFailure = failure({
  $kind: 'XbNetwork',
  kind: 'cancelled',
  message: '请求所属会话已结束',
  neverSent: false,
});

/** Whether the panel may have carried out a write that failed. Reload what it changes before offering another try. */
export const isOutcomeUnknown = (error: XbDomainError): boolean =>
  error.$kind === 'XbServer' || (error.$kind === 'XbNetwork' && !error.neverSent);

/** Whether a call failed before any connection was made, so that nothing can have changed. */
export const wasNeverSent = (result: XbResult<unknown>): boolean =>
  !result.ok && result.error.$kind === 'XbNetwork' && result.error.neverSent;
