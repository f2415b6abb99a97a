/** What an order's page shows, and the actions on it: one at a time, and without effect once the page has closed. */
import { listen, type Store } from '../../../common/atoms.ts';
import { Watched } from '../../../common/watched.ts';
import { onVisibilityChange } from '../../../native/lifecycle.ts';
import { pendingOrderProvider, userProfileProvider } from '../../panel/account-data.ts';
import { xbErrorMessage } from '../../panel/error-texts.ts';
import type { PaymentMethodItem, XbOrderStatus } from '../../panel/models.ts';
import { success, type XbDomainError, type XbResult } from '../../panel/results.ts';
import { xboardServiceProvider } from '../../panel/xboard-service.ts';
import { authStateProvider, injectedRaceControllerProvider } from '../../state.ts';
import { XbCenterToast } from '../../widgets/XbCenterToast.tsx';
import { newestStatusProvider } from './known-status.ts';
import { isMissing, orderFollowerProvider, type FollowedOrder } from './order-follower.ts';
import { statusToast } from './order-status.ts';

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

export interface OrderState {
  readonly detail: FollowedOrder | null;
  /** Null when they could not be loaded. */
  readonly methods: readonly PaymentMethodItem[] | null;
  readonly methodId: string | null;
  /** Shown instead of the order. */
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

type ToastOptions = Parameters<typeof XbCenterToast.show>[1];

export class OrderPage {
  readonly state = new Watched<OrderState>({ ...emptyState, activity: 'loading' });
  /** Replaced when the page closes or the account changes, which makes every response in flight stale. */
  #context = {};
  #dismissToast: (() => void) | undefined;

  constructor(
    readonly store: Store,
    readonly tradeNo: string,
    /** A closed page stays mounted until its animation ends. */
    private readonly isPageOpen: () => boolean,
  ) {}

  /** Returns the function that stops it. */
  start(): () => void {
    const stopAuth = listen(this.store, authStateProvider, () => {
      this.#context = {};
      this.dismissToast();
      const error = { $kind: 'XbUnauthorized', message: '登录状态已变化，请重新打开订单。' } as const;
      this.state.set({ ...emptyState, error });
    });
    const stopVisibility = onVisibilityChange((isVisible) => {
      if (!isVisible) this.dismissToast();
    });
    const stopFollowing = this.store.get(orderFollowerProvider).addViewer(this);
    this.state.set(emptyState);
    void this.load('loading');
    return () => {
      stopAuth();
      stopVisibility();
      this.#context = {};
      this.dismissToast();
      stopFollowing();
      void this.store.set(userProfileProvider);
      void this.store.set(pendingOrderProvider);
    };
  }

  get status(): XbOrderStatus | undefined {
    const { detail } = this.state.get();
    return detail ? this.store.get(newestStatusProvider)(detail.summary).status : undefined;
  }

  update(change: Partial<OrderState>): void {
    this.state.set({ ...this.state.get(), ...change });
  }

  /** Call it before a wait. The returned function says whether the result is still wanted afterwards. */
  watch(): () => boolean {
    const context = this.#context;
    return () => context === this.#context && this.isPageOpen();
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
      const result = await this.read();
      if (!result) return;
      if (!result.ok) {
        this.update({ error: result.error });
        return void this.#loadAfterOutage(result.error, isWanted);
      }
      if (result.value.summary.status === 'pending') await this.#loadMethods(isWanted);
      if (isWanted()) this.update({ detail: result.value, error: null, hasCheckFailed: false });
    });
  }

  /** Unless another load has replaced the error by then. */
  async #loadAfterOutage(error: XbDomainError, isWanted: () => boolean): Promise<void> {
    const race = this.store.get(injectedRaceControllerProvider);
    if (!race?.isOutage) return;
    await race.outageEnd();
    if (isWanted() && this.state.get().error === error) await this.load('retrying');
  }

  reloadMethods(): Promise<void> {
    return this.run('loadingMethods', async (isWanted) => {
      const result = await this.#loadMethods(isWanted);
      if (!result.ok && isWanted() && this.status === 'pending')
        this.showToast(`支付方式加载失败：${xbErrorMessage(result.error, '请稍后重试')}`);
    });
  }

  async #loadMethods(isWanted: () => boolean): Promise<XbResult<unknown>> {
    const result = await this.store.get(xboardServiceProvider).getPaymentMethods();
    const methods = result.ok ? result.value : null;
    if (isWanted()) this.update({ methods, methodId: methods?.[0]?.id ?? null });
    return result;
  }

  checkStatus(): Promise<void> {
    return this.run('checking', async () => {
      const result = await this.read();
      if (!result) return;
      this.update({ hasCheckFailed: !result.ok });
      this.showStatus(result);
    });
  }

  /** Null when the result is no longer wanted. */
  async read(): Promise<XbResult<FollowedOrder> | null> {
    const isWanted = this.watch();
    const result = await this.store.get(orderFollowerProvider).read(this.tradeNo);
    return isWanted() ? result : null;
  }

  /** Called with the result of each read. Until the page has loaded, there is nothing to replace. */
  show(result: XbResult<FollowedOrder>): void {
    if (!this.state.get().detail) return;
    if (result.ok) this.update({ detail: result.value, hasCheckFailed: false });
    else if (isMissing(result.error)) this.update({ detail: null, error: result.error });
  }

  /** After a call that has changed or read the order: tells the user its status, or why that is not known. */
  showStatus(result: XbResult<unknown> | null): void {
    const { status } = this;
    if (!result || !status || document.visibilityState === 'hidden') return;
    const { message, ...look } = statusToast(result.ok ? success(status) : result);
    this.showToast(message, { ...look, duration: 4000 });
  }

  /** It disappears with the next action, because it would cover a QR code. */
  showToast(message: string, look: ToastOptions = { duration: 2000 }): void {
    this.#dismissToast = XbCenterToast.show(message, look);
  }

  dismissToast(): void {
    this.#dismissToast?.();
  }
}
