/** Translates the SDK's errors into those of the module, with a message only if the user can read it. */
import { sdkErrorOf, type SdkError } from '../../panelkit/result.ts';
import { readableMessage, translateServerMessage } from './error-texts.ts';
import { failure, type XbDomainError, type XbFailure } from './results.ts';

/** For the SDK's calls that return a result. */
export const failureOfResult = (error: SdkError, operation: string): XbFailure =>
  failure(domainErrorOf(error, operation));

/** For the SDK's calls that throw. */
export function failureOfThrown(error: unknown, operation: string): XbFailure {
  const known = domainErrorOf(sdkErrorOf(error, operation), operation);
  // The panel's own text says more than a fixed one, such as the smallest amount that can be withdrawn.
  const hasOwnText = known.$kind === 'XbBusiness' && known.message !== '';
  return failure(hasOwnText ? { ...known, kind: 'generic' } : known);
}

function domainErrorOf(error: SdkError, operation: string): XbDomainError {
  const message = messageOf(error);
  switch (error.$kind) {
    case 'UnauthorizedError':
      return { $kind: 'XbUnauthorized', message };
    case 'ServerError':
      return { $kind: 'XbServer', message };
    case 'NetworkError':
      return { $kind: 'XbNetwork', message, kind: error.kind, neverSent: error.neverSent };
    case 'SecurityError':
      return { $kind: 'XbSecurity', message };
    case 'RateLimitError':
      return { $kind: 'XbRateLimit', message, retryAfterMinutes: error.retryAfterMinutes };
    case 'BusinessError':
      // Without words of the panel, the response made no sense to the SDK.
      return error.panelWords === null
        ? { $kind: 'XbUnexpected', message, operation }
        : { $kind: 'XbBusiness', message, kind: error.kind };
    case 'UnexpectedError':
      return { $kind: 'XbUnexpected', message, operation: error.operation };
  }
}

/** The panel's words are translated before masking, which would break the match when the password is one of them. */
function messageOf(error: SdkError): string {
  const panelWords = 'panelWords' in error ? error.panelWords : null;
  return panelWords === null
    ? (translateServerMessage(error.message) ?? '')
    : readableMessage(error.message, panelWords);
}
