/** Every panel call that screens and services make. None throws, and none returns data of a session that has ended. */
import { Action, action } from '../../common/atoms.ts';
import { withTimeout } from '../../common/timing.ts';
import { PlanPeriod } from '../../panelkit/api/plan-period.ts';
import type { XBoardSDK } from '../../panelkit/sdk.ts';
import { xboardConfig } from '../config.ts';
import { toCents } from '../util/money.ts';
import { normalizeSiteBase } from '../util/site-base.ts';
import { GuardedCalls } from './guarded-calls.ts';
import {
  checkoutOutcomeOf,
  commissionRecordOf,
  inviteInfoOf,
  noticesOf,
  orderDetailOf,
  orderSummaryOf,
  paymentMethodOf,
  planItemOf,
  subscriptionOf,
  tutorialsOf,
} from './models-from-sdk.ts';
import type {
  CheckoutOutcomeUi,
  CouponInfo,
  OrderDetail,
  OrderSummary,
  PaymentMethodItem,
  PlanItem,
  XbCommissionRecord,
  XbDomainSubscription,
  XbInviteInfo,
  XbNotice,
  XbPlanPeriod,
  XbShareLink,
  XbTutorial,
  XbTutorialDetail,
} from './models.ts';
import { sessionEndedFailure, success, unexpectedFailure, type XbResult } from './results.ts';
import { SubscriptionCache } from './subscription-cache.ts';

type Reply<T> = Promise<XbResult<T>>;

/**
 * Longer histories are cut: the screens get at most the first page of these sizes.
 */
const orderCount = 20;
const commissionCount = 50;
const siteBaseTimeout = 3000;

/**
 * Each method passes its name as the operation, which ends up in unexpected failures. SDK models
 * are converted inside the callback, so callers only see the types of `models.ts`.
 */
class XboardService extends Action {
  /**
   * Shared by all tutorials for as long as this service lives. Stays null until a lookup succeeds.
   */
  #siteBase: string | null = null;

