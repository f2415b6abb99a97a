/**
 * Protects buttons that spend money or confirm something from the second of two taps, which is meant for what was there
 * before. A tap counts only once the button has been at rest for a second: not new, moved, uncovered or enabled again.
 */
import { useEffect, useRef, useState, type MouseEvent, type ReactElement } from 'react';
import css from './XbTapGuard.module.css';

const restTime = 1000;

export function XbTapGuard({ children }: { children: ReactElement }) {
  const box = useRef<HTMLSpanElement>(null);
  const [readyAt, setReadyAt] = useState(Infinity);
  useEffect(() => watchRest(box.current!, setReadyAt), []);

  // By the time of the tap: a busy page handles it late.
  function dropEarlyTap(event: MouseEvent) {
    if (event.timeStamp < readyAt) event.stopPropagation();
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
function watchRest(box: Element, onChange: (readyAt: number) => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const restart = () => {
    clearTimeout(timer);
    onChange(Infinity);
    timer = setTimeout(() => onChange(performance.now()), restTime);
  };
  const restartIfAffected = (nodes: (Node | null)[]) => {
    if (nodes.some((node) => node?.contains(box) || box.contains(node))) restart();
  };

  const states = new MutationObserver((changes) => restartIfAffected(changes.map(({ target }) => target)));
  states.observe(document, { subtree: true, attributeFilter: ['inert', 'disabled', 'aria-busy'] });
  // Scrolling and animations are no layout shifts.
  const moves = new PerformanceObserver((list) => {
    for (const { sources } of list.getEntries() as LayoutShift[])
      restartIfAffected(sources.map(({ node }) => node));
  });
  moves.observe({ type: 'layout-shift' });

  restart();
  return () => {
    clearTimeout(timer);
    states.disconnect();
    moves.disconnect();
  };
}

/** Missing in TypeScript's own types. */
interface LayoutShift extends PerformanceEntry {
  readonly sources: readonly { readonly node: Node | null }[];
}
