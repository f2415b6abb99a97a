/**
 * The calls that create, pay and cancel orders. They belong to the store and not to a page, because the user can leave
 * a page while its call is in flight and open it again.
 */
import { Action, action, holder } from '../../../common/atoms.ts';
import { inviteInfoProvider, pendingOrderProvider } from '../../panel/account-data.ts';
import type { CheckoutOutcomeUi, XbPlanPeriod } from '../../panel/models.ts';
import { wasNeverSent, type XbResult } from '../../panel/results.ts';
import { xboardServiceProvider } from '../../panel/xboard-service.ts';
import { newestStatusProvider } from './known-status.ts';

export interface NewOrder {
  planId: bigint;
  period: XbPlanPeriod;
  couponCode?: string | undefined;
}

export const isCreatingOrderProvider = holder(false);

class OrderWrites extends Action {
  /** By trade number. */
  readonly #inFlight = new Map<string, Promise<unknown>>();
  /** The payment methods whose fees the panel has added to the orders, by trade number. */
  readonly #feeMethodIds = new Map<string, string>();
  /** Payments and cancellations so far. An order that was read before the last one may be out of date. */
  sentCount = 0;

  /** Returns the trade number, or null without sending anything while another order is being created. */
  async create({ planId, period, couponCode }: NewOrder): Promise<XbResult<string> | null> {
    if (this.get(isCreatingOrderProvider)) return null;
    this.set(isCreatingOrderProvider, true);
    const result = await this.get(xboardServiceProvider).createOrder(planId, period, couponCode);
    // The next try waits for the banner, which shows whether this one left an order behind.
    void this.#reloadAccountData(result).then(() => this.set(isCreatingOrderProvider, false));
    return result;
  }

  checkout(tradeNo: string, methodId: string): Promise<XbResult<CheckoutOutcomeUi>> {
    this.#feeMethodIds.delete(tradeNo);
    const call = this.get(xboardServiceProvider).checkout(tradeNo, methodId);
    return this.#track(tradeNo, call, ({ $kind }) => {
      if ($kind !== 'CheckoutUiFailed') this.#feeMethodIds.set(tradeNo, methodId);
      if ($kind === 'CheckoutUiPaid') this.set(newestStatusProvider, tradeNo, 'processing');
    });
  }

  cancel(tradeNo: string): Promise<XbResult<true>> {
    const call = this.get(xboardServiceProvider).cancelOrder(tradeNo);
    return this.#track(tradeNo, call, () => this.set(newestStatusProvider, tradeNo, 'cancelled'));
  }

  /** The payment method whose fee is part of the order's amounts; null if that is not known. */
  feeMethodIdOf(tradeNo: string): string | null {
    return this.#feeMethodIds.get(tradeNo) ?? null;
  }

  /** Waits for the order's payment or cancellation, if one is in flight. */
  async settled(tradeNo: string): Promise<void> {
    await this.#inFlight.get(tradeNo);
  }

  async #track<T>(
    tradeNo: string,
    call: Promise<XbResult<T>>,
    learn: (value: T) => void,
  ): Promise<XbResult<T>> {
    this.sentCount++;
    const learned = call.then((result) => {
      if (result.ok) learn(result.value);
      return result;
    });
    const all = Promise.all([learned, this.#inFlight.get(tradeNo)]);
    this.#inFlight.set(tradeNo, all);
    const [result] = await all;
    if (this.#inFlight.get(tradeNo) === all) this.#inFlight.delete(tradeNo);
    void this.#reloadAccountData(result);
    return result;
  }

  /** Also after a failure: the panel may have carried the call out, or rejected it because the banner is out of date. */
  async #reloadAccountData(result: XbResult<unknown>): Promise<void> {
    if (wasNeverSent(result)) return;
    // An order takes from the account's balance, and its cancellation gives that back.
    if (this.get(inviteInfoProvider).value) void this.set(inviteInfoProvider);
    await this.set(pendingOrderProvider);
  }
}

export const orderWritesProvider = action(OrderWrites);
