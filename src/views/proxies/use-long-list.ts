import { atom, useAtomValue } from 'jotai';
import { useCallback, useState, useSyncExternalStore } from 'react';
import { currentProfileIdProvider } from '../../providers/settings.ts';

/** What is to be drawn of a list: from and to, in pixels from its top. */
export interface DrawnPart {
  from: number;
  to: number;
}

const scrollOffsetsProvider = atom(() => new Map<string, number>());

/** The part is drawn anew each time the list has moved by so much. */
const step = 200;
/** Drawn above and below what is seen. */
const margin = 300;

/**
 * Draws of a long list, whose heights are known, only what is seen. Each profile's list of that name opens where it was
 * left.
 */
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

function useDrawnPart(scroller: HTMLElement | null): DrawnPart {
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
