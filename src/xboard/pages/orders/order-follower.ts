/**
 * Follows an order until it is final, and then fetches its lines: while its page is open, after the user has left it,
 * and after a restart, because the system may end the app while the user pays in another one.
 */
import { Action, action } from '../../../common/atoms.ts';
import { onVisibilityChange } from '../../../native/lifecycle.ts';
import { preferences } from '../../../native/preferences.ts';
import { logFailure } from '../../crash-reports/reporter.ts';
import { pendingOrderProvider } from '../../panel/account-data.ts';
import type { OrderDetail } from '../../panel/models.ts';
import { success, unexpectedFailure, type XbDomainError, type XbResult } from '../../panel/results.ts';
import { xboardServiceProvider } from '../../panel/xboard-service.ts';
import { openOrderPrefix } from '../../session/account-preferences.ts';
import { injectedRaceControllerProvider, moduleLifetimeProvider, ownerKeyProvider } from '../../state.ts';
import { SubscriptionTriggers } from '../../subscription/triggers.ts';
import { day, minute } from '../../util/interval.ts';
import { newestStatusProvider } from './known-status.ts';
import { isOpen, isPaid } from './order-status.ts';
import { orderWritesProvider } from './order-writes.ts';

/** Between two reads for a page. Without one, each pause is twice as long as the last. */
const shortestPause = 5000;
const longestPause = 5 * minute;

/** How long an order is polled after its page was left. One that is never paid may stay open for ever. */
const pollingTime = day;

export interface FollowedOrder extends OrderDetail {
  /** The payment method whose fee is part of the amounts; null if that is not known. */
  readonly feeMethodId: string | null;
}

interface Viewer {
  readonly tradeNo: string;
  /** Called with the result of each read. */
  show(result: XbResult<FollowedOrder>): void;
}

interface OpenOrder {
  readonly tradeNo: string;
  readonly owner: string;
  /** A `Date.now()`. */
  readonly since: number;
}

/** Whether the panel has said that there is no such order. */
export const isMissing = ({ message }: XbDomainError): boolean => message.includes('订单不存在');

class OrderFollower extends Action {
  /** One is enough: the panel accepts no second order while one is open. */
  #followed: OpenOrder | null = null;
  /** The open pages. */
  readonly #viewers = new Set<Viewer>();
  /** By trade number. */
  readonly #readsInFlight = new Map<string, Promise<XbResult<FollowedOrder>>>();
  /** Paid orders whose lines were fetched since their page was opened. */
  readonly #synced = new Set<string>();
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(...access: ConstructorParameters<typeof Action>) {
    super(...access);
    const stop = onVisibilityChange(() => void this.#readOpenOrder());
    this.get(moduleLifetimeProvider).signal.addEventListener('abort', stop);
  }

  /** Null after a sign-out, too. */
  get #openOrder(): OpenOrder | null {
    return this.#followed?.owner === this.get(ownerKeyProvider) ? this.#followed : null;
  }

