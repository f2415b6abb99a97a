/** Virtual list with the newest entry on top, which can auto-scroll to that entry. */
import {
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
} from 'react';
import { Virtualizer } from 'virtua';
import css from './ScrollToEndBox.module.css';

interface ScrollToEndBoxProps<T> {
  /** Oldest first. */
  items: readonly T[];
  keyOf: (item: T) => string | number | bigint;
  isFollowing: boolean;
  /** Called when the user scrolls manually. */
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
  const steps = useSteps(newestFirst, box);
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
      // The box itself is the target only when its scrollbar is pressed.
      onPointerDown={(event) => isFollowing && event.target === box.current && onStopped()}
    >
      <Virtualizer as="ul" item="li" {...(isFollowing ? { data: newestFirst } : steps)}>
        {(item) => (
          <div key={String(keyOf(item))} className={css.entry}>
            {children(item)}
          </div>
        )}
      </Virtualizer>
    </div>
  );
}

/**
 * New entries are added at the top while the oldest are dropped at the bottom. Passing the two changes to the
 * virtualizer in separate renders lets it compute the shift and keep the user's reading position.
 */
function useSteps<T>(newestFirst: readonly T[], box: RefObject<HTMLElement | null>) {
  const [drawn, setDrawn] = useState(newestFirst);
  useLayoutEffect(() => {
    // oxlint-disable-next-line react/set-state-in-effect -- the two steps need separate renders
    setDrawn(newestFirst);
    // If the visible entries were dropped too, the browser has adjusted the scroll position. The virtualizer would get
    // that scroll event a frame too late.
    queueMicrotask(() => box.current?.dispatchEvent(new Event('scroll')));
  }, [drawn, newestFirst, box]);
  const isNew = drawn !== newestFirst;
  const added = Math.max(0, newestFirst.indexOf(drawn[0]!));
  return { data: isNew ? newestFirst.slice(added) : newestFirst, shift: !isNew };
}
