/*
 * Checks the calculations behind the plan pages with tables of cases: the percentage saved, the
 * estimated discount and the need to ask before a switch. The functions are called directly, and
 * the time is passed in where it matters.
 */
import { expect, test } from 'vitest';
import { fromSeconds } from '../../../../values/time.ts';
import type { XbPlanPeriod } from '../../panel/models.ts';
import { estimatedDiscount, needsSwitchConfirm, savingPercent } from './plans.ts';

// A price is compared with the monthly one over the same time: 27 for a quarter against 30 saves
// 10 %. Null covers no saving, a period without a length, and a plan without a monthly price.
test.for<[monthly: number | null, period: XbPlanPeriod, amountYuan: number, saving: number | null]>([
  [10, 'quarterly', 27, 10],
  [10, 'yearly', 96, 20],
  // Exactly 7.5 %, which is just below that in floating point.
  [10, 'yearly', 111, 8],
  [10, 'yearly', 120, null],
  [10, 'onetime', 5, null],
  [null, 'yearly', 96, null],
])('at %s a month, %s for %s saves %s percent', ([monthly, period, amountYuan, saving]) => {
  const prices = monthly === null ? [] : [{ period: 'monthly', amountYuan: monthly } as const];
  expect(savingPercent({ prices }, { period, amountYuan })).toBe(saving);
});

// Type 2 is a percentage, rounded to cents: half of 19.99 is 9.995, hence 10. Type 1 is an amount
// in hundredths, kept between 0 and the price, so 15,000 takes 96 and not 150. Another type takes
// nothing.
test.for([
  { amountYuan: 96, type: 2, value: 20, discount: 19.2 },
  { amountYuan: 19.99, type: 2, value: 50, discount: 10 },
  { amountYuan: 96, type: 1, value: 500, discount: 5 },
  { amountYuan: 96, type: 1, value: 15_000, discount: 96 },
  { amountYuan: 96, type: 1, value: -1, discount: 0 },
  { amountYuan: 96, type: 3, value: 20, discount: 0 },
])('coupon type $type with $value takes $discount off $amountYuan', ({ amountYuan, discount, ...coupon }) => {
  expect(estimatedDiscount({ period: 'yearly', amountYuan }, { code: 'A', ...coupon })).toBe(discount);
});

test.for([
  ['another plan', {}, true],
  ['another plan that never ends', { expiredAt: null }, true],
  ['the same plan', { planId: 2n }, false],
  ['no plan', { planId: null }, false],
  ['a plan without traffic', { totalBytes: 0 }, false],
  ['a plan that ends now', { expiredAt: fromSeconds(100) }, false],
] as const)('whether a user with %s is asked before a switch', ([, change, isAsked]) => {
  // By default plan 1 has one second left at time 100, and each case changes at most one field.
  // Ending exactly at 100 already counts as over.
  const subscription = { planId: 1n, totalBytes: 1, expiredAt: fromSeconds(101), ...change };
  expect(needsSwitchConfirm(subscription, 2n, fromSeconds(100))).toBe(isAsked);
});
