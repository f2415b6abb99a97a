/** Renders the current home page. Visited pages with `keep` set stay mounted but hidden, so they keep their state. */
import { useAtomValue } from 'jotai';
import {
  Activity,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type ReactNode,
  type RefObject,
} from 'react';
import type { NavigationItem, PageLabel } from '../../models/navigation-item.ts';
import { NavigatorView, useNavigator } from '../../navigation/NavigatorView.tsx';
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
  const selected = items[currentIndex]?.label ?? 'dashboard';
  const [shown, setShown] = useState<readonly PageLabel[]>([selected]);
  // Keeps the last page until a new one is loaded: React would leave the area empty for 300 ms, however fast that is.
  // A page that was shown before is ready at once, and must not wait while traffic keeps the app busy.
  const loaded = useDeferredValue(selected);
  const current = shown.includes(selected) ? selected : loaded;
  if (!shown.includes(current)) setShown([...shown, current]);
  const area = useRef<HTMLDivElement>(null);
  useSlide(
    area,
    current,
    items.findIndex(({ label }) => label === current),
  );

  const isKept = ({ label, keep }: NavigationItem) => label === current || (keep && shown.includes(label));
  return (
    <div className={css.pages} ref={area}>
      {items.filter(isKept).map(({ label }) => {
        const { View } = pages[label];
        return (
          <Activity key={label} mode={label === current ? 'visible' : 'hidden'}>
            <div className={css.page}>
              <PageArea>
                <View />
              </PageArea>
            </div>
          </Activity>
        );
      })}
    </div>
  );
}

/** In the rail layout, routes opened by a page stay within its area. They stay open if the window becomes narrow. */
function PageArea({ children }: { children: ReactNode }) {
  const isMobile = useAtomValue(isMobileViewProvider);
  const [hasRoutes, setHasRoutes] = useState(false);
  if (isMobile && !hasRoutes) return children;
  return (
    <NavigatorView>
      <RouteWatcher onChange={setHasRoutes} />
      {children}
    </NavigatorView>
  );
}

function RouteWatcher({ onChange }: { onChange: (hasRoutes: boolean) => void }) {
  const { routes } = useNavigator();
  useEffect(() => {
    const notify = () => onChange(routes.get().length > 0);
    notify();
    return routes.listen(notify);
  }, [routes, onChange]);
  return null;
}

/** Slides a new page in from the direction of its position in the bar. */
function useSlide(area: RefObject<HTMLDivElement | null>, label: PageLabel, index: number) {
  const { isAnimateToPage } = useAtomValue(appSettingProvider);
  const isMobile = useAtomValue(isMobileViewProvider);
  const last = useRef({ label, index });
  useLayoutEffect(() => {
    // The same page gets a new index when another one is added or removed; do not animate that.
    const side = label === last.current.label ? 0 : Math.sign(index - last.current.index);
    last.current = { label, index };
    if (side === 0 || !isAnimateToPage || !isMobile || !area.current) return;
    const from = { opacity: 0, transform: `translateX(${side * 64}px)` };
    void animate(area.current, [from, {}], { duration: 300, easing: curves.easeOut });
  }, [area, label, index, isAnimateToPage, isMobile]);
}
