/** Refreshing a tab by hand, at most once a minute. */
import refreshIcon from '@material-design-icons/svg/round/refresh.svg?raw';
import { useRefreshThrottleGuard, useSubmitGuard } from '../widgets/guards.ts';
import { XbCenterToast } from '../widgets/XbCenterToast.tsx';
import { ThrottledButton } from './ThrottledButton.tsx';

export interface Refresh {
  isRefreshing: boolean;
  secondsLeft: number;
  start: () => void;
}

/** `load` must not reject. Key the component by the session, so that the next account may refresh at once. */
export function useRefresh(load: () => Promise<unknown>, tooSoonMessage: string): Refresh {
  const { submitting, guardSubmit } = useSubmitGuard();
  const { throttleSecondsLeft, isThrottled, markRefreshed } = useRefreshThrottleGuard();
  const start = () => {
    if (isThrottled()) XbCenterToast.showBrief(tooSoonMessage);
    else void guardSubmit(() => load().then(markRefreshed));
  };
  return { isRefreshing: submitting, secondsLeft: throttleSecondsLeft, start };
}

export function RefreshButton({ label, refresh }: { label: string; refresh: Refresh }) {
  return (
    <ThrottledButton
      icon={refreshIcon}
      label={label}
      busyLabel={refresh.isRefreshing ? '刷新中…' : null}
      secondsLeft={refresh.secondsLeft}
      onPressed={refresh.start}
    />
  );
}
