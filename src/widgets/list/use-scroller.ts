import { useLayoutEffect, useRef, useState, type RefObject } from 'react';
import { scrollParent } from '../scroll-parent.ts';

/** For a virtual list within a page: what scrolls it, and how far below the top of the page it begins. */
export function useScroller(list: RefObject<HTMLElement | null>) {
  const scrollRef = useRef<HTMLElement>(null);
  const [startMargin, setStartMargin] = useState(0);
  // After every drawing, as something may have been put above the list.
  useLayoutEffect(() => {
    const element = list.current!;
    const scroller = (scrollRef.current = scrollParent(element) ?? document.body);
    const measure = () => {
      const distance = element.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
      setStartMargin(Math.round(distance - scroller.clientTop + scroller.scrollTop));
    };
    measure();
    const observer = new ResizeObserver(measure);
    for (const above of elementsAbove(element, scroller)) observer.observe(above);
    return () => observer.disconnect();
  });
  return { scrollRef, startMargin };
}

function* elementsAbove(element: Element, scroller: Element) {
  for (let level: Element | null = element; level && level !== scroller; level = level.parentElement)
    for (let above = level.previousElementSibling; above; above = above.previousElementSibling) yield above;
}
