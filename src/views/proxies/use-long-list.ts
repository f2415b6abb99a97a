import { atom, useAtomValue } from 'jotai';
import { useCallback, useState, useSyncExternalStore } from 'react';
import { currentProfileIdProvider } from '../../providers/settings.ts';

/** The range of a list to render, in pixels from its top. */
export interface DrawnPart {
  from: number;
  to: number;
}

const scrollOffsetsProvider = atom(() => new Map<string, number>());

/** The range is recomputed each time the list scrolls by this many pixels. */
const step = 200;
/** Overscan above and below the viewport, in pixels. */
const margin = 300;

/** Virtualizes a long list whose heights are known. Restores its scroll position per profile and list name. */
export function useLongList(name: string) {
  const offsets = useAtomValue(scrollOffsetsProvider);
  const key = `${useAtomValue(currentProfileIdProvider)}_${name}`;
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const ref = useCallback(
    (element: HTMLElement | null) => {
      if (!element) return;
      element.scrollTop = offsets.get(key) ?? 0;
      setScroller(element);
      const keep = () => offsets.set(key, element.scrollTop);
      element.addEventListener('scroll', keep, { passive: true });
      return () => element.removeEventListener('scroll', keep);
    },
    [offsets, key],
  );
  return { ref, scroller, part: useDrawnPart(scroller) };
}

/** Returns the range to render, for a list that manages its own scroll position. */
export function useDrawnPart(scroller: HTMLElement | null): DrawnPart {
  const follow = useCallback(
    (changed: () => void) => {
      if (!scroller) return () => {};
      const observer = new ResizeObserver(changed);
      observer.observe(scroller);
      scroller.addEventListener('scroll', changed, { passive: true });
      return () => {
        observer.disconnect();
        scroller.removeEventListener('scroll', changed);
      };
    },
    [scroller],
  );
  const steps = useSyncExternalStore(follow, () => Math.floor((scroller?.scrollTop ?? 0) / step));
  const height = useSyncExternalStore(follow, () => scroller?.clientHeight ?? 0);
  return { from: steps * step - margin, to: (steps + 1) * step + height + margin };
}
