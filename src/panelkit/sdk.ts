/** The SDK's entry point: initialized once with the panel's URL, then one member per topic. */
import { AppVersionApi } from './api/app-version.ts';
import type { AuthApi } from './api/auth.ts';
import type { ConfigApi } from './api/config.ts';
import type { InviteApi } from './api/invite.ts';
import type { KnowledgeApi } from './api/knowledge.ts';
import { NoticeApi } from './api/notice.ts';
import type { OrderApi } from './api/order.ts';
import type { PaymentApi } from './api/payment.ts';
import type { PlanApi } from './api/plan.ts';
import type { ShareLinkApi } from './api/share-link.ts';
import { SubscriptionApi } from './api/subscription.ts';
import type { UserApi } from './api/user.ts';
import { ConfigException, NetworkException } from './exceptions.ts';
import { HttpService, type PanelHttp } from './http/http-service.ts';
import { SdkLogger, type SdkLogging } from './logger.ts';
import { TokenManager, type AuthSessionChange, type AuthSessionSnapshot } from './token-manager.ts';
import type { TokenStorage } from './token-storage.ts';

export interface SdkOptions {
  baseUrl: string;
  /** Called for each request. */
  http(this: void): PanelHttp;
  storage: TokenStorage;
  logging?: SdkLogging;
  /** Waits between retries; tests can replace it. */
  wait?(this: void, milliseconds: number): Promise<void>;
}

const pause = (milliseconds: number) => new Promise<void>((done) => setTimeout(done, milliseconds));

export class XBoardSDK {
  /**
   * The pending or successful start; null before the first call and again after a failed one.
   */
  #starting: Promise<void> | null = null;
  /**
   * Set once the start has succeeded, so the members can't be used while the stored token is still
   * being read.
   */
  #parts: ReturnType<typeof build> | null = null;

  /** Resolves once the stored token has been read. Sends nothing. Only the first successful call has an effect. */
  initialize(options: SdkOptions): Promise<void> {
    // Calls made while a start is pending, or after it succeeded, share its promise, and their
    // options are ignored. A failure clears the field so that a later call can try again. #start
    // is async, so even its immediate throw reaches this handler after the assignment, and the
    // reset isn't overwritten.
    this.#starting ??= this.#start(options).catch((error: unknown) => {
      this.#starting = null;
      throw error;
    });
    return this.#starting;
  }

  async #start(options: SdkOptions): Promise<void> {
    if (options.baseUrl === '') throw new ConfigException('Base URL cannot be empty');
    const parts = build(options);
    // The token manager queues its read of the storage when constructed, so this answer comes
    // after that read. A failed read is logged there and leaves the user signed out; it does not
    // fail the start.
    await parts.tokens.credentials();
    this.#parts = parts;
    parts.logger.info('XBoardSDK initialized with panel type: PanelType.xboard');
  }

  get #started() {
    if (!this.#parts) throw new ConfigException('XBoardSDK is not initialized. Call initialize() first.');
    return this.#parts;
  }

  get httpService(): HttpService {
    return this.#started.http;
  }
  updateBaseUrl(url: string): void {
    this.#started.http.updateBaseUrl(url);
  }

  get currentAuthSession(): AuthSessionSnapshot {
    return this.#started.tokens.session;
  }
  onSessionChange(listener: (change: AuthSessionChange) => void): () => void {
    return this.#started.tokens.onChange(listener);
  }
  async getToken(): Promise<string | null> {
    // Waits for the token operations queued before it. Being async, it rejects when the SDK is not
    // initialized, where the getters throw.
    return (await this.#started.tokens.credentials()).token;
  }
  /** Signs in with a token; null when the session of that revision has been replaced. */
  async saveTokenForSession(token: string, revision: number): Promise<AuthSessionSnapshot | null> {
    return this.#started.tokens.storeToken(token, revision);
  }
  /** False when the session of that revision has been replaced. */
  async signOutSession(revision: number): Promise<boolean> {
    return this.#started.tokens.clearSession(revision);
  }

  /**
   * AuthApi is imported as a type, which is erased, so naming it here does not load its code.
   */
  get auth(): CallsOf<AuthApi> {
    return this.#started.auth;
  }
  get subscription(): SubscriptionApi {
    return this.#started.subscription;
  }
  get user(): CallsOf<UserApi> {
    return this.#started.user;
  }
  get config(): CallsOf<ConfigApi> {
    return this.#started.config;
  }
  get appVersion(): AppVersionApi {
    return this.#started.appVersion;
  }
  get notice(): NoticeApi {
    return this.#started.notice;
  }
  get knowledge(): CallsOf<KnowledgeApi> {
    return this.#started.knowledge;
  }
  get shareLink(): CallsOf<ShareLinkApi> {
    return this.#started.shareLink;
  }
  get plan(): CallsOf<PlanApi> {
    return this.#started.plan;
  }
  get order(): CallsOf<OrderApi> {
    return this.#started.order;
  }
  get payment(): CallsOf<PaymentApi> {
    return this.#started.payment;
  }
  get invite(): CallsOf<InviteApi> {
    return this.#started.invite;
  }
}

