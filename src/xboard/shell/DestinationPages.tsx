/** The destinations themselves: swiped on narrow screens, switched on wide ones. Each is loaded when first seen. */
import { Activity, useEffect, useState, type ReactNode } from 'react';
import { markNew } from '../../navigation/second-tap.ts';
import swipingCss from '../../widgets/page/swiping.module.css';
import { useSwiping } from '../../widgets/page/use-swiping.ts';
import { XbArea } from '../widgets/XbArea.tsx';
import { XbErrorBoundary } from '../widgets/XbErrorBoundary.tsx';
import type { Destination, DestinationId, TabProps } from './tab-props.ts';
import css from './XboardAppShell.module.css';

interface DestinationPagesProps {
  destinations: readonly Destination[];
  current: DestinationId;
  /** Whether a page, sheet or dialog is open above the destinations. */
  isCovered: boolean;
  /** Without it the pages cannot be swiped. */
  onSwiped: ((id: DestinationId) => void) | undefined;
  tabProps: Omit<TabProps, 'isActive'>;
}

export function DestinationPages({
  destinations,
  current,
  isCovered,
  onSwiped,
  tabProps,
}: DestinationPagesProps) {
  const swiped = onSwiped ? destinations.filter(({ isRailOnly }) => !isRailOnly) : [];
  const shown = swiped.findIndex(({ id }) => id === current);
  const { pages, handlers, position } = useSwiping(
    Math.max(0, shown),
    (index) => onSwiped?.(swiped[index]!.id),
    Infinity,
  );
  // The focused control may have been left on another tab, or have gone with a sign-in or sign-out.
  useEffect(() => {
    if (isCovered || !document.activeElement?.matches('body, [inert], [inert] *')) return;
    pages.current!.querySelector<HTMLElement>(':scope > :not([inert])')!.focus({ preventScroll: true });
  }, [pages, current, isCovered]);
  return (
    <main ref={pages} className={swipingCss.pages} {...handlers}>
      {destinations.map((destination) => {
        const { id, label, View } = destination;
        const index = swiped.indexOf(destination);
        const isActive = id === current;
        return (
          <div
            key={id}
            ref={isActive ? markNew : null}
            className={`${swipingCss.page} ${css.page}`}
            tabIndex={-1}
            hidden={!isActive && index < 0}
            inert={!isActive}
          >
            <KeptAlive isVisible={isActive || (index >= 0 && Math.abs(index - position) < 1)}>
              <XbArea>
                <XbErrorBoundary label={label}>
                  <View {...tabProps} isActive={isActive} />
                </XbErrorBoundary>
              </XbArea>
            </KeptAlive>
          </div>
        );
      })}
    </main>
  );
}

/** A hidden `Activity` alone would render its children ahead of time, and so download their code. */
function KeptAlive({ isVisible, children }: { isVisible: boolean; children: ReactNode }) {
  const [wasVisible, setWasVisible] = useState(isVisible);
  if (isVisible && !wasVisible) setWasVisible(true);
  return wasVisible && <Activity mode={isVisible ? 'visible' : 'hidden'}>{children}</Activity>;
}
