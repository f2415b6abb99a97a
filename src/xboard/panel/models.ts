/** The panel's data as the screens see it: amounts in yuan, times as local dates. */
import type { DateTime } from '../../../values/time.ts';
import type { PlanPeriod } from '../../panelkit/api/plan-period.ts';

export interface XbDomainSubscription {
  readonly email: string;
  /** The password of the proxies: never log it. */
  readonly uuid: string;
  readonly planName: string | null;
  readonly totalBytes: number;
  readonly usedBytes: number;
  /** Null when the subscription never ends. */
  readonly expiredAt: DateTime | null;
  readonly nextResetAt: DateTime | null;
  /** Day of the month. */
  readonly resetDay: number | null;
  /** Null without a plan. */
  readonly planId: bigint | null;
}

export type XbPlanPeriod = PlanPeriod;
export type XbOrderStatus = 'pending' | 'processing' | 'cancelled' | 'completed' | 'discounted';

export interface OrderSummary {
  readonly tradeNo: string;
  readonly planName: string | null;
  readonly period: XbPlanPeriod;
  /** What is left to pay. */
  readonly totalAmountYuan: number;
  readonly status: XbOrderStatus;
  readonly createdAt: DateTime;
}

export interface OrderDetail {
  readonly summary: OrderSummary;
  /** Paid from the account's balance. */
  readonly balanceAmountYuan: number | null;
  /** Credited for the rest of the previous plan. */
  readonly surplusAmountYuan: number | null;
  readonly discountAmountYuan: number | null;
  readonly handlingAmountYuan: number | null;
}

export interface PricePlan {
  readonly period: XbPlanPeriod;
  readonly amountYuan: number;
}

export interface PlanItem {
  readonly id: bigint;
  readonly name: string;
  /** HTML, not sanitized. */
  readonly description: string | null;
  readonly transferEnableGb: number;
  /** The periods on sale, shortest first. */
  readonly prices: readonly PricePlan[];
}

export interface PaymentMethodItem {
  readonly id: string;
  readonly name: string;
  readonly icon: string | null;
  readonly feePercent: number;
}

export interface CouponInfo {
  readonly code: string;
  /** 1: `value` is in cents. 2: `value` is a percentage. */
  readonly type: number;
  readonly value: number;
}

export type CheckoutOutcomeUi =
  | { readonly $kind: 'CheckoutUiPaid' }
  | { readonly $kind: 'CheckoutUiQrCode'; readonly data: string }
  | { readonly $kind: 'CheckoutUiRedirect'; readonly url: string }
  | { readonly $kind: 'CheckoutUiFailed'; readonly message: string };

export interface XbNotice {
  readonly id: bigint;
  readonly title: string;
  /** HTML, not sanitized. */
  readonly content: string;
  readonly createdAt: DateTime;
  /** Seconds since 1970. A notice that was edited after it was read is unread again. */
  readonly updatedAt: number;
}

export interface XbNoticeState {
  readonly notices: readonly XbNotice[];
  readonly hasUnread: boolean;
  readonly ownerKey: string;
}

export interface XbTutorial {
  readonly id: bigint;
  readonly title: string;
  readonly updatedAt: DateTime;
}

export interface XbTutorialDetail {
  /** Not sanitized. */
  readonly bodyHtml: string;
  /** The base of the body's relative links and images. */
  readonly siteBaseUrl: string | null;
}

export interface XbInviteInfo {
  /** Never empty. */
  readonly inviteCode: string | null;
  readonly registeredUsers: number;
  readonly pendingCommissionYuan: number;
  readonly totalCommissionYuan: number;
  readonly commissionRatePercent: number;
  /** Can be transferred or withdrawn. */
  readonly commissionBalanceYuan: number;
  /** Pays for plans. */
  readonly balanceYuan: number;
}

export interface XbCommissionRecord {
  readonly amountYuan: number;
  readonly createdAt: DateTime;
}

export interface XbShareLink {
  readonly enabled: boolean;
  readonly primaryUrl: string;
  readonly backupUrl: string;
}
