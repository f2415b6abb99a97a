/** One panel call: bound to its session, every failure a result, repeated on another endpoint where that is safe. */
import type { Access } from '../../common/atoms.ts';
import { ApiException, AuthException, NetworkException } from '../../panelkit/exceptions.ts';
import type { SdkResult } from '../../panelkit/result.ts';
import type { XBoardSDK } from '../../panelkit/sdk.ts';
import { SentryBootstrap } from '../crash-reports/reporter.ts';
import {
  apiEndpointProvider,
  injectedRaceControllerProvider,
  moduleLifetimeProvider,
  ownerKeyProvider,
  xboardSdkProvider,
} from '../state.ts';
import {
  failure,
  isOutcomeUnknown,
  sessionEndedFailure,
  success,
  unexpectedFailure,
  type XbDomainError,
  type XbFailure,
  type XbResult,
} from './results.ts';

/** Operations that change something on the panel. They are sent again only when they certainly never left. */
type Write =
  | 'register'
  | 'forgotPassword'
  | 'sendEmailVerifyCode'
  | 'createOrder'
  | 'checkout'
  | 'cancelOrder'
  | 'generateInviteCode'
  | 'withdrawCommission'
  | 'transferCommissionToBalance';

/** Operations that do no harm when they reach the panel twice. */
type Read = `get${string}` | 'checkCoupon';

type Operation = Read | Write | 'login';

/** Whether a failed call may be sent to another endpoint. */
function mayRepeat(operation: Operation, error: XbDomainError): boolean {
  // Panels lock an account after a few wrong passwords, and may count a login that they answer with an error.
  if (operation === 'login') return error.$kind === 'XbNetwork';
  return /^(get|checkCoupon$)/.test(operation) || !isOutcomeUnknown(error);
}

/**
 * In milliseconds. A call that fails sooner is sent again even if no endpoint responds to a probe: some respond to none, or
 * only after seconds.
 */
const quickFailure = 5000;

/** Calls for the session that is current when this is created. Once that has ended, they return `sessionEndedFailure`. */
export class GuardedCalls {
  readonly #get: Access['get'];
  readonly #sdk: XBoardSDK | null;
  readonly #sdkRevision: number | undefined;
  readonly #isWanted: () => boolean;
  readonly owner: string | null;

  constructor(get: Access['get'], isWanted = () => true) {
    this.#get = get;
    this.#sdk = get(xboardSdkProvider);
    this.#sdkRevision = this.#sdk?.currentAuthSession.revision;
    this.#isWanted = isWanted;
    this.owner = get(ownerKeyProvider);
  }

  isCurrent(): boolean {
    return (
      this.#sdk?.currentAuthSession.revision === this.#sdkRevision &&
      this.#get(ownerKeyProvider) === this.owner &&
      !this.#get(moduleLifetimeProvider).signal.aborted &&
      this.#isWanted()
    );
  }

  /** For the SDK's calls that throw their failures. */
  run<T>(operation: Operation, call: (sdk: XBoardSDK) => Promise<T>): Promise<XbResult<T>> {
    return this.#guard(operation, async (sdk) => success(await call(sdk)));
  }

  /** For the SDK's calls that return a result. */
  runMapped<T>(operation: Operation, call: (sdk: XBoardSDK) => Promise<SdkResult<T>>): Promise<XbResult<T>> {
    return this.#guard(operation, async (sdk) => {
      const result = await call(sdk);
      return result.ok ? result : (await import('./sdk-errors.ts')).failureOfResult(result.error, operation);
    });
  }

  async #guard<T>(
    operation: Operation,
    call: (sdk: XBoardSDK) => Promise<XbResult<T>>,
  ): Promise<XbResult<T>> {
    const endpoint = this.#get(apiEndpointProvider);
    const start = performance.now();
    const first = await this.#send(operation, call);
    const race = this.#get(injectedRaceControllerProvider);
    if (first.ok || !isEndpointFailure(first.error) || !race || !this.isCurrent()) return first;
    const wasQuick = performance.now() - start < quickFailure;
    // A concurrent call may have moved on already. If only the current endpoint responds, it gets the second try.
    const isReachable = endpoint !== this.#get(apiEndpointProvider) || (await race.failOverApi());
    if ((isReachable || wasQuick) && mayRepeat(operation, first.error)) return this.#send(operation, call);
    return this.isCurrent() ? first : sessionEndedFailure;
  }

  async #send<T>(operation: Operation, call: (sdk: XBoardSDK) => Promise<XbResult<T>>): Promise<XbResult<T>> {
    if (!this.#sdk) return unexpectedFailure(operation, '认证服务未就绪');
    if (!this.isCurrent()) return sessionEndedFailure;
    const result = await call(this.#sdk).catch((error: unknown) => failureOf(error, operation));
    if (result.ok || !isEndpointFailure(result.error)) this.#get(injectedRaceControllerProvider)?.endOutage();
    // An expired login has ended the session itself, and the caller should learn why.
    const hasExpired = !result.ok && result.error.$kind === 'XbUnauthorized';
    return hasExpired || this.isCurrent() ? result : sessionEndedFailure;
  }
}

const isEndpointFailure = ({ $kind }: XbDomainError) => $kind === 'XbNetwork' || $kind === 'XbServer';

/** What is wrong with a call that threw. Rejections are classified by code that is loaded with the first one. */
async function failureOf(error: unknown, operation: Operation): Promise<XbFailure> {
  if (error instanceof AuthException) return failure({ $kind: 'XbUnauthorized', message: error.message });
  if (error instanceof NetworkException)
    return failure({
      $kind: 'XbNetwork',
      kind: 'unknown',
      message: error.message,
      neverSent: error.neverSent,
    });
  if (!(error instanceof ApiException)) SentryBootstrap.reportSwallowed(error, `api:${operation}`);
  return import('./sdk-errors.ts').then(
    ({ failureOfThrown }) => failureOfThrown(error, operation),
    // The host has gone, perhaps in the middle of a write.
    () => failure({ $kind: 'XbNetwork', kind: 'connectionFailed', message: '', neverSent: false }),
  );
}
