/** Keeps the signed-in user's subscription as the app's current profile: one sync at a time, with retries. */
import { commonPrint } from '../../common/app-log.ts';
import { action, Action, holder, type Access } from '../../common/atoms.ts';
import { SentryBootstrap } from '../crash-reports/reporter.ts';
import {
  injectedRaceControllerProvider,
  moduleLifetimeProvider,
  ownerKeyProvider,
  sessionRevisionProvider,
} from '../state.ts';
import { day } from '../util/interval.ts';
import { removeProfilesExcept } from './app-profile.ts';
import { hasRoom } from './disk-space.ts';
import { runSync, type RunResult, type XbSyncOutcome } from './sync-run.ts';

export type { XbSyncOutcome };

export const isSyncingProvider = holder(false);

/** Whether the last sync found no room for the subscription. */
export const isDiskFullProvider = holder(false);

/** What the panel last said in this session. Failed and skipped syncs say nothing about the plan, and do not count. */
export const lastSyncOutcomeProvider = holder<Exclude<
  XbSyncOutcome,
  'failed' | 'diskFull' | 'skipped'
> | null>(null);

const diskCheckInterval = 5000;

const urlsOf = (endpoints: readonly { url: string }[]) =>
  endpoints
    .map(({ url }) => url)
    .toSorted()
    .join();

/** The syncs of one session. Once that has ended, nothing of them reaches the app's state. */
class SessionSync {
  readonly #access: Access;
  readonly #owner: string;
  readonly #revision: number;
  readonly #ended = new AbortController();
  #inFlight: Promise<XbSyncOutcome> | null = null;
  #lastResult: RunResult | null = null;
  #rerunRequested = false;
  #retries = 0;
  #retryTimer: ReturnType<typeof setTimeout> | null = null;

  constructor(access: Access, owner: string) {
    this.#access = access;
    this.#owner = owner;
    this.#revision = access.get(sessionRevisionProvider);
    const { signal } = access.get(moduleLifetimeProvider);
    signal.addEventListener('abort', () => this.end(), { signal: this.#ended.signal });
  }

  readonly isCurrent = () =>
    !this.#ended.signal.aborted && this.#revision === this.#access.get(sessionRevisionProvider);

  sync(force: boolean): Promise<XbSyncOutcome> {
    if (!this.#inFlight) return this.#start(0);
    this.#rerunRequested ||= force;
    return this.#inFlight;
  }

  async repeatIfNeeded(): Promise<void> {
    await this.#inFlight;
    const used = this.#lastResult?.endpoints;
    const known = this.#access.get(injectedRaceControllerProvider)?.orderedSubscriptionEndpoints() ?? [];
    const isUpToDate = used && urlsOf(used) === urlsOf(known);
    if (!isUpToDate && this.isCurrent()) await this.sync(false);
  }

  retryNow(): void {
    if (this.#retryTimer !== null && this.isCurrent()) void this.#start(this.#retries + 1);
  }

  end(): void {
    this.#ended.abort();
    this.#cancelRetry();
    this.#access.set(isSyncingProvider, false);
    this.#access.set(isDiskFullProvider, false);
    this.#access.set(lastSyncOutcomeProvider, null);
  }

  #start(retries: number): Promise<XbSyncOutcome> {
    this.#cancelRetry();
    this.#retries = retries;
    const flight = (this.#inFlight = this.#runUntilSettled());
    this.#access.set(isSyncingProvider, true);
    return flight;
  }

  /** A forced caller needs a download that began after its request, also when that came during a rerun. */
  async #runUntilSettled(): Promise<XbSyncOutcome> {
    const start = Date.now();
    let result: RunResult;
    do {
      this.#rerunRequested = false;
      result = this.#lastResult = await this.#run();
    } while (this.#rerunRequested && this.isCurrent());
    this.#inFlight = null;

    const outcome = this.isCurrent() ? result.outcome : 'skipped';
    commonPrint.log(
      `[Subscription] sync stage=${result.stage} result=${outcome} ms=${Date.now() - start} retry=${this.#retries}`,
    );
    if (this.#ended.signal.aborted) return outcome;
    if (outcome === 'failed' && result.canRetry) this.#scheduleRetry();
    if (outcome === 'diskFull') this.#retryWhenRoom(result.missingRoom!);
    this.#access.set(isSyncingProvider, false);
    this.#access.set(isDiskFullProvider, outcome === 'diskFull');
    // The panel has sent a subscription, so what it said before no longer holds.
    if (outcome === 'diskFull') this.#access.set(lastSyncOutcomeProvider, null);
    else if (outcome !== 'failed' && outcome !== 'skipped')
      this.#access.set(lastSyncOutcomeProvider, outcome);
    return outcome;
  }

  async #run(): Promise<RunResult> {
    try {
      return await runSync(this.#access, {
        owner: this.#owner,
        signal: this.#ended.signal,
        isCurrent: this.isCurrent,
      });
    } catch (error) {
      if (this.isCurrent()) SentryBootstrap.reportSwallowed(error, 'subscription sync (unexpected)');
      return { outcome: 'failed', stage: 'idle' };
    }
  }

  /** After 3 seconds, then 15, 75 and so on. */
  #scheduleRetry(): void {
    const delay = Math.min(3000 * 5 ** this.#retries, day);
    const retry = async () => {
      await this.#access.get(injectedRaceControllerProvider)?.outageEnd();
      if (timer === this.#retryTimer) this.retryNow();
    };
    const timer = (this.#retryTimer = setTimeout(() => void retry(), delay));
  }

  /** Looks at the disk only, so that waiting costs no traffic. */
  #retryWhenRoom(missingRoom: number): void {
    const check = async () => {
      const isFree = await hasRoom(missingRoom);
      // Another sync may have started meanwhile.
      if (timer !== this.#retryTimer) return;
      if (isFree) this.retryNow();
      else this.#retryWhenRoom(missingRoom);
    };
    const timer = (this.#retryTimer = setTimeout(() => void check(), diskCheckInterval));
  }

  #cancelRetry(): void {
    if (this.#retryTimer !== null) clearTimeout(this.#retryTimer);
    this.#retryTimer = null;
  }
}

class XboardSubscriptionService extends Action {
  #session: SessionSync | null = null;

  /** Joins the sync in flight, if any; with `force` that one then runs again. Never rejects. */
  sync({ force = false } = {}): Promise<XbSyncOutcome> {
    const owner = this.get(ownerKeyProvider);
    if (owner === null || this.get(moduleLifetimeProvider).signal.aborted) return Promise.resolve('skipped');
    if (!this.#session?.isCurrent()) {
      this.#session?.end();
      this.#session = new SessionSync(this, owner);
    }
    return this.#session.sync(force);
  }

  /** Syncs again after the sync in flight, unless the last one succeeded with the endpoints known now. Never rejects. */
  async repeatIfNeeded(): Promise<void> {
    await this.#session?.repeatIfNeeded();
  }

  /** Runs a retry that is waiting for its timer. */
  retryNow(): void {
    this.#session?.retryNow();
  }

  /** For a sign-out: ends the sync in flight and removes every synced profile. Rejects if one could not be removed. */
  cleanupSession(): Promise<void> {
    this.#session?.end();
    return removeProfilesExcept(this, null);
  }
}

export const subscriptionServiceProvider = action(XboardSubscriptionService);