  /**
   * Creates a new guard on every access. A method that checks the session more than once must keep
   * one guard in a variable, as `getSubscription` does.
   */
  get #calls(): GuardedCalls {
    return new GuardedCalls(this.get);
  }

  /** Returns the token without storing it. Screens sign in through `authStateNotifierProvider`. */
  login(email: string, password: string): Reply<string> {
    return this.#calls.runMapped('login', ({ auth }) => auth.login(normalizeEmail(email), password));
  }

  /** False when the panel returned no token: it may have refused, or made the account all the same. */
  register(email: string, password: string, emailCode: string): Reply<boolean> {
    return this.#calls.runMapped('register', ({ auth }) =>
      auth.register(normalizeEmail(email), password, emailCode),
    );
  }

  /**
   * Never succeeds with false: a refusal by the panel becomes a failure, so `ok` alone tells that
   * the panel agreed.
   */
  sendEmailVerifyCode(email: string): Reply<true> {
    return this.#calls
      .runMapped('sendEmailVerifyCode', ({ auth }) => auth.sendEmailVerifyCode(normalizeEmail(email)))
      .then(failIfRejected('sendEmailVerifyCode'));
  }

  forgotPassword(email: string, emailCode: string, password: string): Reply<true> {
    return this.#calls
      .run('forgotPassword', ({ auth }) => auth.resetPassword(normalizeEmail(email), emailCode, password))
      .then(failIfRejected('forgotPassword'));
  }

  /** Empty when every domain may register. */
  getEmailSuffixes(): Reply<readonly string[]> {
    return this.#calls.run(
      'getEmailSuffixes',
      async ({ config }) => (await config.getConfig()).emailWhitelistSuffix,
    );
  }

  async getSubscription(): Reply<XbDomainSubscription> {
    // One guard for the whole method. A fresh one after the wait could belong to another account,
    // and the old subscription would be saved under the wrong owner.
    const calls = this.#calls;
    const result = await calls.run('getSubscription', async ({ subscription }) =>
      subscriptionOf(await subscription.getSubscription()),
    );
    if (!result.ok) return result;
    // The copy is optional: a full disk must not hide the subscription.
    if (calls.owner && calls.isCurrent())
      await SubscriptionCache.save(calls.owner, result.value).catch(() => {});
    // Checked again because the session can also end while the copy is being written.
    return calls.isCurrent() ? result : sessionEndedFailure;
  }

  /** Empty when the panel has none. */
  getSubscribeUrl(): Reply<string> {
    return this.#calls.run('getSubscribeUrl', ({ subscription }) => subscription.getSubscribeUrl());
  }

  getPlans(): Reply<readonly PlanItem[]> {
    return this.#calls.run('getPlans', async ({ plan }) => (await plan.getPlans()).map(planItemOf));
  }

  /** Null when the panel rejects the code. */
  checkCoupon(code: string, planId: bigint, period: XbPlanPeriod): Reply<CouponInfo | null> {
    return this.#calls.run('checkCoupon', async ({ order }) => {
      const coupon = await order.checkCoupon(code, planId, period);
      // A rejected code stays null. A missing type becomes 0, which is neither of the two known
      // kinds, so callers must not assume that it is 1 or 2.
      return coupon && { code, type: coupon.type ?? 0, value: coupon.value ?? 0 };
    });
  }

  /** Returns the trade number. */
  createOrder(planId: bigint, period: XbPlanPeriod, couponCode: string | null = null): Reply<string> {
    return this.#calls.run('createOrder', ({ order }) =>
      order.createOrder(planId, String(PlanPeriod.wire[period]), couponCode),
    );
  }

  /** The first page, in the panel's order. */
  getOrders(): Reply<readonly OrderSummary[]> {
    return this.#calls.run('getOrders', async ({ order }) =>
      (await order.getOrders(1, orderCount)).items.map(orderSummaryOf),
    );
  }

  getOrder(tradeNo: string): Reply<OrderDetail> {
    return this.#calls.run('getOrder', async ({ order }) => orderDetailOf(await order.getOrder(tradeNo)));
  }

  /**
   * Repeats are up to the caller: a failure with an unknown outcome may hide an order that is
   * already cancelled.
   */
  cancelOrder(tradeNo: string): Reply<true> {
    return this.#calls.run('cancelOrder', ({ order }) => order.cancelOrder(tradeNo));
  }

  getPaymentMethods(): Reply<readonly PaymentMethodItem[]> {
    return this.#calls.run('getPaymentMethods', async ({ payment }) =>
      (await payment.getPaymentMethods()).map(paymentMethodOf),
    );
  }

  /**
   * `ok` only means that the panel responded. The value can still be `CheckoutUiFailed`, so check
   * its `$kind` before treating the order as paid.
   */
  checkout(tradeNo: string, methodId: string): Reply<CheckoutOutcomeUi> {
    return this.#calls.run('checkout', async ({ payment }) =>
      checkoutOutcomeOf(await payment.checkout(tradeNo, methodId)),
    );
  }

  getNotices(): Reply<readonly XbNotice[]> {
    return this.#calls.run('getNotices', async ({ notice }) => noticesOf(await notice.getNotices(1)));
  }

  /** Tries no other endpoint once `isWanted` returns false. */
  getTutorials(isWanted?: () => boolean): Reply<readonly XbTutorial[]> {
    // Needs a guard of its own, because `#calls` has no way to pass on `isWanted`.
    return new GuardedCalls(this.get, isWanted).run('getTutorials', async ({ knowledge }) =>
      tutorialsOf(await knowledge.getCatalog()),
    );
  }

  getTutorialDetail(id: bigint): Reply<XbTutorialDetail> {
    return this.#calls.run('getTutorialDetail', async (sdk) => {
      // Both requests run side by side, so finding the site adds little waiting. If the article
      // fails the call fails; a failed site lookup merely gives null, and relative links then have
      // no base.
      const [article, siteBaseUrl] = await Promise.all([
        sdk.knowledge.getArticle(id),
        this.#findSiteBase(sdk),
      ]);
      return { bodyHtml: article.body, siteBaseUrl };
    });
  }

  /** The brand's web site, else the one that the panel names. A failure is not remembered. */
  async #findSiteBase({ config }: XBoardSDK): Promise<string | null> {
    // The brand's site comes first on each call, even when one from the panel is remembered.
    const known = normalizeSiteBase(xboardConfig().websiteUrl) ?? this.#siteBase;
    if (known) return known;
    // A timeout and an error both end as null, so a slow config request cannot hold up the article
    // beyond the limit.
    const settings = await withTimeout(config.getConfig(), () => null, siteBaseTimeout).catch(() => null);
    // `??=` keeps a site that a parallel lookup stored during the wait. A null result leaves the
    // field null, so the next tutorial asks again.
    return (this.#siteBase ??= normalizeSiteBase(settings?.appUrl));
  }

  getShareLink(): Reply<XbShareLink> {
    return this.#calls.run('getShareLink', ({ shareLink }) => shareLink.getShareLink());
  }

  getInviteInfo(): Reply<XbInviteInfo> {
    return this.#calls.run('getInviteInfo', async ({ invite, user }) => {
      // Only the cause distinguishes a network failure from a rejection.
      const overview = invite.getInviteInfo().catch((error: Error) => Promise.reject(error.cause ?? error));
      // Both parts are needed, so one failure fails the whole overview. `inviteInfoOf` takes them
      // in this order.
      return inviteInfoOf(...(await Promise.all([overview, user.getUserInfo()])));
    });
  }

  generateInviteCode(): Reply<string> {
    return this.#calls.run('generateInviteCode', ({ invite }) => invite.generateInviteCode());
  }

  getCommissionRecords(): Reply<readonly XbCommissionRecord[]> {
    return this.#calls.run('getCommissionRecords', async ({ invite }) =>
      (await invite.getCommissionDetails(1, commissionCount)).map(commissionRecordOf),
    );
  }

  getWithdrawMethods(): Reply<readonly string[]> {
    return this.#calls.run('getWithdrawMethods', ({ invite }) => invite.getWithdrawMethods());
  }

  withdrawCommission({ method, account }: { method: string; account: string }): Reply<true> {
    return this.#calls
      .run('withdrawCommission', ({ invite }) => invite.withdrawCommission(method, account))
      .then(failIfRejected('withdrawCommission'));
  }

  /**
   * Takes yuan while the SDK takes cents: 19.99 is sent as 1999. If the outcome is unknown, reload
   * the balances before another try, or the amount may be transferred twice.
   */
  transferCommissionToBalance(amountYuan: number): Reply<true> {
    return this.#calls
      .run('transferCommissionToBalance', ({ invite }) => invite.transferCommission(toCents(amountYuan)))
      .then(failIfRejected('transferCommissionToBalance'));
  }
}

export const xboardServiceProvider = action(XboardService);

const normalizeEmail = (email: string) => email.trim().toLowerCase();

/** A rejection inside a 200 response arrives as `false`, without a message: the screen shows its fallback text. */
const failIfRejected =
  (operation: string) =>
  (result: XbResult<boolean>): XbResult<true> => {
    // Passed on unchanged, so that callers can still tell whether the outcome is unknown.
    if (!result.ok) return result;
    // The failure is an `XbUnexpected`, for which `isOutcomeUnknown` is false: the panel has
    // refused, so nothing is pending.
    return result.value ? success(true) : unexpectedFailure(operation);
  };
