/**
 * Follows the order that the user has left before it was final, so that the app learns of its payment. The order is
 * stored, because the system may end the app while the user pays in another one.
 */
import { Action, action } from '../../../common/atoms.ts';
import { onVisibilityChange } from '../../../native/lifecycle.ts';
import { preferences } from '../../../native/preferences.ts';
import { logFailure } from '../../crash-reports/reporter.ts';
import { pendingOrderProvider } from '../../panel/account-data.ts';
import type { OrderSummary } from '../../panel/models.ts';
import { openOrderPrefix } from '../../session/account-preferences.ts';
import { moduleLifetimeProvider, ownerKeyProvider } from '../../state.ts';
import { SubscriptionTriggers } from '../../subscription/triggers.ts';
import { isOpen, isPaid } from './order-status.ts';
import { orderWritesProvider } from './order-writes.ts';
import { readOrder } from './read-order.ts';

/** The pause between two reads doubles each time: an order that is never paid can stay open for hours. */
const shortestPause = 5000;
const longestPause = 5 * 60_000;

interface OpenOrder {
  readonly tradeNo: string;
  readonly owner: string;
}

class OpenOrderFollower extends Action {
  /** One is enough: the panel accepts no second order while one is open. */
  #order: OpenOrder | null = null;
  /** They read their orders themselves. */
  readonly #pages = new Set<{ readonly tradeNo: string }>();
  #timer: ReturnType<typeof setTimeout> | undefined;
  #isListening = false;

  /** Call the returned function when the page has closed. */
  addPage(page: { readonly tradeNo: string }): () => void {
    this.#pages.add(page);
    return () => {
      this.#pages.delete(page);
      this.#start();
    };
  }

  /** Takes the newest status of any order. */
  update({ tradeNo, status }: OrderSummary): void {
    const owner = this.get(ownerKeyProvider);
    const isFollowed = this.#order?.tradeNo === tradeNo;
    if (!owner || isFollowed === isOpen(status)) return;
    this.#order = isFollowed ? null : { tradeNo, owner };
    // An order that cannot be stored is followed all the same, until the app ends.
    preferences
      .set(openOrderPrefix + owner, isFollowed ? null : tradeNo)
      .catch((error: unknown) => logFailure('open order not stored', error));
  }

  /** At start-up, with the order that was stored. */
  resume(tradeNo: string): void {
    const owner = this.get(ownerKeyProvider);
    if (!owner || this.#order) return;
    this.#order = { tradeNo, owner };
    this.#start();
  }

  #start(): void {
    if (this.#order && !this.#isListening) {
      this.#isListening = true;
      const stop = onVisibilityChange(() => void this.#read());
      this.get(moduleLifetimeProvider).signal.addEventListener('abort', stop);
    }
    void this.#read();
  }

  /** Reads the order now, and again until it is final. */
  async #read(pause = shortestPause): Promise<void> {
    const order = this.#order;
    if (!order || !this.#isWanted(order)) return;
    await this.get(orderWritesProvider).settled(order.tradeNo);
    const result = await readOrder(this, order.tradeNo);
    if (!this.#isWanted(order)) return;
    if (result.ok) this.#apply(result.value.summary);
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.#read(Math.min(2 * pause, longestPause)), pause);
  }

  #apply(summary: OrderSummary): void {
    this.update(summary);
    if (isPaid(summary.status)) SubscriptionTriggers.afterPayment(this);
    const isInBanner = this.get(pendingOrderProvider).value?.tradeNo === summary.tradeNo;
    if (isInBanner && summary.status !== 'pending') void this.set(pendingOrderProvider);
  }

  #isWanted(order: OpenOrder): boolean {
    return (
      order === this.#order &&
      order.owner === this.get(ownerKeyProvider) &&
      ![...this.#pages].some(({ tradeNo }) => tradeNo === order.tradeNo) &&
      document.visibilityState !== 'hidden' &&
      !this.get(moduleLifetimeProvider).signal.aborted
    );
  }
}

export const openOrderProvider = action(OpenOrderFollower);
