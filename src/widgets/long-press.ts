/** Long press, alone or as the start of a drag. */
import { useCallback, useEffect, useEffectEvent, useLayoutEffect, useRef, type RefObject } from 'react';
import { scrollParent } from './scroll-parent.ts';

const holdTime = 500;

/** Movement in pixels beyond which a touch counts as scrolling and a mouse press as dragging. */
const slop = 8;

/** Viewport coordinates. */
export interface DragPoint {
  x: number;
  y: number;
}

const pointOf = (event: MouseEvent): DragPoint => ({ x: event.clientX, y: event.clientY });

type OnLongPress = (point: DragPoint) => unknown;

/** Returns a ref callback for the pressed element. The menu key and a right click also count as a long press. */
export function useLongPress(onLongPress: OnLongPress | undefined) {
  const latest = useRef(onLongPress);
  useLayoutEffect(() => void (latest.current = onLongPress));
  return useCallback((element: HTMLElement | null) => {
    if (!element) return;
    const run = (point: DragPoint) => (latest.current ? latest.current(point) : false);
    const menu = (event: MouseEvent) => {
      if (!event.defaultPrevented && run(pointOf(event)) !== false) event.preventDefault();
    };
    const stop = listenForLongPress(element, run);
    element.addEventListener('contextmenu', menu);
    return () => {
      stop();
      element.removeEventListener('contextmenu', menu);
    };
  }, []);
}

/** If `onLongPress` returns false, the press remains a normal click. Returns the unsubscribe function. */
export function listenForLongPress(element: HTMLElement, onLongPress: OnLongPress): () => void {
  let stopPress = () => {};
  const down = (event: PointerEvent) => {
    stopPress();
    if (event.button === 0) stopPress = followPress(element, pointOf(event), onLongPress);
  };
  element.addEventListener('pointerdown', down);
  return () => {
    stopPress();
    element.removeEventListener('pointerdown', down);
  };
}

/**
 * Adds the listeners needed during a press. They are added on demand because long lists have many pressable elements.
 */
function followPress(element: HTMLElement, point: DragPoint, onLongPress: OnLongPress) {
  let isDone = false;
  const ended = new AbortController();
  const { signal } = ended;
  const run = () => {
    clearTimeout(timer);
    isDone ||= onLongPress(point) !== false;
  };
  const timer = setTimeout(run, holdTime);
  const stop = () => {
    clearTimeout(timer);
    ended.abort();
  };
  // A mobile browser may fire `contextmenu` slightly before our timer.
  const menu = (event: Event) => {
    run();
    if (isDone) event.preventDefault();
  };
  const up = () => {
    if (isDone) ignoreNextClick();
    stop();
  };
  element.addEventListener('contextmenu', menu, { signal, capture: true });
  window.addEventListener('pointerup', up, { signal });
  window.addEventListener('pointercancel', stop, { signal });
  element.addEventListener('pointerleave', stop, { signal });
  return stop;
}

interface LongPressDrag {
  /** Returns whether there is something to drag. */
  onStart: (point: DragPoint, target: Element) => boolean;
  /** Also called when the list scrolls under a stationary pointer. */
  onMove: (point: DragPoint) => void;
  onEnd: () => void;
}

/**
 * Drags the items in `area`: after a long press for touch, immediately for a mouse. The enclosing list auto-scrolls
 * while the pointer is near its edge.
 */
export function useLongPressDrag(area: RefObject<HTMLElement | null>, drag: LongPressDrag) {
  const onStart = useEffectEvent(drag.onStart);
  const onMove = useEffectEvent(drag.onMove);
  const onEnd = useEffectEvent(drag.onEnd);
  useEffect(() => {
    // Wrapped because effect events must not be passed to other functions.
    const callbacks: LongPressDrag = {
      onStart: (point, target) => onStart(point, target),
      onMove: (point) => onMove(point),
      onEnd: () => onEnd(),
    };
    return followPointer(area.current!, callbacks);
  }, [area]);
}

function followPointer(area: HTMLElement, { onStart, onMove, onEnd }: LongPressDrag) {
  let press: { id: number; target: Element; start: DragPoint; now: DragPoint } | null = null;
  let isDragging = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let stopScrolling = () => {};
  const ended = new AbortController();
  const { signal } = ended;

  function begin() {
    clearTimeout(timer);
    if (!press) return;
    if (!onStart(press.start, press.target)) return void (press = null);
    isDragging = true;
    navigator.vibrate?.(10);
    stopScrolling = scrollNearEdge(
      area,
      () => press!.now,
      () => onMove(press!.now),
    );
    onMove(press.now);
  }

  function finish() {
    clearTimeout(timer);
    stopScrolling();
    press = null;
    if (!isDragging) return;
    isDragging = false;
    ignoreNextClick();
    onEnd();
  }

  function down(event: PointerEvent) {
    if (press || !event.isPrimary || event.button !== 0) return;
    const point = pointOf(event);
    press = { id: event.pointerId, target: event.target as Element, start: point, now: point };
    timer = setTimeout(begin, holdTime);
  }

  function move(event: PointerEvent) {
    if (event.pointerId !== press?.id) return;
    press.now = pointOf(event);
    if (isDragging) return onMove(press.now);
    if (Math.hypot(press.now.x - press.start.x, press.now.y - press.start.y) < slop) return;
    if (event.pointerType === 'mouse') begin();
    else finish();
  }

  const up = (event: PointerEvent) => event.pointerId === press?.id && finish();

  area.addEventListener('pointerdown', down, { signal });
  window.addEventListener('pointermove', move, { signal });
  window.addEventListener('pointerup', up, { signal });
  window.addEventListener('pointercancel', up, { signal });
  // Only a listener registered before the touch started can prevent scrolling.
  area.addEventListener('touchmove', (event) => isDragging && event.preventDefault(), {
    signal,
    passive: false,
  });
  // The browser's own long-press menu would cancel the drag.
  area.addEventListener('contextmenu', (event) => press && event.preventDefault(), { signal });
  return () => {
    clearTimeout(timer);
    stopScrolling();
    ended.abort();
  };
}

/** Suppresses the click that follows a long press or drag. That click may come late, or not at all. */
function ignoreNextClick() {
  const ended = new AbortController();
  const options = { signal: ended.signal, capture: true };
  const ignore = (event: MouseEvent) => {
    ended.abort();
    const isFromKeyboard = event.detail === 0;
    if (isFromKeyboard) return;
    event.stopPropagation();
    event.preventDefault();
  };
  window.addEventListener('click', ignore, options);
  window.addEventListener('pointerdown', () => ended.abort(), options);
}

const edge = 64;
const fastest = 16;

function scrollNearEdge(area: HTMLElement, point: () => DragPoint, onScrolled: () => void) {
  const scroller = scrollParent(area);
  if (!scroller) return () => {};
  const step = () => {
    const { top, bottom } = scroller.getBoundingClientRect();
    const { y } = point();
    const depth = Math.max(0, y - (bottom - edge)) - Math.max(0, top + edge - y);
    const before = scroller.scrollTop;
    scroller.scrollTop += Math.max(-1, Math.min(1, depth / edge)) * fastest;
    if (scroller.scrollTop !== before) onScrolled();
    frame = requestAnimationFrame(step);
  };
  let frame = requestAnimationFrame(step);
  return () => cancelAnimationFrame(frame);
}
