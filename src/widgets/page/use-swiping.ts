/** Swiping between pages laid out side by side in a scroll-snap container. */
import { useEffect, useLayoutEffect, useRef, useState, type UIEvent } from 'react';
import { prefersReducedMotion } from '../../theme/motion.ts';

/**
 * Scrolls to the page `shown` and reports the page that a swipe ends on. The browser keeps it in view on a resize.
 * Jumps of more than `maxSlide` pages are not animated. `position` is the index of the page in view; between two pages
 * it is a fraction that rounds to the nearer one.
 */
export function useSwiping(shown: number, onSwiped: (index: number) => void, maxSlide = 1) {
  const pages = useRef<HTMLDivElement>(null);
  const isFirst = useRef(true);
  /** True while the container scrolls to `shown`, unless the user interferes. */
  const isSliding = useRef(false);
  // Tracked separately from `shown`: quick successive swipes pass several pages but fire only one `scrollend`.
  const [position, setPosition] = useState(shown);
  useLayoutEffect(() => {
    const element = pages.current!;
    const left = shown * element.clientWidth;
    const isNear = Math.abs(element.scrollLeft - left) <= element.clientWidth * maxSlide;
    const slides = isNear && !isFirst.current && !prefersReducedMotion();
    element.scrollTo({ left, behavior: slides ? 'smooth' : 'instant' });
    isFirst.current = false;
    isSliding.current = positionOf(element) !== shown;
  }, [shown, maxSlide]);
  useEffect(() => {
    // Safari has `scrollend` only since version 26.2. Without it, a swipe ends when a page has stayed in place for a
    // moment; between two pages, a finger still holds them.
    if ('onscrollend' in window || position % 1) return;
    const timer = setTimeout(() => pages.current?.dispatchEvent(new Event('scrollend')), 150);
    return () => clearTimeout(timer);
  }, [position]);
  const stopSliding = () => (isSliding.current = false);
  const handlers = {
    // Also fires once after the container has been hidden, which clears the ref.
    onScroll: () => pages.current && setPosition(positionOf(pages.current)),
    onPointerDown: stopSliding,
    onScrollEnd({ target }: UIEvent) {
      const element = pages.current;
      if (!element || target !== element) return;
      const index = Math.round(positionOf(element));
      if (index === shown) stopSliding();
      // Not a swipe, but the late end of an earlier slide, or a resize: go on.
      else if (isSliding.current) element.scrollTo({ left: shown * element.clientWidth, behavior: 'smooth' });
      else onSwiped(index);
    },
  };
  return { pages, handlers, position };
}

/** Returns the position in coarse steps, so that a swipe causes a few renders instead of one per frame. */
function positionOf(element: HTMLElement): number {
  const exact = element.scrollLeft / element.clientWidth || 0;
  const nearest = Math.round(exact);
  return Math.abs(exact - nearest) < 0.01 ? nearest : nearest + Math.sign(exact - nearest) / 4;
}
