/**
 * Protects buttons that spend money or confirm something from a tap that was meant for what was there before. A tap counts
 * only once the button has been at rest: not new, moved, uncovered or enabled again.
 */
import { useEffect, useRef, useState, type MouseEvent, type ReactElement } from 'react';
import type { Navigator } from '../../navigation/navigator.ts';
import { useNavigator } from '../../navigation/NavigatorView.tsx';
import css from './XbTapGuard.module.css';

/** In milliseconds. A button must rest that long twice, unless it costs nothing and appears away from the finger. */
const restTime = 500;
/** In milliseconds, until a resize of the page has caused all its layout shifts. */
const resizeTime = 100;
/** In pixels, from the last tap to a button that the same finger may hit. */
const reach = 24;

interface XbTapGuardProps {
  /** For buttons that spend no money. */
  costsNothing?: boolean | undefined;
  children: ReactElement;
}

export function XbTapGuard({ costsNothing = false, children }: XbTapGuardProps) {
  const box = useRef<HTMLSpanElement>(null);
  const { outermost } = useNavigator();
  const [readyAt, setReadyAt] = useState(Infinity);
  useEffect(() => watchRest(box.current!, outermost, costsNothing, setReadyAt), [outermost, costsNothing]);

  function dropEarlyTap(event: MouseEvent) {
    const { pointerType, timeStamp } = event.nativeEvent as PointerEvent;
    // Keys and assistive technology choose their target. A tap counts by its own time: a busy page handles it late.
    if (pointerType && timeStamp < readyAt) event.stopPropagation();
  }
  return (
    <span
      ref={box}
      className={css.guard}
      aria-disabled={readyAt === Infinity || undefined}
      onClickCapture={dropEarlyTap}
    >
      {children}
    </span>
  );
}

/** Reports the time from which on the button is ready; Infinity while it is not. Returns the function that stops it. */
function watchRest(
  box: Element,
  navigator: Navigator,
  costsNothing: boolean,
  onChange: (readyAt: number) => void,
): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const restart = () => {
    clearTimeout(timer);
    onChange(Infinity);
    const { lastTap } = navigator;
    const finish = () => onChange(performance.now());
    timer = setTimeout(() => {
      if (costsNothing && !isWithinReach(lastTap, box.firstElementChild!)) finish();
      else timer = setTimeout(finish, restTime);
    }, restTime);
  };
  const restartIfAffected = (nodes: (Node | null)[]) => {
    if (nodes.some((node) => node?.contains(box) || box.contains(node))) restart();
  };

  const states = new MutationObserver((changes) => restartIfAffected(changes.map(({ target }) => target)));
  states.observe(document, { subtree: true, attributeFilter: ['inert', 'disabled', 'aria-busy'] });

  // The on-screen keyboard resizes the page, often in many steps, and so moves buttons that the user has long seen.
  let settledHeight = innerHeight;
  let settling: ReturnType<typeof setTimeout> | undefined;
  const settle = () => {
    clearTimeout(settling);
    settling = setTimeout(() => (settledHeight = innerHeight), resizeTime);
  };
  addEventListener('resize', settle);
  // Scrolling and animations are no layout shifts.
  const moves = new PerformanceObserver((list) => {
    if (innerHeight !== settledHeight) return;
    for (const { sources } of list.getEntries() as LayoutShift[])
      restartIfAffected(sources.map(({ node }) => node));
  });
  moves.observe({ type: 'layout-shift' });

  restart();
  return () => {
    clearTimeout(timer);
    states.disconnect();
    moves.disconnect();
    removeEventListener('resize', settle);
  };
}

function isWithinReach(tap: PointerEvent | undefined, button: Element): boolean {
  const { left, right, top, bottom } = button.getBoundingClientRect();
  return (
    tap !== undefined &&
    tap.clientX > left - reach &&
    tap.clientX < right + reach &&
    tap.clientY > top - reach &&
    tap.clientY < bottom + reach
  );
}

/** Missing in TypeScript's own types. */
interface LayoutShift extends PerformanceEntry {
  readonly sources: readonly { readonly node: Node | null }[];
}
