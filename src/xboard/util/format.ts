/** How the panel's screens write dates, the time left, expiry, traffic reset and prices. */
import { isoText, now, toMilliseconds, type DateTime } from '../../../values/time.ts';
import type { XbDomainSubscription } from '../panel/models.ts';
import { day, hour } from './interval.ts';

export const formatYuan = (amount: number): string => `¥${amount.toFixed(2)}`;

/** The date and the time of day, in the value's own time zone. */
function partsOf(time: DateTime) {
  const [date = '', clock = ''] = isoText(time).split('T');
  return { date: date.replace(/^0{1,3}/, ''), clock: clock.slice(0, 5) };
}

/** 2025-03-05 */
export const formatXbDate = (time: DateTime): string => partsOf(time).date;

/** 2025-03-05 08:30 */
export const formatXbDateTime = (time: DateTime): string => `${formatXbDate(time)} ${partsOf(time).clock}`;

export function remainingText(until: DateTime, from = now()): string {
  const left = Math.max(0, toMilliseconds(until) - toMilliseconds(from));
  return left >= day ? `剩余${Math.floor(left / day)}天` : `剩余${Math.ceil(left / hour)}小时`;
}

export function expiryText({ expiredAt }: Pick<XbDomainSubscription, 'expiredAt'>, from = now()): string {
  if (!expiredAt) return '长期有效';
  if (expiredAt.us <= from.us) return `已过期 ${formatXbDateTime(expiredAt)}`;
  return `到期 ${formatXbDateTime(expiredAt)}（${remainingText(expiredAt, from)}）`;
}

/** Null when the traffic is never reset. */
export function resetText(
  { nextResetAt, resetDay }: Pick<XbDomainSubscription, 'nextResetAt' | 'resetDay'>,
  from = now(),
): string | null {
  if (!nextResetAt) return resetDay === null ? null : `流量重置 每月 ${resetDay} 号`;
  const { date, clock } = partsOf(nextResetAt);
  return `流量重置 每月${Number(date.slice(-2))}号${clock}分（${remainingText(nextResetAt, from)}）`;
}

/** How much of the traffic is used, from 0 to 1; 0 without a quota. */
export const usedFraction = ({ usedBytes, totalBytes }: XbDomainSubscription): number =>
  totalBytes > 0 ? Math.min(1, Math.max(0, usedBytes / totalBytes)) : 0;
