/** Truncated text that shows its full content in a tooltip on a long press. */
import { useEffect, useLayoutEffect, useRef, useState, type RefObject } from 'react';
import { listenForLongPress, type DragPoint } from './long-press.ts';
import css from './TooltipText.module.css';

interface TooltipTextProps {
  children: string;
  /** Maximum number of lines. */
  lines?: number;
}

export function TooltipText({ children, lines = 1 }: TooltipTextProps) {
  const text = useRef<HTMLSpanElement>(null);
  const [isShown, setShown] = useState(false);
  // Subscribes once per mount. The text is measured at the time of the press, so later changes of
  // content or width are still respected.
  useEffect(() => {
    const element = text.current!;
    // A card's button covers the text, so listen on the whole card. In a draggable list, a long press starts the drag
    // instead.
    const area = element.closest('[data-press]')?.parentElement ?? element;
    if (element.closest('[data-drag-area]')) return;
    return listenForLongPress(area, (point) => {
      // The listening area may be a card with several texts, so only a truncated text under the
      // pointer responds.
      const isHere = contains(element.getBoundingClientRect(), point) && isCut(element);
      if (isHere) setShown(true);
      return isHere;
    });
  }, []);
  return (
    <span
      ref={text}
      className={css.text}
      data-lines={lines > 1 || undefined}
      style={lines > 1 ? { WebkitLineClamp: lines } : undefined}
    >
      {children}
      {isShown && <Tooltip text={children} over={text} setShown={setShown} />}
    </span>
  );
}

/**
 * A height difference of one pixel is tolerated: 21 over 20 is not cut, 22 is.
 */
const isCut = ({ scrollWidth, clientWidth, scrollHeight, clientHeight }: Element) =>
  scrollWidth > clientWidth || scrollHeight > clientHeight + 1;

const contains = ({ left, right, top, bottom }: DOMRect, { x, y }: DragPoint) =>
  x >= left && x <= right && y >= top && y <= bottom;

const shownFor = 1500;
const margin = 8;

interface TooltipProps {
  text: string;
  over: RefObject<Element | null>;
  setShown: (isShown: boolean) => void;
}

function Tooltip({ text, over, setShown }: TooltipProps) {
  const bubble = useRef<HTMLSpanElement>(null);
  // Runs before painting, so the bubble is not seen in the wrong place. It must be opened before
  // it is measured, because a closed popover has no size.
  useLayoutEffect(() => {
    const element = bubble.current!;
    element.showPopover();
    const { left, top, bottom, width } = over.current!.getBoundingClientRect();
    const { offsetWidth, offsetHeight } = element;
    const middle = left + (width - offsetWidth) / 2;
    const above = top - offsetHeight - margin;
    // Keeps the bubble inside the window: a 200 px bubble over a 100 px text at left 10 would
    // start at -40, so it moves to 8. If it is wider than the window, the left margin wins.
    element.style.left = `${Math.max(margin, Math.min(middle, innerWidth - offsetWidth - margin))}px`;
    // With a height of 30, a text at top 100 gets the bubble at 62; at top 40 only 2 would remain,
    // so it goes below.
    element.style.top = `${above > margin ? above : bottom + margin}px`;
  }, [over]);
  // `setShown` must keep its identity between renders. Otherwise a re-render after the release
  // would clear the timer, and the tooltip would stay until the next press or scroll.
  useLayoutEffect(() => {
    const stop = new AbortController();
    const { signal } = stop;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const close = () => setShown(false);
    // The tooltip stays while the pointer is down, and briefly after it is released.
    const released = () => (timer = setTimeout(close, shownFor));
    for (const type of ['pointerup', 'keyup'])
      window.addEventListener(type, released, { signal, once: true });
    // Scroll events of inner elements do not bubble, so they are caught in the capture phase.
    for (const type of ['pointerdown', 'scroll', 'pointercancel'])
      window.addEventListener(type, close, { signal, capture: true });
    return () => {
      stop.abort();
      clearTimeout(timer);
    };
  }, [setShown]);
  return (
    <span ref={bubble} popover="manual" className={css.tooltip} aria-hidden>
      {text}
    </span>
  );
}
