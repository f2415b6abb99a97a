/** Chooses the panel and subscription endpoints that respond first, and another one when a request fails. */
import { deferred } from '../../common/timing.ts';
import { SentryBootstrap } from '../crash-reports/reporter.ts';
import { firstToSucceed } from '../util/first-to-succeed.ts';
import { minute } from '../util/interval.ts';
import type { BootstrapEndpoint } from './bootstrap-document.ts';

type Endpoints = readonly BootstrapEndpoint[];

export interface RaceOptions {
  /** Whether the endpoint responds. Never rejects. */
  probe(url: string): Promise<boolean>;
  /** Called only when the API endpoint changes. */
  onApiWinner(url: string): void;
  /** Called after a race, but not after `reportSubscriptionSuccess`. */
  afterSubscriptionWinner(): void;
}

/** So many fail-overs within the window call for a full race. */
const failOverLimit = 5;
const failOverWindow = 30 * minute;

export class EndpointRaceController {
  readonly #options: RaceOptions;
  readonly #ready = deferred();
  #startupPhase = true;
  #vpnActive = false;

  #apiCandidates: Endpoints = [];
  #currentApi: string | null = null;
  #raceAttempts = 0;
  #failOver: Promise<boolean> | null = null;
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

  /** Runs both races in the background. */
  raceAgain(): void {
    Promise.all([this.raceApi(), this.raceSubscription()]).catch(reportFailure);
  }

  /** Returns whether an endpoint has responded. Otherwise the current one stays. */
  async raceApi(): Promise<boolean> {
    if (!this.hasCandidates) return false;
    SentryBootstrap.setTag('endpoint.race_attempts', String(++this.#raceAttempts));
    const winner = await this.#race(this.#apiCandidates);
    if (winner) this.#setApi(winner);
    return winner !== null;
  }

  async raceSubscription(): Promise<void> {
    const generation = ++this.#subscriptionGeneration;
    const winner = await this.#race(this.#subscriptionCandidates);
    if (!winner || generation !== this.#subscriptionGeneration) return;
    this.#setSubscription(winner);
    this.#options.afterSubscriptionWinner();
  }

  /**
   * Moves on from an API endpoint on which a request has failed, and returns whether any endpoint responds. Concurrent
   * callers share one run.
   */
  failOverApi(): Promise<boolean> {
    return (this.#failOver ??= this.#tryOtherApis().finally(() => (this.#failOver = null)));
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

  #firstToRespond(endpoints: Endpoints): Promise<string | null> {
    return Promise.any(endpoints.map((each) => this.#probe(each))).catch(() => null);
  }

  readonly #probe = async ({ url }: BootstrapEndpoint): Promise<string> => {
    if (await this.#options.probe(url)) return url;
    throw new Error('No response');
  };

  async #tryOtherApis(): Promise<boolean> {
    const others = this.#tiers(this.#apiCandidates)
      .flat()
      .filter(({ url }) => url !== this.#currentApi);
    const winner = await firstToSucceed(others, this.#probe).catch(() => null);
    if (!winner) return this.raceApi();
    this.#setApi(winner);
    this.#recordFailOver();
    return true;
  }

  #recordFailOver(): void {
    const now = Date.now();
    this.#failOverTimes = [...this.#failOverTimes.filter((time) => now - time <= failOverWindow), now];
    if (this.#failOverTimes.length < failOverLimit) return;
    this.#failOverTimes = [];
    this.raceApi().catch(reportFailure);
  }

  #setApi(url: string): void {
    if (url === this.#currentApi) return;
    this.#currentApi = url;
    this.#ready.resolve();
    this.#options.onApiWinner(url);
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
