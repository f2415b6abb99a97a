/** Used and total traffic of a subscription, its expiry date and the time of its last update. */
import { useEffect, useReducer } from 'react';
import { fromSeconds, type DateTime } from '../../../values/time.ts';
import { formatDate } from '../../common/display-text.ts';
import { relativeTimeText } from '../../l10n/relative-time.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import type { SubscriptionInfo } from '../../models/profile.ts';
import { trafficText } from '../../models/traffic.ts';
import { onVisibilityChange } from '../../native/lifecycle.ts';
import { ProgressBar } from './CommonCircleLoading.tsx';
import css from './SubscriptionInfoView.module.css';

/** Renders nothing for a profile without a traffic limit. */
export function SubscriptionInfoView({ info }: { info: SubscriptionInfo | null }) {
  const { infiniteTime, trafficUsage } = useAppLocalizations();
  if (!info || info.total === 0n) return null;
  const used = info.upload + info.download;
  // Providers may report usage above the total, and dates that are out of range.
  const end = info.expire === 0n ? '' : formatDate(fromSeconds(Number(info.expire)));
  return (
    <div className={css.subscription}>
      <ProgressBar label={trafficUsage} value={Math.min(1, Math.max(0, Number(used) / Number(info.total)))} />
      <p className={css.usage}>
        {trafficText(used)} / {trafficText(info.total)} · {end || infiniteTime}
      </p>
    </div>
  );
}

/** Relative time ("5 minutes ago") that stays up to date. */
export function LastUpdateTimeText({ time }: { time: DateTime | null }) {
  const texts = useAppLocalizations();
  useEveryMinute();
  return time && relativeTimeText(time, texts);
}

/** Re-renders the component every minute and whenever the page's visibility changes. */
function useEveryMinute() {
  const [, refresh] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const timer = setInterval(refresh, 60_000);
    const stopListening = onVisibilityChange(() => refresh());
    return () => {
      clearInterval(timer);
      stopListening();
    };
  }, []);
}
