/** Checks the amount typed into the transfer dialog. */
import { toCents } from '../../util/money.ts';

/** `Number` alone would also accept "0x10" and "1e3". */
const decimal = /^[+-]?(\d+(\.\d*)?|\.\d+)$/;
const toleranceYuan = 0.001;

export function parseTransferAmount(
  text: string,
  commissionYuan: number,
): { yuan: number } | { error: string } {
  const yuan = decimal.test(text.trim()) ? Number(text) : 0;
  // The panel counts whole cents.
  if (toCents(yuan) < 1) return { error: '请输入有效的划转金额' };
  // Rounded, so that floating-point noise does not decide at the limit.
  const excess = Number((yuan - commissionYuan).toFixed(6));
  return excess > toleranceYuan ? { error: '划转金额不能超过佣金余额' } : { yuan };
}
