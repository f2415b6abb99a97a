/** Converts the SDK's models into those of the screens: cents into yuan, seconds into dates. */
import { fromSeconds, now } from '../../../values/time.ts';
import type { CommissionDetailModel, InviteInfoModel } from '../../panelkit/api/invite.ts';
import type { KnowledgeItem } from '../../panelkit/api/knowledge.ts';
import type { NoticeModel } from '../../panelkit/api/notice.ts';
import type { OrderModel } from '../../panelkit/api/order.ts';
import type { CheckoutOutcome, PaymentMethodModel } from '../../panelkit/api/payment.ts';
import { PlanPeriod } from '../../panelkit/api/plan-period.ts';
import type { PlanModel } from '../../panelkit/api/plan.ts';
import type { SubscriptionModel } from '../../panelkit/api/subscription.ts';
import type { UserModel } from '../../panelkit/api/user.ts';
import { readableMessage } from './error-texts.ts';
import type {
  CheckoutOutcomeUi,
  OrderDetail,
  OrderSummary,
  PaymentMethodItem,
  PlanItem,
  XbCommissionRecord,
  XbDomainSubscription,
  XbInviteInfo,
  XbNotice,
  XbOrderStatus,
  XbPlanPeriod,
  XbTutorial,
} from './models.ts';

/**
 * Null stays null, so an amount that is missing can be told from one of zero.
 */
const yuanOf = (cents: number | null) => (cents === null ? null : cents / 100);
/**
 * A time of zero or less counts as unset and becomes the moment of conversion, so converting the
 * same item again gives another date.
 */
const dateOrNow = (seconds: number) => (seconds > 0 ? fromSeconds(seconds) : now());

/**
 * `u` and `d` get their defaults separately, so the one that is present still counts when the
 * other is missing.
 */
export const subscriptionOf = (model: SubscriptionModel): XbDomainSubscription => ({
  email: model.email ?? '',
  uuid: model.uuid ?? '',
  planName: model.plan?.name ?? null,
  totalBytes: model.transferEnable ?? 0,
  usedBytes: (model.u ?? 0) + (model.d ?? 0),
  expiredAt: model.expiredAt,
  nextResetAt: model.nextResetAt,
  resetDay: model.resetDay,
  planId: model.planId,
});

/** Indexed by the panel's status code. */
const orderStatuses: readonly XbOrderStatus[] = [
  'pending',
  'processing',
  'cancelled',
  'completed',
  'discounted',
];

/**
 * The period is found by searching for the name whose wire value equals the order's. An unknown
 * period becomes monthly, and a status that is missing or outside the table becomes pending. A
 * missing creation time becomes the epoch, not the present, so such an order does not look new.
 */
export const orderSummaryOf = (order: OrderModel): OrderSummary => ({
  tradeNo: order.tradeNo ?? '',
  planName: order.orderPlan?.name ?? null,
  period: PlanPeriod.names.find((period) => PlanPeriod.wire[period] === order.period) ?? 'monthly',
  totalAmountYuan: yuanOf(order.totalAmount) ?? 0,
  status: orderStatuses[order.status ?? 0] ?? 'pending',
  createdAt: order.createdAt ?? fromSeconds(0),
});

/**
 * Unlike the total in the summary, these amounts stay null when the panel gives none.
 */
export const orderDetailOf = (order: OrderModel): OrderDetail => ({
  summary: orderSummaryOf(order),
  balanceAmountYuan: yuanOf(order.balanceAmount),
  surplusAmountYuan: yuanOf(order.surplusAmount),
  discountAmountYuan: yuanOf(order.discountAmount),
  handlingAmountYuan: yuanOf(order.handlingAmount),
});

