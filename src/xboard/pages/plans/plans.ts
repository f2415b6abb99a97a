/** The plans on sale and what they cost. */
import { atom } from 'jotai';
import { now } from '../../../../values/time.ts';
import { pendingOrderProvider } from '../../panel/account-data.ts';
import { accountValue } from '../../panel/account-value.ts';
import type {
  CouponInfo,
  PlanItem,
  PricePlan,
  XbDomainSubscription,
  XbPlanPeriod,
} from '../../panel/models.ts';
import { xboardServiceProvider } from '../../panel/xboard-service.ts';
import { toCents } from '../../util/money.ts';

const planListProvider = accountValue((get) => get(xboardServiceProvider).getPlans(), { retry: false });

/** True once a page has waited for two seconds. */
const hasWaitedProvider = atom(false);
hasWaitedProvider.onMount = (set) => {
  const timer = setTimeout(() => set(true), 2000);
  return () => {
    clearTimeout(timer);
    set(false);
  };
};

/** The plans on sale. They wait a little for the order that may still have to be paid: its banner belongs above them. */
export const plansProvider = atom(
  (get) => {
    const order = get(pendingOrderProvider);
    const plans = get(planListProvider);
    const isWaiting = order.value === undefined && order.status === 'pending' && !get(hasWaitedProvider);
    return isWaiting ? { status: order.status } : plans;
  },
  (_get, set) => set(planListProvider),
);

export const periodLabels: Record<XbPlanPeriod, string> = {
  monthly: '月付',
  quarterly: '季付',
  halfYearly: '半年付',
  yearly: '年付',
  twoYearly: '两年付',
  threeYearly: '三年付',
  onetime: '一次性',
  resetTraffic: '流量重置包',
};

const monthCounts: Partial<Record<XbPlanPeriod, number>> = {
  quarterly: 3,
  halfYearly: 6,
  yearly: 12,
  twoYearly: 24,
  threeYearly: 36,
};

type Priced = Pick<PlanItem, 'prices'>;

const centsOf = ({ amountYuan }: PricePlan) => toCents(amountYuan);

export const priceFor = (plan: Priced, period: XbPlanPeriod): PricePlan | undefined =>
  plan.prices.find((price) => price.period === period);

/** The periods that the plan can be bought for, shortest first. */
export const periodOptions = (plan: Priced): PricePlan[] =>
  plan.prices.filter(({ period }) => period !== 'resetTraffic');

/** How much cheaper an option is than paying monthly; null if it is not. */
export function savingPercent(plan: Priced, option: PricePlan): number | null {
  const monthly = priceFor(plan, 'monthly');
  const months = monthCounts[option.period];
  if (!monthly || !months) return null;
  const base = centsOf(monthly) * months;
  const percent = Math.round(((base - centsOf(option)) * 100) / base);
  return percent > 0 ? percent : null;
}

/** In yuan, but in whole cents, so that discount and total add up to the price. */
export function estimatedDiscount(price: PricePlan, coupon: CouponInfo | null): number {
  const cents = centsOf(price);
  const off = coupon?.type === 1 ? coupon.value : coupon?.type === 2 ? (cents * coupon.value) / 100 : 0;
  return Math.min(Math.max(Math.round(off), 0), cents) / 100;
}

/** Whether buying this plan would replace another one that can still be used. */
export function needsSwitchConfirm(
  { planId, totalBytes, expiredAt }: Pick<XbDomainSubscription, 'planId' | 'totalBytes' | 'expiredAt'>,
  newPlanId: bigint,
  time = now(),
): boolean {
  const isUsable = planId !== null && totalBytes > 0 && (!expiredAt || expiredAt.us > time.us);
  return isUsable && planId !== newPlanId;
}
