/** Follows one order while its page is open: loads it, polls it, and fetches the subscription once it is paid. */
import { listen, type Store } from '../../../common/atoms.ts';
import { Watched } from '../../../common/watched.ts';
import { onVisibilityChange } from '../../../native/lifecycle.ts';
import { pendingOrderProvider, userProfileProvider } from '../../panel/account-data.ts';
import type { OrderDetail, PaymentMethodItem, XbOrderStatus } from '../../panel/models.ts';
import { success, type XbDomainError, type XbResult } from '../../panel/results.ts';
import { xboardServiceProvider } from '../../panel/xboard-service.ts';
import { authStateProvider } from '../../state.ts';
import { SubscriptionTriggers } from '../../subscription/triggers.ts';
import { XbCenterToast } from '../../widgets/XbCenterToast.tsx';
import { openOrderProvider } from './open-order.ts';
import { isOpen, isPaid, mergeOrder, statusToast } from './order-status.ts';
import { orderWritesProvider } from './order-writes.ts';
import { readOrder } from './read-order.ts';

/** `confirming`: a payment or cancellation failed, but may have been carried out. `scanning`: the QR code is on screen. */
export type OrderActivity =
  | 'loading'
  | 'retrying'
  | 'loadingMethods'
  | 'checking'
  | 'paying'
  | 'cancelling'
  | 'confirming'
  | 'scanning';

export interface FollowedOrder extends OrderDetail {
  /** The payment method whose fee is part of the stored amounts. */
  readonly feeMethodId: string | null;
}

export interface OrderState {
  readonly detail: FollowedOrder | null;
  /** Null when they could not be loaded. */
  readonly methods: readonly PaymentMethodItem[] | null;
  readonly methodId: string | null;
  /** Of the last load; shown instead of the order. */
  readonly error: XbDomainError | null;
  /** One at a time: every action is disabled until it is null again. */
  readonly activity: OrderActivity | null;
  readonly hasCheckFailed: boolean;
}

const emptyState: OrderState = {
  detail: null,
  methods: [],
  methodId: null,
  error: null,
  activity: null,
  hasCheckFailed: false,
};

const pollInterval = 5000;

type ToastOptions = Parameters<typeof XbCenterToast.show>[1];

export class OrderFollower {
  readonly state = new Watched<OrderState>({ ...emptyState, activity: 'loading' });
  /** Grows when the page closes or the account changes, which makes every response in flight stale. */
  #generation = 0;
  #reading: Promise<XbResult<FollowedOrder>> | null = null;
  /** Of the last checkout; null while one is in flight. */
  #feeMethodId: string | null = null;
  #pollTimer: ReturnType<typeof setInterval> | undefined;
  #dismissToast: (() => void) | undefined;
  #isInForeground = document.visibilityState !== 'hidden';
  #hasTriggeredSync = false;

  constructor(
    readonly store: Store,
    readonly tradeNo: string,
    /** A closed page stays mounted until its animation ends. */
    private readonly isPageOpen: () => boolean,
  ) {}

