/** Long press, alone or as the start of a drag. */
import { useCallback, useEffect, useEffectEvent, useLayoutEffect, useRef, type RefObject } from 'react';
import { scrollParent } from './scroll-parent.ts';

const holdTime = 500;

/** A finger that moves further is scrolling, a mouse is dragging. */
const slop = 8;

/** Place on the screen. */
export interface DragPoint {
  x: number;
  y: number;
}

const pointOf = (event: MouseEvent): DragPoint => ({ x: event.clientX, y: event.clientY });

type OnLongPress = (point: DragPoint) => unknown;

/** For the `ref` of the element that is pressed. The keyboard's menu key and the right mouse button do the same. */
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

/** When `onLongPress` answers false, the press stays an ordinary one. */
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

/** All that is needed only while a finger is down: long lists have many elements that could be pressed. */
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
  // A phone may open its own menu a little earlier.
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
  /** Answers whether there is something to drag. */
  onStart: (point: DragPoint, target: Element) => boolean;
  /** Also called when the list scrolls under a resting finger. */
  onMove: (point: DragPoint) => void;
  onEnd: () => void;
}

/**
 * Drags what lies in `area`: with a finger after a long press, with a mouse at once. Near the edge of the list around
 * it the list scrolls.
 */
export function useLongPressDrag(area: RefObject<HTMLElement | null>, drag: LongPressDrag) {
  const onStart = useEffectEvent(drag.onStart);
  const onMove = useEffectEvent(drag.onMove);
  const onEnd = useEffectEvent(drag.onEnd);
  useEffect(() => {
    // Wrapped, because an effect's events may not be handed on.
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
  // Scrolling can be stopped only by a listener that was there before the finger came down.
  area.addEventListener('touchmove', (event) => isDragging && event.preventDefault(), {
    signal,
    passive: false,
  });
  // A phone's own long press would end ours.
  area.addEventListener('contextmenu', (event) => press && event.preventDefault(), { signal });
  return () => {
    clearTimeout(timer);
    stopScrolling();
    ended.abort();
  };
}

/** Letting go after a long press or drag is no tap on what lies there. That click may come late, or not at all. */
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
