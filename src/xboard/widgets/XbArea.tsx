/** The width that a page or tab is given, for layouts that differ in more than CSS. */
import {
  createContext,
  useContext,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
  type ReactNode,
} from 'react';
import css from './XbArea.module.css';

const AreaWidth = createContext<number | null>(null);

/** Fills its parent and measures it. Every page opened by `pushXbPage` is inside one. */
export function XbArea({ children }: { children: ReactNode }) {
  const area = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    const element = area.current!;
    // A hidden area has no width and keeps its layout.
    const measure = () => setWidth((before) => element.clientWidth || before);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={area} className={css.area}>
      {width > 0 && <AreaWidth value={width}>{children}</AreaWidth>}
    </div>
  );
}

/** Whether the nearest `XbArea`, or else the screen, is at least this wide. */
export function useIsWide(minWidth = 840): boolean {
  const width = useContext(AreaWidth);
  const isWideScreen = useIsWideScreen(minWidth);
  return width === null ? isWideScreen : width >= minWidth;
}

export const useIsWideScreen = (minWidth = 840) =>
  useSyncExternalStore(onResize, () => innerWidth >= minWidth);

function onResize(listener: () => void) {
  addEventListener('resize', listener);
  return () => removeEventListener('resize', listener);
}
