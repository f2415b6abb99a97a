/** The billing periods and their keys. */
import { choice, type Of } from '../../../values/record.ts';

/** Each period is serialized as its price key, which orders and coupons also use to name it. */
export const PlanPeriod = choice('PlanPeriod', {
  monthly: 'month_price',
  quarterly: 'quarter_price',
  halfYearly: 'half_year_price',
  yearly: 'year_price',
  twoYearly: 'two_year_price',
  threeYearly: 'three_year_price',
  onetime: 'onetime_price',
  resetTraffic: 'reset_price',
});
export type PlanPeriod = Of<typeof PlanPeriod>;

export const planPeriodKeys: readonly string[] = PlanPeriod.names.map((period) =>
  String(PlanPeriod.wire[period]),
);
