/** The request pipeline: add the token, send, retry where that is safe, parse the response. */
import { redactUrls } from '../../common/http/url.ts';
import { browserUserAgent } from '../../common/http/user-agent.ts';
import { HttpFailure, type HttpSending } from '../../common/http/http.ts';
import { writeJson } from '../../../values/exact-json.ts';
import { NetworkException } from '../exceptions.ts';
import type { SdkLogger } from '../logger.ts';
import type { Credentials, TokenManager } from '../token-manager.ts';
import { readResponse, type ApiResponse, type Exchange } from './response.ts';
import { authorize, bearerHeader, checkOrigin, checkSession, endExpiredSession } from './authorization.ts';
import type { JsonObject } from './json.ts';
import { maxRetries, retryPeriod, waitBeforeRetry, type Repeat } from './retry.ts';
import { Secrets } from './secrets.ts';

/**
 * The HTTP client that the SDK needs. It throws `HttpFailure` only if there is no response. The response's `url` is the
 * one after redirects.
 */
export interface PanelHttp {
  send(
    request: Required<Omit<HttpSending, 'signal' | 'bodyFile'>>,
  ): Promise<{ status: number; url?: string; text(): Promise<string> }>;
}

export interface HttpServiceOptions {
  baseUrl: string;
  /** Called for each request, because the route to the panel may change. */
  http(this: void): PanelHttp;
  tokens: TokenManager;
  logger: SdkLogger;
  wait(this: void, milliseconds: number): Promise<void>;
}

interface Call {
  method: 'GET' | 'POST';
  path: string;
  data: JsonObject | null;
  repeat: Repeat;
}

const timeouts: Required<HttpSending>['timeouts'] = {
  $kind: 'HttpTimeouts',
  connect: 5000,
  send: 5000,
  idle: 5000,
  total: 0,
  // A blocked line may deliver a byte now and then.
  trickle: 10_000,
};
/** For requests that change something. Many panels first ask a payment or mail service. */
const slowIdle = 15_000;

export class HttpService {
  /** Sent with every request; changes apply to later requests. */
  readonly headers = new Map([
    ['Content-Type', 'application/json'],
    ['Accept', 'application/json'],
    ['User-Agent', browserUserAgent],
  ]);
  /** Tokens and URLs seen so far. Passwords are not kept: only the response to their own request can echo them. */
  readonly secrets = new Secrets();
  readonly #options: HttpServiceOptions;
  #baseUrl: string;

  constructor(options: HttpServiceOptions) {
    this.#options = options;
    this.#baseUrl = withoutSlash(options.baseUrl);
  }

  get baseUrl(): string {
    return this.#baseUrl;
  }

  /** Requests in flight keep the old URL. */
  updateBaseUrl(url: string): void {
    this.#baseUrl = withoutSlash(url);
    const address = redactUrls(this.#baseUrl);
    this.#options.logger.info(`[HttpService] baseUrl switched → ${address} (R15 endpoint switch)`);
  }

  /** Pass `unsent` for a GET with side effects. */
  get(path: string, repeat: Repeat = 'always'): Promise<ApiResponse> {
    return this.#exchange({ method: 'GET', path, data: null, repeat });
  }

  /** Pass `always` for a POST without side effects. */
  post(path: string, data: JsonObject, repeat: Repeat = 'unsent'): Promise<ApiResponse> {
    return this.#exchange({ method: 'POST', path, data, repeat });
  }

  async #exchange({ method, path, data, repeat }: Call): Promise<ApiResponse> {
    const { tokens, logger, wait } = this.#options;
    // Nobody sends it again, so nothing is gained by giving up early. Callers do repeat a login.
    const isFinal = repeat === 'unsent' && !path.endsWith('/auth/login');
    const request = {
      method,
      url: this.#baseUrl + path,
      body: data && writeJson(data),
      timeouts: isFinal ? { ...timeouts, idle: slowIdle } : timeouts,
      hasOwnConnection: isFinal,
    };
    const headers = [...this.headers];
    const barePath = path.replace(/\?.*/, '');
    logger.debug(`[XBoardSDK] 📡 ${method} ${redactUrls(this.#baseUrl)}${barePath}`);
    let credentials: Credentials | null = null;
    let neverSent = true;
    const start = performance.now();
    for (let retries = 0; ; retries += 1) {
      credentials = await authorize(tokens, path, credentials);
      this.secrets.learn(credentials);
      const outcome = await this.#send({ ...request, headers: [...headers, ...bearerHeader(credentials)] });
      neverSent &&= outcome instanceof HttpFailure && outcome.neverSent;
      const isLate = performance.now() - start > retryPeriod;
      const pause = isLate ? null : waitBeforeRetry(outcome, repeat, retries);
      if (pause === null) {
        checkSession(tokens, credentials);
        const secrets = this.secrets.with(data);
        if (outcome instanceof HttpFailure)
          throw new NetworkException(secrets.hide(outcome.message || outcome.kind), {
            failure: outcome.kind,
            neverSent,
          });
        checkOrigin(request.url, outcome, credentials);
        return this.#read({ method, path: barePath, secrets, ...outcome }, credentials);
      }
      const attempt = `${retries + 1}/${maxRetries}`;
      logger.debug(`[RetryInterceptor] retrying ${method} ${barePath} (attempt ${attempt}) after ${pause}ms`);
      await wait(pause);
    }
  }

  async #send(
    request: Parameters<PanelHttp['send']>[0],
  ): Promise<{ status: number; url: string; text: string } | HttpFailure> {
    try {
      const response = await this.#options.http().send(request);
      return { status: response.status, url: response.url ?? request.url, text: await response.text() };
    } catch (error) {
      if (error instanceof HttpFailure) return error;
      throw error;
    }
  }

  async #read(exchange: Exchange, credentials: Credentials | null): Promise<ApiResponse> {
    const { tokens, logger } = this.#options;
    try {
      const response = await readResponse(exchange, logger);
      this.secrets.learn(response.data);
      return response;
    } catch (error) {
      if (await endExpiredSession(tokens, credentials, error))
        logger.info('[AuthInterceptor] current authentication session expired');
      throw error;
    }
  }
}

const withoutSlash = (url: string) => url.replace(/\/$/, '');