  /** For the order's page. Call the returned function when that has closed. */
  addViewer(viewer: Viewer): () => void {
    const { tradeNo } = viewer;
    this.#viewers.add(viewer);
    this.#synced.delete(tradeNo);
    // A page that is opened again must not wait for a request that hangs.
    this.#readsInFlight.delete(tradeNo);
    const timer = setInterval(() => {
      if (this.#openOrder?.tradeNo === tradeNo) void this.#readOpenOrder();
    }, shortestPause);
    return () => {
      clearInterval(timer);
      this.#viewers.delete(viewer);
      if (this.#openOrder?.tradeNo === tradeNo) this.#setOpenOrder(tradeNo);
      void this.#readOpenOrder();
    };
  }

  /** For the start of the app, with what the last run has stored. */
  resume(stored: string): void {
    if (this.#openOrder) return;
    const [tradeNo = '', since] = stored.split(' ');
    this.#setOpenOrder(tradeNo, Number(since) || Date.now());
    void this.#readOpenOrder();
  }

  /** Reads the open order now. Without a page it is polled for a day, and after that only until one read succeeds. */
  async #readOpenOrder(pause = shortestPause): Promise<void> {
    const order = this.#openOrder;
    const hasEnded = this.get(moduleLifetimeProvider).signal.aborted;
    if (!order || hasEnded || document.visibilityState === 'hidden') return;
    const { ok } = await this.read(order.tradeNo);
    clearTimeout(this.#timer);
    const hasPage = [...this.#viewers].some(({ tradeNo }) => tradeNo === order.tradeNo);
    // Its page may have been left during the read. In either direction: the clock may have been wrong.
    const isOld = Math.abs(Date.now() - (this.#openOrder?.since ?? 0)) > pollingTime;
    if (hasPage || (isOld && ok)) return;
    const readAgain = async () => {
      await this.get(injectedRaceControllerProvider)?.outageEnd();
      await this.#readOpenOrder(Math.min(2 * pause, longestPause));
    };
    this.#timer = setTimeout(() => void readAgain(), pause);
  }

  /** Everyone who asks while a read is in flight shares it. */
  read(tradeNo: string): Promise<XbResult<FollowedOrder>> {
    const inFlight = this.#readsInFlight.get(tradeNo);
    if (inFlight) return inFlight;
    const read = this.#fetch(tradeNo).then((result) => {
      if (this.#readsInFlight.get(tradeNo) === read) this.#readsInFlight.delete(tradeNo);
      const newest = this.#learn(tradeNo, result);
      for (const viewer of this.#viewers) if (viewer.tradeNo === tradeNo) viewer.show(newest);
      return newest;
    });
    this.#readsInFlight.set(tradeNo, read);
    return read;
  }

  /** Returns the order as it is after every payment and cancellation that was sent. */
  async #fetch(tradeNo: string): Promise<XbResult<FollowedOrder>> {
    const writes = this.get(orderWritesProvider);
    await writes.settled(tradeNo);
    const { sentCount } = writes;
    const feeMethodId = writes.feeMethodIdOf(tradeNo);
    const result = await this.get(xboardServiceProvider).getOrder(tradeNo);
    if (writes.sentCount !== sentCount) return this.#fetch(tradeNo);
    if (!result.ok) return result;
    const isOtherOrder = result.value.summary.tradeNo !== tradeNo;
    if (isOtherOrder) return unexpectedFailure('getOrder', '订单信息不匹配，请重新检测。');
    return success({ ...result.value, feeMethodId });
  }

  /** Follows the order until it is final, and fetches the lines of a paid one. Returns it with its newest status. */
  #learn(tradeNo: string, result: XbResult<FollowedOrder>): XbResult<FollowedOrder> {
    const isFollowed = this.#openOrder?.tradeNo === tradeNo;
    if (!result.ok) {
      if (isFollowed && isMissing(result.error)) {
        this.#setOpenOrder(null);
        void this.set(pendingOrderProvider);
      }
      return result;
    }
    const { summary } = result.value;
    const status = this.set(newestStatusProvider, tradeNo, summary.status);
    if (isOpen(status) !== isFollowed) this.#setOpenOrder(isFollowed ? null : tradeNo);
    if (isPaid(status) && !this.#synced.has(tradeNo)) {
      this.#synced.add(tradeNo);
      SubscriptionTriggers.afterPayment(this);
    }
    return success({ ...result.value, summary: { ...summary, status } });
  }

  /** Stored for the next start. Null ends it. */
  #setOpenOrder(tradeNo: string | null, since = Date.now()): void {
    const owner = this.get(ownerKeyProvider);
    if (!owner) return;
    this.#followed = tradeNo === null ? null : { tradeNo, owner, since };
    // If that fails, the order is followed all the same, until the app ends.
    preferences
      .set(openOrderPrefix + owner, tradeNo && `${tradeNo} ${since}`)
      .catch((error: unknown) => logFailure('open order not stored', error));
  }
}

export const orderFollowerProvider = action(OrderFollower);
