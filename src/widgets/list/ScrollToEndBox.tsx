/** Long list with the newest entry on top. It is drawn only where it is seen and can follow its newest entry. */
import { useEffect, useEffectEvent, useMemo, useRef, type KeyboardEvent, type ReactNode } from 'react';
import { Virtualizer } from 'virtua';
import css from './ScrollToEndBox.module.css';

interface ScrollToEndBoxProps<T> {
  /** From old to new. */
  items: readonly T[];
  keyOf: (item: T) => string | number | bigint;
  isFollowing: boolean;
  /** The user has scrolled by hand. */
  onStopped: () => void;
  children: (item: T) => ReactNode;
}

const scrollKeys = new Set(['ArrowUp', 'ArrowDown', 'PageUp', 'PageDown', 'Home', 'End', ' ']);

export function ScrollToEndBox<T>({
  items,
  keyOf,
  isFollowing,
  onStopped,
  children,
}: ScrollToEndBoxProps<T>) {
  const box = useRef<HTMLDivElement>(null);
  const newestFirst = useMemo(() => items.toReversed(), [items]);
  const newest = items.at(-1);
  useEffect(() => {
    if (isFollowing) box.current!.scrollTo({ top: 0, behavior: 'smooth' });
  }, [isFollowing, newest, items.length]);

  const stop = useEffectEvent(() => {
    if (isFollowing) onStopped();
  });
  useEffect(() => {
    const ended = new AbortController();
    const options = { signal: ended.signal, passive: true };
    for (const type of ['wheel', 'touchmove']) box.current!.addEventListener(type, () => stop(), options);
    return () => ended.abort();
  }, []);

  return (
    <div
      ref={box}
      className={css.box}
      tabIndex={0}
      onKeyDown={(event: KeyboardEvent) => isFollowing && scrollKeys.has(event.key) && onStopped()}
      // Only the scroll bar is part of the box itself.
      onPointerDown={(event) => isFollowing && event.target === box.current && onStopped()}
    >
      <Virtualizer as="ul" item="li" data={newestFirst} shift>
        {(item) => (
          <div key={String(keyOf(item))} className={css.entry}>
            {children(item)}
          </div>
        )}
      </Virtualizer>
    </div>
  );
}
