/** Chooses the panel and subscription endpoints that respond first, and another one when a request fails. */
import { deferred, withTimeout } from '../../common/timing.ts';
import { SentryBootstrap } from '../crash-reports/reporter.ts';
import { firstToSucceed } from '../util/first-to-succeed.ts';
import { minute } from '../util/interval.ts';
import type { BootstrapEndpoint } from './bootstrap-document.ts';

type Endpoints = readonly BootstrapEndpoint[];
type Address = Pick<BootstrapEndpoint, 'url'>;
/** Its promise resolves when it has ended. `start` is a `performance.now()`. */
type Outage = ReturnType<typeof deferred<void>> & { readonly start: number };

export interface RaceOptions {
  /** Whether the endpoint responds. Never rejects. */
  probe(url: string): Promise<boolean>;
  /** The API endpoint in use, whether or not it has responded. */
  apiInUse(): string;
  /** Called only when the API endpoint changes. */
  onApiWinner(url: string, isFailOver: boolean): void;
  /** Called when a failed sync may work again: after a subscription race, and when an API endpoint is back. */
  retrySync(): void;
  /** Ends the controller's own timers. */
  signal: AbortSignal;
}

/** So many fail-overs within the window call for a full race. */
const failOverLimit = 5;
const failOverWindow = 30 * minute;

/**
 * How long a failed call waits for an API endpoint that responds, in milliseconds. Phones often lose the network for a few
 * seconds, as between Wi-Fi and mobile data.
 */
const patience = 3000;

/**
 * Between two rounds of the search for an API endpoint, in milliseconds. Most outages are the phone's own and end within
 * minutes. In a longer one, all open apps ask a panel that may be overloaded, so each minute adds a second.
 */
const searchPause = (round: number, age: number) => Math.min(400 * 1.4 ** round, 5000 + age / 60, 15_000);

export class EndpointRaceController {
  readonly #options: RaceOptions;
  readonly #ready = deferred();
  #startupPhase = true;
  #vpnActive = false;

  #apiCandidates: Endpoints = [];
  #currentApi: string | null = null;
  #raceAttempts = 0;
  #failOver: Promise<void> | null = null;
  /** Exists while no API endpoint responds. */
  #outage: Outage | null = null;
  #failOverTimes: number[] = [];

  #subscriptionCandidates: Endpoints = [];
  #currentSubscription: string | null = null;
  /** Grows whenever the choice is made or dropped, so that an older race cannot overrule it. */
  #subscriptionGeneration = 0;

  constructor(options: RaceOptions) {
    this.#options = options;
  }

  /** Null until an endpoint has responded. */
  get currentApi(): string | null {
    return this.#currentApi;
  }

  get hasCandidates(): boolean {
    return this.#apiCandidates.length > 0;
  }

  /** Whether no API endpoint responds. */
  get isOutage(): boolean {
    return this.#outage !== null;
  }