  /** Returns the function that stops it. */
  start(): () => void {
    const stopAuth = listen(this.store, authStateProvider, () => {
      this.#dropEverything();
      const error = { $kind: 'XbUnauthorized', message: '登录状态已变化，请重新打开订单。' } as const;
      this.state.set({ ...emptyState, error });
    });
    const stopVisibility = onVisibilityChange((isVisible) => this.#onVisibilityChange(isVisible));
    const leave = this.store.get(openOrderProvider).addPage(this);
    this.state.set(emptyState);
    void this.load('loading');
    return () => {
      stopAuth();
      stopVisibility();
      this.#dropEverything();
      leave();
      void this.store.set(userProfileProvider);
      void this.store.set(pendingOrderProvider);
    };
  }

  get status(): XbOrderStatus | undefined {
    return this.state.get().detail?.summary.status;
  }

  update(change: Partial<OrderState>): void {
    this.state.set({ ...this.state.get(), ...change });
  }

  /** Call it before a wait. The returned function says whether the result is still wanted afterwards. */
  watch(): () => boolean {
    const generation = this.#generation;
    return () => generation === this.#generation && this.isPageOpen();
  }

  /** Does nothing while another action runs. */
  async run(activity: OrderActivity, work: (isWanted: () => boolean) => Promise<void>): Promise<void> {
    const isWanted = this.watch();
    if (this.state.get().activity || !isWanted()) return;
    this.dismissToast();
    this.update({ activity });
    try {
      await work(isWanted);
    } finally {
      if (isWanted()) this.update({ activity: null });
    }
  }

  load(activity: 'loading' | 'retrying'): Promise<void> {
    return this.run(activity, async (isWanted) => {
      // Otherwise a page that is opened again would offer to pay an order that is being paid.
      await this.store.get(orderWritesProvider).settled(this.tradeNo);
      if (!isWanted()) return;
      const result = await this.#read();
      if (!isWanted()) return;
      if (!result.ok) return this.update({ error: result.error });
      if (result.value.summary.status === 'pending') await this.#loadMethods(isWanted);
      if (isWanted()) this.apply(result.value);
    });
  }

  reloadMethods(): Promise<void> {
    return this.run('loadingMethods', (isWanted) => this.#loadMethods(isWanted));
  }

  async #loadMethods(isWanted: () => boolean): Promise<void> {
    const result = await this.store.get(xboardServiceProvider).getPaymentMethods();
    const methods = result.ok ? result.value : null;
    if (isWanted()) this.update({ methods, methodId: methods?.[0]?.id ?? null });
  }

  checkStatus(): Promise<void> {
    return this.run('checking', async () => {
      const result = await this.#refresh();
      if (!result) return;
      this.update({ hasCheckFailed: !result.ok });
      this.showStatus(result);
    });
  }

  /** After a payment or cancellation: a read in flight may be older than that, so this starts another one. */
  async recheck(): Promise<XbResult<FollowedOrder> | null> {
    const isWanted = this.watch();
    await this.#reading;
    return isWanted() ? this.#refresh() : null;
  }

  /** Orders that are read from now on include this method's fee. Null while that is not known. */
  setFeeMethod(methodId: string | null): void {
    this.#feeMethodId = methodId;
  }

  /** Returns the order as it is shown now. */
  apply(incoming: FollowedOrder): FollowedOrder {
    const detail = mergeOrder(this.state.get().detail, incoming);
    this.update({ detail, error: null, hasCheckFailed: false });
    this.store.get(openOrderProvider).update(detail.summary);
    if (isPaid(detail.summary.status) && !this.#hasTriggeredSync) {
      this.#hasTriggeredSync = true;
      SubscriptionTriggers.afterPayment(this.store);
    }
    this.#updatePolling();
    return detail;
  }

  showStatus(result: XbResult<OrderDetail> | null): void {
    if (!result || !this.#isInForeground) return;
    const { message, ...look } = statusToast(result);
    this.showToast(message, { ...look, duration: 4000 });
  }

  /** It disappears with the next action, because it would cover a QR code. */
  showToast(message: string, look: ToastOptions = { duration: 2000 }): void {
    this.#dismissToast = XbCenterToast.show(message, look);
  }

  dismissToast(): void {
    this.#dismissToast?.();
  }

  /** Null when the result is no longer wanted. */
  async #refresh(): Promise<XbResult<FollowedOrder> | null> {
    const isWanted = this.watch();
    const result = await this.#read();
    if (!isWanted()) return null;
    return result.ok ? success(this.apply(result.value)) : result;
  }

  /** Everyone who asks while a read is in flight shares it. */
  #read(): Promise<XbResult<FollowedOrder>> {
    if (this.#reading) return this.#reading;
    const feeMethodId = this.#feeMethodId;
    const reading = readOrder(this.store, this.tradeNo)
      .then((result) => (result.ok ? success({ ...result.value, feeMethodId }) : result))
      .finally(() => {
        if (this.#reading === reading) this.#reading = null;
      });
    return (this.#reading = reading);
  }

  #poll(): void {
    const { activity } = this.state.get();
    if (activity === null || activity === 'scanning') void this.#refresh();
  }

  #updatePolling(): void {
    if (this.#isInForeground && this.status && isOpen(this.status))
      this.#pollTimer ??= setInterval(() => this.#poll(), pollInterval);
    else this.#stopPolling();
  }

  #stopPolling(): void {
    clearInterval(this.#pollTimer);
    this.#pollTimer = undefined;
  }

  #onVisibilityChange(isVisible: boolean): void {
    this.#isInForeground = isVisible;
    this.#updatePolling();
    if (!isVisible) this.dismissToast();
    else if (this.#pollTimer) this.#poll();
  }

  #dropEverything(): void {
    this.#generation++;
    this.#reading = null;
    this.#hasTriggeredSync = false;
    this.#stopPolling();
    this.dismissToast();
  }
}
