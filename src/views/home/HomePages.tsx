/** The pages themselves. One that was shown stays as it is while another is on screen, if its item says so. */
import { useAtomValue } from 'jotai';
import { Activity, useLayoutEffect, useRef, useState } from 'react';
import type { NavigationItem, PageLabel } from '../../models/navigation-item.ts';
import { NavigatorView } from '../../navigation/NavigatorView.tsx';
import { appSettingProvider } from '../../providers/settings.ts';
import { isMobileViewProvider } from '../../providers/view.ts';
import { animate, curves } from '../../theme/motion.ts';
import css from './HomePage.module.css';
import { pages } from './pages.ts';

interface HomePagesProps {
  items: readonly NavigationItem[];
  currentIndex: number;
}

export function HomePages({ items, currentIndex }: HomePagesProps) {
  const isMobile = useAtomValue(isMobileViewProvider);
  const current = items[currentIndex]?.label ?? 'dashboard';
  const [shown, setShown] = useState<readonly PageLabel[]>([current]);
  if (!shown.includes(current)) setShown([...shown, current]);
  const area = useRef<HTMLDivElement>(null);
  useSlide(area, currentIndex);

  const isKept = ({ label, keep }: NavigationItem) => label === current || (keep && shown.includes(label));
  return (
    <div className={css.pages} ref={area}>
      {items.filter(isKept).map(({ label }) => {
        const { View } = pages[label];
        return (
          <Activity key={label} mode={label === current ? 'visible' : 'hidden'}>
            <div className={css.page}>
              {/* Beside the rail, what a page opens stays in its own area. */}
              {isMobile ? (
                <View />
              ) : (
                <NavigatorView>
                  <View />
                </NavigatorView>
              )}
            </div>
          </Activity>
        );
      })}
    </div>
  );
}

/** A new page comes in from the side on which its place in the bar lies. */
function useSlide(area: React.RefObject<HTMLDivElement | null>, index: number) {
  const { isAnimateToPage } = useAtomValue(appSettingProvider);
  const isMobile = useAtomValue(isMobileViewProvider);
  const last = useRef(index);
  useLayoutEffect(() => {
    const side = Math.sign(index - last.current);
    last.current = index;
    if (side === 0 || !isAnimateToPage || !isMobile || !area.current) return;
    const from = { opacity: 0, transform: `translateX(${side * 64}px)` };
    void animate(area.current, [from, {}], { duration: 300, easing: curves.easeOut });
  }, [area, index, isAnimateToPage, isMobile]);
}
