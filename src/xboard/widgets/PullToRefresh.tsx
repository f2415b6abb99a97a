/** An area whose content is pulled down at its top to refresh it. */
import refreshIcon from '@material-design-icons/svg/round/refresh.svg?raw';
import { useRef, type ReactNode, type TouchEvent } from 'react';
import { commonPrint } from '../../common/app-log.ts';
import { Icon } from '../../widgets/Icon.tsx';
import { useSubmitGuard } from './guards.ts';
import { XbSpinner } from './XbSpinner.tsx';
import css from './PullToRefresh.module.css';

interface PullToRefreshProps {
  /** The indicator spins until the returned promise settles. Without the function, pulling does nothing. */
  onRefresh: (() => unknown) | undefined;
  /** Fills the area and scrolls by itself, or not at all. */
  children: ReactNode;
}

export function PullToRefresh({ onRefresh, children }: PullToRefreshProps) {
  const indicator = useRef<HTMLButtonElement>(null);
  const { submitting: isRefreshing, guardSubmit } = useSubmitGuard();
  const refresh = () => {
    guardSubmit(async () => onRefresh?.()).catch((error: unknown) =>
      commonPrint.log(`refresh failed: ${String(error)}`, 'warning'),
    );
  };
  const pull = usePull((progress) => {
    indicator.current?.style.setProperty('--pull', String(progress));
    indicator.current?.toggleAttribute('data-pulled', progress > 0);
  }, refresh);
  return (
    <div className={css.area} {...(onRefresh && pull)}>
      {onRefresh && (
        // A button too, which appears when it has the focus: a keyboard cannot pull.
        <button
          ref={indicator}
          type="button"
          className={css.indicator}
          aria-label="重新加载"
          aria-busy={isRefreshing || undefined}
          onClick={refresh}
        >
          {isRefreshing ? <XbSpinner size={20} color="currentcolor" /> : <Icon svg={refreshIcon} />}
        </button>
      )}
      {children}
    </div>
  );
}

const triggerDistance = 90;
/** After this many pixels it is known whether the finger pulls, scrolls or swipes sideways. */
const slop = 8;

/** Uses touch events: pointer events are cancelled as soon as the browser takes the gesture for scrolling. */
function usePull(onProgress: (progress: number) => void, onPulled: () => void) {
  const pull = useRef<{ x: number; y: number; isDecided: boolean; progress: number }>(undefined);
  const stop = () => {
    pull.current = undefined;
    onProgress(0);
  };
  return {
    onTouchStart({ touches, target, currentTarget }: TouchEvent) {
      if (touches.length > 1 || isScrolled(target as Element, currentTarget)) return stop();
      pull.current = { x: touches[0]!.clientX, y: touches[0]!.clientY, isDecided: false, progress: 0 };
    },
    onTouchMove({ touches }: TouchEvent) {
      const now = pull.current;
      if (!now) return;
      const sideways = Math.abs(touches[0]!.clientX - now.x);
      const down = touches[0]!.clientY - now.y;
      if (!now.isDecided && Math.hypot(sideways, down) < slop) return;
      if (!now.isDecided && down <= sideways) return stop();
      now.isDecided = true;
      now.progress = Math.min(1, Math.max(0, down / triggerDistance));
      onProgress(now.progress);
    },
    onTouchEnd() {
      if (pull.current?.progress === 1) onPulled();
      stop();
    },
    onTouchCancel: stop,
  };
}

function isScrolled(element: Element | null, area: Element): boolean {
  if (!element || element === area) return false;
  return element.scrollTop > 0 || isScrolled(element.parentElement, area);
}
