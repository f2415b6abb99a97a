import { toCents } from '../../util/money.ts';
import type { FollowedOrder } from './order-follower.ts';

interface OrderTotal {
  label: '含手续费总额' | '订单金额';
  yuan: number;
  /** Null if it is not part of the total. */
  feeYuan: number | null;
}

/**
 * The panel stores the fee of the last checkout and adds it to the total. While the order can still be paid by another
 * method, the total is shown without it: the panel has not said yet what the chosen method costs.
 */
export function totalOf(
  { summary, handlingAmountYuan, feeMethodId }: FollowedOrder,
  methodId: string | null,
): OrderTotal {
  const { status, totalAmountYuan } = summary;
  const fee = handlingAmountYuan ?? 0;
  const isIncluded = fee > 0 && (status !== 'pending' || (feeMethodId !== null && feeMethodId === methodId));
  if (isIncluded) return { label: '含手续费总额', yuan: totalAmountYuan, feeYuan: fee };
  const cents = toCents(totalAmountYuan) - toCents(fee);
  return { label: '订单金额', yuan: cents / 100, feeYuan: null };
}
