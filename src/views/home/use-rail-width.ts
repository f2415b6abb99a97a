import { useSetAtom } from 'jotai';
import { useCallback } from 'react';
import { sideWidthProvider } from '../../providers/view.ts';

/** Returns the ref callback of the rail beside the pages. Its width changes with the language, text size and font. */
export function useRailWidth() {
  const setSideWidth = useSetAtom(sideWidthProvider);
  return useCallback(
    (rail: HTMLElement | null) => {
      if (!rail) return;
      const measure = () => setSideWidth(rail.offsetWidth);
      measure();
      const observer = new ResizeObserver(measure);
      observer.observe(rail);
      return () => {
        observer.disconnect();
        setSideWidth(0);
      };
    },
    [setSideWidth],
  );
}
