/** A row that slides or fades out when `isDismissed` is set, and then calls `onDismissed`. */
import { useContext, useEffect, useEffectEvent, useRef, type ReactNode } from 'react';
import { animate, curves } from '../../theme/motion.ts';
import { KeepRow } from './ReorderList.tsx';

interface ExternalDismissibleProps {
  /**
   * Resetting this after the exit has started does not bring the row back.
   */
  isDismissed: boolean;
  effect?: 'slide' | 'fade';
  onDismissed?: () => void;
  children: ReactNode;
}

const duration = 400;

/** `collapseFrom` is the fraction of the duration after which the row's height starts to collapse. */
const effects = {
  slide: { collapseFrom: 0.3, frames: { translate: ['0', '100%'] }, until: 1 },
  fade: { collapseFrom: 0.2, frames: { opacity: [1, 0] }, until: 0.6 },
};

export function ExternalDismissible(props: ExternalDismissibleProps) {
  const { isDismissed, effect = 'slide', onDismissed, children } = props;
  const row = useRef<HTMLDivElement>(null);
  const keepRow = useContext(KeepRow);
  const hasStarted = useRef(false);
  // Calls the handler from the latest render, and skips it if the row was unmounted during the
  // animation.
  const notifyDismissed = useEffectEvent(() => {
    if (row.current) onDismissed?.();
  });

  useEffect(() => {
    // The ref keeps a changed `effect` or `keepRow` from starting the exit twice.
    if (!isDismissed || hasStarted.current) return;
    hasStarted.current = true;
    // Inside a `ReorderList` this keeps the row mounted when it scrolls out of view; elsewhere the
    // default does nothing.
    const release = keepRow(row.current!);
    void dismiss(row.current!, effect).then(() => {
      release();
      notifyDismissed();
    });
  }, [isDismissed, effect, keepRow]);

  return <div ref={row}>{children}</div>;
}

/**
 * Both effects end after 400 ms. A slide collapses from 120 to 400 ms; a fade is invisible at 240
 * ms and collapses from 80 to 400 ms.
 */
async function dismiss(row: HTMLElement, effect: keyof typeof effects) {
  const { collapseFrom, frames, until } = effects[effect];
  const easing = curves.standard;
  // The collapse needs a start height in pixels, because `auto` does not animate.
  const height = row.offsetHeight;
  row.style.overflow = 'clip';
  row.inert = true;
  await Promise.all([
    animate(row, frames, { duration: duration * until, easing, fill: 'forwards' }),
    animate(
      row,
      { height: [`${height}px`, '0'] },
      { duration: duration * (1 - collapseFrom), delay: duration * collapseFrom, easing, fill: 'forwards' },
    ),
  ]);
  row.style.height = '0';
}
