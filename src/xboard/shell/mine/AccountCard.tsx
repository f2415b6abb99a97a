/** The plan, the traffic used, and when the plan ends and its traffic is reset. */
import renewIcon from '@material-design-icons/svg/round/autorenew.svg?raw';
import copyIcon from '@material-design-icons/svg/round/content_copy.svg?raw';
import calendarIcon from '@material-design-icons/svg/round/event.svg?raw';
import { useLayoutEffect, useState } from 'react';
import { tween } from '../../../theme/tween.ts';
import { Icon } from '../../../widgets/Icon.tsx';
import type { XbDomainSubscription } from '../../panel/models.ts';
import { expiryText, resetText, usedFraction } from '../../util/format.ts';
import { useIsWide } from '../../widgets/XbArea.tsx';
import { copyText } from '../../widgets/copy-text.ts';
import css from './AccountCard.module.css';

/**
 * Works on the real fraction and not the animated one, so the warning look does not come and go
 * while the bar fills. Exactly 90 percent already counts.
 */
export const isNearLimit = (subscription: XbDomainSubscription) => usedFraction(subscription) >= 0.9;

interface AccountCardProps {
  subscription: XbDomainSubscription;
  /** The traffic fills up each time this turns true. */
  isActive: boolean;
}

/**
 * Without a plan name the heading says so, but the traffic and expiry rows remain. The reset row
 * disappears when resetText has nothing to say.
 */
export function AccountCard({ subscription, isActive }: AccountCardProps) {
  const { planName, email } = subscription;
  const reset = resetText(subscription);
  return (
    <section className={css.card} data-wide={useIsWide() || undefined}>
      <div className={css.heading}>
        <h2>{planName ?? '未订阅套餐'}</h2>
        <span>{email}</span>
        <button type="button" aria-label="复制邮箱" onClick={() => copyText(email, '已复制邮箱')}>
          <Icon svg={copyIcon} size={15} />
        </button>
      </div>
      <Traffic subscription={subscription} isActive={isActive} />
      <InfoRow icon={calendarIcon} text={expiryText(subscription)} />
      {reset && <InfoRow icon={renewIcon} text={reset} />}
    </section>
  );
}

/**
 * Divides by 2 to the power of 30, so 1,610,612,736 bytes read 1.5, although the unit on screen is
 * GB.
 */
const gigabytes = (bytes: number) => (bytes / 2 ** 30).toFixed(1);

/**
 * One fill factor scales the used bytes, the percentage and the bar, so they stay in step; the
 * total stays fixed. With half the traffic used and fill at 0.5, the card reads 25% for that
 * moment.
 */
function Traffic({ subscription, isActive }: AccountCardProps) {
  const fill = useFill(isActive);
  const fraction = usedFraction(subscription) * fill;
  const percent = Math.round(fraction * 100);
  return (
    <div className={css.traffic} data-near-limit={isNearLimit(subscription) || undefined}>
      <p>
        <strong>{gigabytes(subscription.usedBytes * fill)}</strong>{' '}
        <span>/ {gigabytes(subscription.totalBytes)} GB</span>{' '}
        <span className={css.percent}>已用 {percent}%</span>
      </p>
      <div
        className={css.bar}
        role="meter"
        aria-label="已用流量"
        aria-valuenow={percent}
        style={{ '--fraction': fraction }}
      />
    </div>
  );
}

/**
 * Returns the factor for the traffic display. The effect hands React whatever tween returns as its
 * cleanup, which runs when isActive turns false or the card unmounts; each later turn to true
 * starts a new 700 ms run.
 */
function useFill(isActive: boolean): number {
  const [fill, setFill] = useState(1);
  useLayoutEffect(() => (isActive ? tween(700, setFill) : undefined), [isActive]);
  // An interrupted run may leave fill partway, for example at 0.4. While inactive the state is
  // therefore ignored and the full value shown.
  return isActive ? fill : 1;
}

function InfoRow({ icon, text }: { icon: string; text: string }) {
  return (
    <p className={css.info}>
      <Icon svg={icon} size={14} />
      {text}
    </p>
  );
}