export function planItemOf(plan: PlanModel): PlanItem {
  // These amounts are in yuan already, so they must not go through `yuanOf`: a `month_price` of
  // 1500 in the JSON arrives here as 15. The `Record` type requires an entry for each period.
  const prices: Record<XbPlanPeriod, number | null> = {
    monthly: plan.monthPrice,
    quarterly: plan.quarterPrice,
    halfYearly: plan.halfYearPrice,
    yearly: plan.yearPrice,
    twoYearly: plan.twoYearPrice,
    threeYearly: plan.threeYearPrice,
    onetime: plan.onetimePrice,
    resetTraffic: plan.resetPrice,
  };
  // A null price becomes 0 and is then filtered out with the zero and negative ones, so a plan
  // without prices gets an empty list. Fractions of a gigabyte are cut off: 100.7 becomes 100.
  return {
    id: plan.id,
    name: plan.name,
    description: plan.content,
    transferEnableGb: Math.trunc(plan.transferEnable),
    prices: PlanPeriod.names
      .map((period) => ({ period, amountYuan: prices[period] ?? 0 }))
      .filter(({ amountYuan }) => amountYuan > 0),
  };
}

export const paymentMethodOf = (method: PaymentMethodModel): PaymentMethodItem => ({
  id: method.id,
  name: method.name,
  icon: method.icon,
  feePercent: method.handlingFeePercent,
});

/**
 * There is no default branch, so strict type checking reports a new kind of outcome that has no
 * case here.
 */
export function checkoutOutcomeOf(outcome: CheckoutOutcome): CheckoutOutcomeUi {
  switch (outcome.$kind) {
    case 'CheckoutPaid':
      return { $kind: 'CheckoutUiPaid' };
    case 'CheckoutQrCode':
      return { $kind: 'CheckoutUiQrCode', data: outcome.data };
    case 'CheckoutRedirect':
      return { $kind: 'CheckoutUiRedirect', url: outcome.url };
    case 'CheckoutFailed':
      // `readableMessage` returns an empty string for technical texts, not null, so this needs
      // `||` for the fixed text to appear.
      return { $kind: 'CheckoutUiFailed', message: readableMessage(outcome.message) || '请稍后重试' };
  }
}

/**
 * Hidden notices are dropped. Only the creation time gets a substitute when it is unset;
 * `updatedAt` is passed on as it is.
 */
export const noticesOf = (notices: readonly NoticeModel[]): XbNotice[] =>
  notices
    .filter(({ show }) => show)
    .map(({ id, title, content, createdAt, updatedAt }) => ({
      id,
      title,
      content,
      createdAt: dateOrNow(createdAt),
      updatedAt,
    }));

/** The panel's other categories are about other clients. */
const ownCategory = '官方客户端';

/**
 * The category must match exactly; an entry with any other spelling is left out.
 */
export const tutorialsOf = (catalog: readonly KnowledgeItem[]): XbTutorial[] =>
  catalog
    .filter(({ category }) => category === ownCategory)
    .map(({ id, title, updatedAt }) => ({ id, title, updatedAt: dateOrNow(updatedAt) }));

/**
 * Combines two sources: the codes and statistics come from the invite data, both balances from the
 * user.
 */
export function inviteInfoOf({ codes, stat }: InviteInfoModel, user: UserModel): XbInviteInfo {
  // The panel sends the statistics as a bare list, so the position gives the meaning. A short list
  // is filled with zeros: [3, 500] means 3 users, 5 yuan in total, nothing pending and a rate of
  // 0.
  const [registeredUsers = 0, totalCents = 0, pendingCents = 0, commissionRatePercent = 0] = stat;
  // Prefers a code whose status is true, then takes the first one. `||` also turns an empty code
  // into null, and `inviteInfoProvider` creates a code when it finds none here.
  return {
    inviteCode: (codes.find(({ status }) => status) ?? codes[0])?.code || null,
    registeredUsers,
    pendingCommissionYuan: pendingCents / 100,
    totalCommissionYuan: totalCents / 100,
    commissionRatePercent,
    commissionBalanceYuan: user.commissionBalance / 100,
    balanceYuan: user.balance / 100,
  };
}

/**
 * `getAmount` is a number of cents, not a method, so taking it out of the model is harmless.
 */
export const commissionRecordOf = ({ getAmount, createdAt }: CommissionDetailModel): XbCommissionRecord => ({
  amountYuan: getAmount / 100,
  createdAt,
});
