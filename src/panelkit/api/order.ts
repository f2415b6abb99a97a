/** Orders: check a coupon, create, list, read and cancel. Amounts are in hundredths of the currency unit. */
import { int, int64, json, list, real, record, text, type Of } from '../../../values/record.ts';
import { ApiException } from '../exceptions.ts';
import type { HttpService } from '../http/http-service.ts';
import { shown } from '../http/json.ts';
import { check, endpoint, throwIfRejected } from './endpoint.ts';
import { epochSeconds, flag, snakeCase } from './fields.ts';
import { PlanPeriod, planPeriodKeys } from './plan-period.ts';

const OrderPlanModel = record(
  'OrderPlanModel',
  { id: int64, name: text, onetimePrice: real.or(null), content: text.or(null) },
  snakeCase,
);
type OrderPlanModel = Of<typeof OrderPlanModel>;

/**
 * Every field may be missing, so an order with nothing but a trade number can still be read and
 * listed.
 */
export const OrderModel = record(
  'OrderModel',
  {
    planId: int64.or(null),
    tradeNo: text.or(null),
    totalAmount: real.or(null),
    balanceAmount: real.or(null),
    surplusAmount: real.or(null),
    discountAmount: real.or(null),
    refundAmount: real.or(null),
    handlingAmount: real.or(null),
    /** One of `planPeriodKeys`. */
    period: text.or(null),
    /** 0 pending, 1 processing, 2 cancelled, 3 completed, 4 discounted. */
    status: int.or(null),
    createdAt: epochSeconds.or(null),
    orderPlan: OrderPlanModel.or(null).as('plan'),
  },
  snakeCase,
);
export type OrderModel = Of<typeof OrderModel>;

/**
 * `limitPeriod` names its key explicitly because the panel sends it in camel case; `snakeCase`
 * would look for `limit_period`.
 */
export const CouponModel = record(
  'CouponModel',
  {
    id: int64.or(null),
    name: text.or(null),
    code: text.or(null),
    type: int.or(null),
    value: int.or(null),
    limitUse: int.or(null),
    limitUseWithUser: int.or(null),
    limitPlanIds: list(text).or(null),
    limitPeriod: json.or(null).as('limitPeriod'),
    startedAt: epochSeconds.or(null),
    endedAt: epochSeconds.or(null),
    show: flag.or(false),
    createdAt: epochSeconds.or(null),
    updatedAt: epochSeconds.or(null),
  },
  snakeCase,
);
export type CouponModel = Of<typeof CouponModel>;

/**
 * The number may come as text or as a JSON number; `createOrder` turns either into text. Null, an
 * empty string, booleans and objects do not count.
 */
const isTradeNo = (json: unknown) => json !== '' && ['string', 'number', 'bigint'].includes(typeof json);

export class OrderApi {
  readonly #http: HttpService;
  constructor(http: HttpService) {
    this.#http = http;
  }

  /** The panel sends all orders at once, so they are paginated here. `page` starts at 1. */
  async getOrders(page: number, pageSize: number): Promise<{ items: readonly OrderModel[]; total: number }> {
    const all = await this.fetchAllOrders();
    // A page below 1 is treated as page 1. Page 2 with 20 per page starts at index 20.
    const start = Math.max(0, page - 1) * pageSize;
    return { items: all.slice(start, start + pageSize), total: all.length };
  }

  /**
   * Expects a bare list: unlike notices and commission details, the data does not go through
   * `pageItems`.
   */
  fetchAllOrders(): Promise<readonly OrderModel[]> {
    const request = this.#http.get('/api/v1/user/order/fetch');
    return endpoint('获取订单列表失败: ', request, ({ data }) => list(OrderModel).read(data));
  }

  async getOrder(tradeNo: string): Promise<OrderModel> {
    check(tradeNo !== '', 'tradeNo cannot be empty');
    // `URLSearchParams` escapes the trade number, so characters such as & cannot change the query.
    const request = this.#http.get(`/api/v1/user/order/detail?${new URLSearchParams({ trade_no: tradeNo })}`);
    return endpoint('获取订单详情失败: ', request, ({ success, data, message }) => {
      // Only null means that there is no order. Any other data, even an empty list, goes to the
      // model and fails there if it does not fit.
      if (data !== null) return OrderModel.read(data);
      // Some panels send a success without data if there is no such order.
      const words = message ?? (success ? '订单不存在' : null);
      throw new ApiException(`获取订单详情失败: ${words ?? 'Unknown error'}`).withPanelWords(words);
    });
  }

  /** Returns the trade number. `period` is one of `planPeriodKeys`. */
  async createOrder(planId: bigint, period: string, couponCode: string | null = null): Promise<string> {
    check(planId > 0n, `planId must be positive, got ${planId}`);
    const keys = planPeriodKeys.join(', ');
    // Expects the panel's keys, not the `PlanPeriod` names that `checkCoupon` takes.
    check(planPeriodKeys.includes(period), `period must be one of {${keys}} (F338), got "${period}"`);
    const order = { plan_id: planId, period, coupon_code: couponCode };
    return endpoint('创建订单失败: ', this.#http.post('/api/v1/user/order/save', order), (response) => {
      // Comes before the trade number check so that a rejection shows the panel's own message and
      // not a complaint about missing data.
      throwIfRejected(response);
      if (!isTradeNo(response.data)) throw new ApiException('Order creation response missing trade_no');
      return shown(response.data);
    });
  }

  async cancelOrder(tradeNo: string): Promise<true> {
    check(tradeNo !== '', 'tradeNo cannot be empty');
    const request = this.#http.post('/api/v1/user/order/cancel', { trade_no: tradeNo });
    // A rejection throws, so the result is never false. This differs from `transferCommission` in
    // the invite API, which returns false.
    return endpoint('取消订单失败: ', request, (response) => {
      throwIfRejected(response);
      return true as const;
    });
  }

  /** Null when the panel does not accept the coupon for this plan and period. */
  async checkCoupon(code: string, planId: bigint, period: PlanPeriod): Promise<CouponModel | null> {
    check(code !== '', 'code cannot be empty');
    check(planId > 0n, `planId must be positive, got ${planId}`);
    // Translates the period name into the key the panel expects, so callers must not pass a key
    // such as `month_price`.
    const coupon = { code, plan_id: planId, period: PlanPeriod.wire[period] };
    const request = this.#http.post('/api/v1/user/coupon/check', coupon, 'always');
    try {
      // The `await` is needed: returning the bare promise would leave the `try` block before it
      // rejects, and the `catch` would never run.
      return await endpoint('验证优惠券失败: ', request, ({ data }) =>
        data === null ? null : CouponModel.read(data),
      );
    } catch (error) {
      // A rate limit says nothing about the coupon.
      if (error instanceof ApiException && error.statusCode !== null && error.statusCode !== 429) return null;
      // Reached for a rate limit and for errors without a status code, such as a response that
      // does not fit `CouponModel`. Returning null for these would wrongly tell the user that the
      // coupon is invalid.
      throw error;
    }
  }
}
