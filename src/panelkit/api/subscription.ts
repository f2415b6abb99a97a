/** The user's subscription: URL, plan, traffic and dates. */
import { int, int64, real, record, text, type Of } from '../../../values/record.ts';
import { ApiException } from '../exceptions.ts';
import type { HttpService } from '../http/http-service.ts';
import { isObject } from '../http/json.ts';
import { endpoint } from './endpoint.ts';
import { epochSeconds, snakeCase } from './fields.ts';

const SubscriptionPlanModel = record(
  'SubscriptionPlanModel',
  {
    name: text.or(null),
    id: int64.or(null),
    price: real.or(null),
    description: text.or(null),
    transferEnable: int.or(null),
    speedLimit: int.or(null),
  },
  snakeCase,
);
type SubscriptionPlanModel = Of<typeof SubscriptionPlanModel>;

export const SubscriptionModel = record(
  'SubscriptionModel',
  {
    subscribeUrl: text.or(null).secret(),
    plan: SubscriptionPlanModel.or(null),
    token: text.or(null).secret(),
    expiredAt: epochSeconds.or(null),
    /** Bytes sent and received. */
    u: int.or(null),
    d: int.or(null),
    /** Bytes allowed. */
    transferEnable: int.or(null),
    planId: int64.or(null),
    email: text.or(null),
    /** The password of the proxies. */
    uuid: text.or(null).secret(),
    deviceLimit: int.or(null),
    speedLimit: int.or(null),
    nextResetAt: epochSeconds.or(null),
    /** Day of the month. */
    resetDay: int.or(null),
  },
  snakeCase,
);
export type SubscriptionModel = Of<typeof SubscriptionModel>;

export class SubscriptionApi {
  readonly #http: HttpService;
  constructor(http: HttpService) {
    this.#http = http;
  }

  /** Not retried here: the caller has its own retries. */
  getSubscription(): Promise<SubscriptionModel> {
    const request = this.#http.get('/api/v1/user/getSubscribe', 'never');
    return endpoint('Get subscription failed: ', request, ({ data }) => {
      if (!isObject(data))
        throw new ApiException(
          'Subscription response data field is not an object (possibly hook-modified or banned user response)',
        );
      return SubscriptionModel.read(data);
    });
  }

  /** Returns an empty string if the panel has none. */
  async getSubscribeUrl(): Promise<string> {
    return (await this.getSubscription()).subscribeUrl ?? '';
  }
}
