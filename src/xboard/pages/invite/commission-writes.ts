/**
 * The calls that move commission. They belong to the store and not to a dialog, because the user can close a dialog
 * while its call is in flight and open it again.
 */
import { atom } from 'jotai';
import { Action, action } from '../../../common/atoms.ts';
import { inviteInfoProvider } from '../../panel/account-data.ts';
import type { XbInviteInfo } from '../../panel/models.ts';
import { isOutcomeUnknown, success, wasNeverSent, type XbResult } from '../../panel/results.ts';
import { xboardServiceProvider } from '../../panel/xboard-service.ts';
import { ownerKeyProvider } from '../../state.ts';
import { toCents } from '../../util/money.ts';

export interface CommissionWrite {
  kind: 'transfer' | 'withdrawal';
  /** Never rejects. */
  result: Promise<XbResult<true>>;
}

/** One for each account, so that a call of the previous account holds nothing up. */
const writeHolderProvider = atom((get) => {
  get(ownerKeyProvider);
  return atom<CommissionWrite | null>(null);
});

/** The call in flight. */
export const commissionWriteProvider = atom((get) => get(get(writeHolderProvider)));

/** What a write adds to each balance, in cents. */
interface Change {
  commission: number;
  balance: number;
}

/** Both calls do nothing while another is in flight, or while the balances are not known. */
class CommissionWrites extends Action {
  transfer(amountYuan: number): void {
    const cents = toCents(amountYuan);
    this.#start(
      'transfer',
      () => this.get(xboardServiceProvider).transferCommissionToBalance(amountYuan),
      ({ commission, balance }) => commission === -cents && balance === cents,
    );
  }

  withdraw(destination: { method: string; account: string }): void {
    this.#start(
      'withdrawal',
      () => this.get(xboardServiceProvider).withdrawCommission(destination),
      ({ commission, balance }, after) =>
        commission < 0 && balance === 0 && after.commissionBalanceYuan === 0,
    );
  }

  #start(kind: CommissionWrite['kind'], call: () => Promise<XbResult<true>>, hasMoved: HasMoved): void {
    const holder = this.get(writeHolderProvider);
    const { status, value: before } = this.get(inviteInfoProvider);
    if (this.get(holder) || status !== 'fulfilled' || !before) return;
    const result = call()
      .then((response) => this.#reconcile(response, before, hasMoved))
      .finally(() => this.set(holder, null));
    this.set(holder, { kind, result });
  }

  /** Reloads the balances. If they show that a call without a clear response was carried out, it counts as a success. */
  async #reconcile(response: XbResult<true>, before: XbInviteInfo, hasMoved: HasMoved) {
    if (wasNeverSent(response)) return response;
    const reload = this.set(inviteInfoProvider);
    if (response.ok || !isOutcomeUnknown(response.error)) return response;
    const after = await reload;
    return after.ok && hasMoved(changeBetween(before, after.value), after.value)
      ? success(true as const)
      : response;
  }
}

type HasMoved = (change: Change, after: XbInviteInfo) => boolean;

const changeBetween = (before: XbInviteInfo, after: XbInviteInfo): Change => ({
  commission: toCents(after.commissionBalanceYuan - before.commissionBalanceYuan),
  balance: toCents(after.balanceYuan - before.balanceYuan),
});

export const commissionWritesProvider = action(CommissionWrites);
