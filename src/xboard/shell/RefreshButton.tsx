/** Refreshing a tab by hand, at most once a minute. */
import refreshIcon from '@material-design-icons/svg/round/refresh.svg?raw';
import { useCountdown, useSubmitGuard } from '../widgets/guards.ts';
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
  const wait = useCountdown();
  const start = () => {
    if (wait.isRunning()) XbCenterToast.showBrief(tooSoonMessage);
    else void guardSubmit(() => load().then(wait.start));
  };
  return { isRefreshing: submitting, secondsLeft: wait.seconds, start };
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