/**
 * Wires up one set of parts: the APIs share a single HttpService, and with it the base URL and the
 * session. Three APIs are built at once; the others stand behind atFirstCall, and their modules
 * must stay out of the static value imports, or they would load together with the SDK.
 */
function build({ baseUrl, http: access, storage, logging, wait = pause }: SdkOptions) {
  const logger = new SdkLogger(logging);
  const tokens = new TokenManager(storage, logger);
  const http = new HttpService({ baseUrl, http: access, tokens, logger, wait });
  return {
    logger,
    tokens,
    http,
    auth: atFirstCall(async () => new (await import('./api/auth.ts')).AuthApi(http)),
    subscription: new SubscriptionApi(http),
    user: atFirstCall(async () => new (await import('./api/user.ts')).UserApi(http)),
    config: atFirstCall(async () => new (await import('./api/config.ts')).ConfigApi(http)),
    appVersion: new AppVersionApi(http),
    notice: new NoticeApi(http),
    knowledge: atFirstCall(async () => new (await import('./api/knowledge.ts')).KnowledgeApi(http)),
    shareLink: atFirstCall(async () => new (await import('./api/share-link.ts')).ShareLinkApi(http)),
    plan: atFirstCall(async () => new (await import('./api/plan.ts')).PlanApi(http)),
    order: atFirstCall(async () => new (await import('./api/order.ts')).OrderApi(http)),
    payment: atFirstCall(async () => new (await import('./api/payment.ts')).PaymentApi(http)),
    invite: atFirstCall(async () => new (await import('./api/invite.ts')).InviteApi(http)),
  };
}

/** The calls of an API class. */
type CallsOf<A> = Pick<A, keyof A>;

/** Loads an API's code at its first call, so that the first screen need not wait for it. */
function atFirstCall<A extends object>(load: () => Promise<A>): CallsOf<A> {
  // Each call runs load() again and gets a new API object, although import() evaluates a module
  // just once. Fields of such an API class therefore don't last from one call to the next.
  const call =
    (name: keyof A) =>
    async (...args: unknown[]) => {
      // The code comes from the host, without which no request can be sent either.
      const api = await load().catch((error: unknown) => {
        // A failed load ends here, before the API method has run, hence neverSent. Errors of the
        // method itself pass through unchanged.
        throw new NetworkException(String(error), { failure: 'lost', neverSent: true });
      });
      // The cast keeps this a member call, so `this` in the method is the API object.
      return (api[name] as (...args: unknown[]) => unknown)(...args);
    };
  // Reading a name loads nothing and returns a function, whatever the name, so fields of an API
  // can't be read this way.
  return new Proxy({} as A, { get: (_api, name) => call(name as keyof A) });
}