  /**
   * What repeats by itself waits for this, so that an outage is not made worse. Not for ever, because some endpoints respond
   * to calls, but to no probe: for a minute, or later for four times as long as the outage has lasted.
   */
  async outageEnd(): Promise<void> {
    if (!this.#outage) return;
    const age = performance.now() - this.#outage.start;
    await withTimeout(this.#outage.promise, () => {}, Math.max(minute, 4 * age));
  }

  get vpnActive(): boolean {
    return this.#vpnActive;
  }

  get startupPhase(): boolean {
    return this.#startupPhase;
  }

  /** Resolves once there is a current API endpoint, or start-up has ended without one. */
  get ready(): Promise<void> {
    return this.#ready.promise;
  }

  finishStartup(): void {
    this.#startupPhase = false;
    this.#ready.resolve();
  }

  /** Starts no race, and keeps the current API endpoint. */
  setCandidates(api: Endpoints, subscription: Endpoints): void {
    this.#apiCandidates = api;
    this.#subscriptionCandidates = subscription;
    this.#setSubscription(null);
  }

  setVpnActive(isActive: boolean): void {
    if (isActive === this.#vpnActive) return;
    this.#vpnActive = isActive;
    this.#setSubscription(null);
    this.raceAgain();
  }

  /** Runs both races in the background. During an outage, the search starts over with short pauses. */
  raceAgain(): void {
    // A phone that is taken out may have a network only after seconds.
    if (this.#outage) void this.#search((this.#outage = { ...this.#outage }));
    Promise.all([this.raceApi(), this.raceSubscription()]).catch(reportFailure);
  }

  /** When nobody responds, the current endpoint stays. */
  async raceApi(isFailOver = false): Promise<void> {
    if (!this.hasCandidates) return;
    SentryBootstrap.setTag('endpoint.race_attempts', String(++this.#raceAttempts));
    const winner = await this.#race(this.#apiCandidates);
    if (winner) this.#setApi(winner, isFailOver);
  }

  async raceSubscription(): Promise<void> {
    const generation = ++this.#subscriptionGeneration;
    const winner = await this.#race(this.#subscriptionCandidates);
    if (!winner || generation !== this.#subscriptionGeneration) return;
    this.#setSubscription(winner);
    this.#options.retrySync();
  }

  /**
   * Moves on from an API endpoint on which a request has failed, and returns whether any endpoint responds. Concurrent
   * callers share one run.
   */
  async failOverApi(): Promise<boolean> {
    await (this.#failOver ??= this.#tryApis().finally(() => (this.#failOver = null)));
    if (this.#outage) await withTimeout(this.#outage.promise, () => {}, patience);
    return !this.#outage;
  }

  /** In the order in which a download should try them. */
  orderedSubscriptionEndpoints(): BootstrapEndpoint[] {
    const unique = this.#subscriptionCandidates.filter(
      ({ url }, place, all) => all.findIndex((other) => other.url === url) === place,
    );
    const currentFirst = partition(unique, ({ url }) => url === this.#currentSubscription).flat();
    return this.#tiers(currentFirst).flat();
  }

  /** A download from this URL has worked. URLs that are no candidates are ignored. */
  reportSubscriptionSuccess(url: string): void {
    if (this.#subscriptionCandidates.some((each) => each.url === url)) this.#setSubscription(url);
  }

  /** Through the VPN, overseas endpoints are the nearer ones. */
  #tiers(endpoints: Endpoints): Endpoints[] {
    return this.#vpnActive ? partition(endpoints, ({ region }) => region === 'overseas') : [endpoints];
  }

  async #race(endpoints: Endpoints): Promise<string | null> {
    const [preferred = [], others] = this.#tiers(endpoints);
    const winner = await this.#firstToRespond(preferred);
    if (winner || !others) return winner;
    // With none but overseas endpoints they get a second try: the VPN may only just have come up.
    return this.#firstToRespond(others.length > 0 ? others : preferred);
  }

  #firstToRespond(endpoints: readonly Address[]): Promise<string | null> {
    return Promise.any(endpoints.map(this.#probe)).catch(() => null);
  }

  readonly #probe = async ({ url }: Address): Promise<string> => {
    if (await this.#options.probe(url)) return url;
    throw new Error('No response');
  };

  /** The one in use comes last. */
  #apis(): Address[] {
    const inUse = { url: this.#options.apiInUse() };
    const others = this.#tiers(this.#apiCandidates).flat();
    return [...others.filter(({ url }) => url !== inUse.url), inUse];
  }

  async #tryApis(): Promise<void> {
    const winner = await firstToSucceed(this.#apis(), this.#probe).catch(() => null);
    if (winner !== null) this.#setApi(winner, true);
    else if (!this.#outage) void this.#search((this.#outage = { ...deferred(), start: performance.now() }));
  }

  /** Asks the endpoint in use, and each third time all of them, with growing pauses. */
  async #search(outage: Outage): Promise<void> {
    const start = performance.now();
    for (let count = 1; ; count++) {
      await withTimeout(outage.promise, () => {}, searchPause(count, performance.now() - start));
      if (outage !== this.#outage || this.#options.signal.aborted) return;
      // A return to the app starts a race.
      if (globalThis.document?.visibilityState === 'hidden') continue;
      // Not awaited, because an unresponsive endpoint must not delay the next round.
      void this.#firstToRespond(this.#apis().slice(count % 3 === 0 ? 0 : -1)).then((winner) => {
        if (winner !== null && outage === this.#outage) this.#setApi(winner, true);
      });
    }
  }

  /** Call it when an API endpoint has responded, also to a call, because some respond to no probe. */
  endOutage(): void {
    if (!this.#outage) return;
    this.#outage.resolve();
    this.#outage = null;
    this.#options.retrySync();
  }

  #recordFailOver(): void {
    const now = Date.now();
    this.#failOverTimes = [...this.#failOverTimes.filter((time) => now - time <= failOverWindow), now];
    if (this.#failOverTimes.length < failOverLimit) return;
    this.#failOverTimes = [];
    this.raceApi(true).catch(reportFailure);
  }

  /** For an endpoint that has responded to a probe. */
  #setApi(url: string, isFailOver: boolean): void {
    if (url !== this.#currentApi && this.hasCandidates) {
      this.#currentApi = url;
      this.#ready.resolve();
      if (isFailOver) this.#recordFailOver();
      this.#options.onApiWinner(url, isFailOver);
    }
    this.endOutage();
  }

  #setSubscription(url: string | null): void {
    this.#subscriptionGeneration += 1;
    this.#currentSubscription = url;
  }
}

const partition = (endpoints: Endpoints, isFirst: (endpoint: BootstrapEndpoint) => boolean) => [
  endpoints.filter(isFirst),
  endpoints.filter((endpoint) => !isFirst(endpoint)),
];

const reportFailure = (error: unknown) => SentryBootstrap.reportSwallowed(error, 'endpoint race');
