/*
 * Passes the panel's answer on, but turns a success with a different trade number into a failure,
 * so that a caller can apply the summary to the order it asked for.
 */
import type { Access } from '../../../common/atoms.ts';
import type { OrderDetail } from '../../panel/models.ts';
import { unexpectedFailure, type XbResult } from '../../panel/results.ts';
import { xboardServiceProvider } from '../../panel/xboard-service.ts';

/** Reads an order, and refuses a response about another one. */
export async function readOrder(
  { get }: Pick<Access, 'get'>,
  tradeNo: string,
): Promise<XbResult<OrderDetail>> {
  const result = await get(xboardServiceProvider).getOrder(tradeNo);
  // A failure carries no summary to compare.
  const isOtherOrder = result.ok && result.value.summary.tradeNo !== tradeNo;
  return isOtherOrder ? unexpectedFailure('getOrder', '订单信息不匹配，请重新检测。') : result;
}
