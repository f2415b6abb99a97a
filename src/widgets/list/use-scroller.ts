import { useLayoutEffect, useRef, useState, type RefObject } from 'react';
import { scrollParent } from '../scroll-parent.ts';

/** Finds the scroll container of a virtual list inside a page, and the list's offset from the top of it. */
export function useScroller(list: RefObject<HTMLElement | null>) {
  const scrollRef = useRef<HTMLElement>(null);
  const [startMargin, setStartMargin] = useState(0);
  // Runs after every render, because content may have been inserted above the list.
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
