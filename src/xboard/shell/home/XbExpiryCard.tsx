/** Warns a signed-in user that the plan ends soon or has ended. */
import errorIcon from '@material-design-icons/svg/round/error_outline.svg?raw';
import scheduleIcon from '@material-design-icons/svg/round/schedule.svg?raw';
import { useAtomValue } from 'jotai';
import { now, toMilliseconds } from '../../../../values/time.ts';
import { userProfileProvider } from '../../panel/account-data.ts';
import { expiryTexts } from './card-texts.ts';
import { HomeBanner } from './HomeBanner.tsx';

export function XbExpiryCard({ isCompact, onRenew }: { isCompact: boolean; onRenew: () => void }) {
  const { status, value } = useAtomValue(userProfileProvider);
  // The last value stays during a reload, so that the cards below do not jump.
  const expiry = status === 'rejected' ? null : value?.expiredAt;
  const warning = expiry && expiryTexts(toMilliseconds(expiry) - toMilliseconds(now()));
  if (!warning) return null;
  return (
    <HomeBanner
      tint={warning.level === 'soon' ? 'var(--xb-amber-deep)' : 'var(--xb-red)'}
      icon={warning.level === 'expired' ? errorIcon : scheduleIcon}
      title={warning.title}
      subtitle={warning.subtitle}
      action="去续费"
      isCompact={isCompact}
      onPressed={onRenew}
    />
  );
}
