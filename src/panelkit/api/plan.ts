/** The plans on sale. */
import { int, int64, json, kind, list, real, record, text, type Of } from '../../../values/record.ts';
import type { HttpService } from '../http/http-service.ts';
import { endpoint } from './endpoint.ts';
import { decimal, flag, snakeCase } from './fields.ts';

/** In currency units here, in hundredths on the wire. Null for a period that is not on sale. */
const price = kind<number | null>({
  ...real,
  read(json) {
    const cents = decimal(json);
    // The null check is needed because null / 100 is 0 in JavaScript, which would turn a period
    // that is not on sale into a free one.
    return cents === null ? null : cents / 100;
  },
  // Null and 0 pass through unchanged. Rounding removes floating-point error: 19.99 * 100 gives
  // 1998.9999999999998, which becomes 1999.
  write: (value) => value && Math.round(value * 100),
  text: (value) => (value === null ? 'null' : real.text(value)),
}).or(null);

/**
 * Without an id, group, traffic or name a plan cannot be read. The price fields in snake case must
 * stay equal to the keys in `PlanPeriod`, as in halfYearPrice and half_year_price.
 */
export const PlanModel = record(
  'PlanModel',
  {
    id: int64,
    groupId: int64,
    /** Gigabytes. */
    transferEnable: real,
    name: text,
    tags: list(text).or(null),
    speedLimit: int.or(null),
    show: flag.or(false),
    content: text.or(null),
    onetimePrice: price,
    monthPrice: price,
    quarterPrice: price,
    halfYearPrice: price,
    yearPrice: price,
    twoYearPrice: price,
    threeYearPrice: price,
    resetPrice: price,
    capacityLimit: json.or(null),
    deviceLimit: int.or(null),
    sell: flag.or(true),
    renew: flag.or(false),
    resetTrafficMethod: int.or(null),
    sort: int.or(null),
    /** Seconds since 1970. */
    createdAt: int.or(null),
    updatedAt: int.or(null),
  },
  snakeCase,
);
export type PlanModel = Of<typeof PlanModel>;

export class PlanApi {
  readonly #http: HttpService;
  constructor(http: HttpService) {
    this.#http = http;
  }

  getPlans(): Promise<readonly PlanModel[]> {
    const request = this.#http.get('/api/v1/user/plan/fetch');
    // Null data reads as no plans, but one invalid plan rejects the whole list. Plans with `show`
    // false are returned too.
    return endpoint('获取套餐列表失败: ', request, ({ data }) => list(PlanModel).read(data ?? []));
  }
}
