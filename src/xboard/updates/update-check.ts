/** Asks the panel for a newer build: at start-up, on request, and once a day by itself. */
import { commonPrint } from '../../common/app-log.ts';
import { action, Action } from '../../common/atoms.ts';
import type { AppUpdateModel } from '../../panelkit/api/app-version.ts';
import { ApiException, XBoardException } from '../../panelkit/exceptions.ts';
import { buildInfo } from '../config.ts';
import { normalizeBaseUrl } from '../endpoints/bootstrap-document.ts';
import {
  availableUpdateProvider,
  injectedRaceControllerProvider,
  moduleLifetimeProvider,
  xboardSdkProvider,
} from '../state.ts';
import { day, isDue } from '../util/interval.ts';

export type UpdateCheckResult =
  | { $kind: 'UpdateAvailable'; update: AppUpdateModel }
  | { $kind: 'UpdateNotAvailable' }
  | { $kind: 'UpdateCheckFailed' };

interface Check {
  result: UpdateCheckResult;
  /** The endpoint of the last request; null when none was sent. */
  api: string | null;
  /** The panel is overloaded, and is not to be asked again at another endpoint. */
  isRateLimited?: boolean;
}

/** Not every panel has an update feed. That is no reason to try another endpoint. */
function nullIfMissing(error: unknown): null {
  if (error instanceof XBoardException && error.statusCode === 404) return null;
  throw error;
}

const failedAt = (api: string | null): Check => ({ result: { $kind: 'UpdateCheckFailed' }, api });
const log = (message: string) => commonPrint.log(`[XbUpdateService] ${message}`);

class XbUpdateService extends Action {
  #inFlight: Promise<Check> | null = null;
  /** A success of the start-up phase, which a VPN that starts with the app need not repeat. */
  #startupSuccess: Check | null = null;
  /** A failed start-up or automatic check, to be repeated on another endpoint. */
  #pendingRetry: { failedApi: string | null; automatic: boolean } | null = null;
  #lastAutomaticSuccess: number | null = null;

  /** The user's check, which is never throttled. It publishes a newer build, and never rejects. */
  async check(): Promise<UpdateCheckResult> {
    this.#startupSuccess = null;
    const check = await this.#joinOrStart();
    if (this.#isConfirmed(check)) this.#pendingRetry = null;
    this.#publish(check.result);
    return check.result;
  }

  /** `automatic` is false for the start-up check, which is not throttled and does not start the 24 hours. Never rejects. */
  async automaticCheck({ automatic }: { automatic: boolean }): Promise<void> {
    if (automatic && (this.get(availableUpdateProvider) || !isDue(this.#lastAutomaticSuccess, day))) return;
    const known = this.#isStartingUp ? this.#startupSuccess : null;
    const check = known && this.#isConfirmed(known) ? known : await this.#joinOrStart();
    if (this.#isConfirmed(check)) {
      this.#pendingRetry = null;
      this.#startupSuccess = check;
      if (automatic) this.#lastAutomaticSuccess = Date.now();
      this.#publish(check.result);
    } else {
      this.#pendingRetry = { failedApi: check.api, automatic: automatic || !!this.#pendingRetry?.automatic };
      // The endpoint may have changed while the request was in flight.
      this.apiChanged();
    }
  }

  /** Repeats a failed check, but never on the endpoint where it failed. */
  apiChanged(): void {
    this.#startupSuccess = null;
    const [retry, api] = [this.#pendingRetry, this.#currentApi];
    if (retry && api !== null && api !== retry.failedApi) void this.automaticCheck(retry);
  }

  get #isStartingUp(): boolean {
    return this.get(injectedRaceControllerProvider)?.startupPhase ?? false;
  }

  /** The SDK's base URL, provided that the race has chosen it. */
  get #currentApi(): string | null {
    const chosen = this.get(injectedRaceControllerProvider)?.currentApi;
    const used = this.get(xboardSdkProvider)?.httpService.baseUrl;
    if (!chosen || !used || this.get(moduleLifetimeProvider).signal.aborted) return null;
    return normalizeBaseUrl(chosen) === normalizeBaseUrl(used) ? used : null;
  }

  /** A response from an endpoint that has been replaced since does not count. */
  #isConfirmed({ result, api }: Check): boolean {
    return result.$kind !== 'UpdateCheckFailed' && api === this.#currentApi;
  }

  #publish(result: UpdateCheckResult): void {
    if (result.$kind === 'UpdateAvailable') this.set(availableUpdateProvider, result.update);
  }

  #joinOrStart(): Promise<Check> {
    return (this.#inFlight ??= this.#checkWithFailover().finally(() => (this.#inFlight = null)));
  }

  async #checkWithFailover(): Promise<Check> {
    const race = this.get(injectedRaceControllerProvider);
    if (race?.currentApi === null) await race.ready;
    const api = this.#currentApi;
    if (!race || api === null) return failedAt(null);

    log(`currentCode=${buildInfo.versionCode} (from the build's settings)`);
    const first = await this.#request(api, (error) => `first attempt failed (${error}), trying failover...`);
    if (first.result.$kind !== 'UpdateCheckFailed' || first.isRateLimited) return first;
    if (this.#currentApi === api) await race.failOverApi().catch((error) => log(`check failed: ${error}`));
    const next = this.#currentApi;
    return next === null || next === api ? first : this.#request(next, (error) => `check failed: ${error}`);
  }

  async #request(api: string, describe: (error: string) => string): Promise<Check> {
    const { abi, versionCode } = buildInfo;
    try {
      const feed = this.get(xboardSdkProvider)!.appVersion;
      const update = await feed.checkUpdate('android', abi, versionCode).catch(nullIfMissing);
      log(`response: info=${update && `versionCode=${update.versionCode}`}`);
      const isNewer = update !== null && update.versionCode > versionCode;
      if (update) log(`compare: ${update.versionCode} > ${versionCode} = ${isNewer}`);
      return {
        api,
        result: isNewer ? { $kind: 'UpdateAvailable', update } : { $kind: 'UpdateNotAvailable' },
      };
    } catch (error) {
      log(describe(String(error)));
      const isRateLimited = error instanceof ApiException && error.statusCode === 429;
      return { ...failedAt(api), isRateLimited };
    }
  }
}

export const updateServiceProvider = action(XbUpdateService);
