/** Shows the queued notices at the top of the pages, one at a time. */
import { useAtomValue } from 'jotai';
import { useEffect, useRef, useSyncExternalStore, type PointerEvent } from 'react';
import { waitingMessages, type Notice } from '../../navigation/messages.ts';
import { sideWidthProvider } from '../../providers/view.ts';
import { animate } from '../../theme/motion.ts';
import { Button } from '../control/Button.tsx';
import { FadeBox } from '../FadeBox.tsx';
import css from './StatusMessages.module.css';

const { notices } = waitingMessages;
const shownFor = 3000;

export function StatusMessages() {
  const sideWidth = useAtomValue(sideWidthProvider);
  // The snapshot is the first item itself, or undefined for an empty queue. A notice that joins at
  // the back therefore causes no render as long as the first item stays the same object.
  const notice = useSyncExternalStore(notices.items.listen, () => notices.items.get()[0]);
  // Depends on the notice, so each one gets its full time from when it reaches the front. The
  // cleanup stops the timer of a notice that was dismissed early.
  useEffect(() => {
    if (!notice) return;
    const timer = setTimeout(() => notices.resolve(notice), shownFor);
    return () => clearTimeout(timer);
  }, [notice]);
  return (
    <div className={css.place} style={{ '--side': `${sideWidth}px` }} role="status">
      <FadeBox id={notice?.id ?? ''} kind="through">
        {notice && <NoticeCard notice={notice} />}
      </FadeBox>
    </div>
  );
}

function NoticeCard({ notice }: { notice: Notice }) {
  const { text, action } = notice;
  const swipe = useSwipeAway(() => notices.resolve(notice));
  return (
    <div className={css.card} {...swipe}>
      <span className={css.text}>{text}</span>
      {action && (
        <Button
          type="tonal"
          isCompact
          onPressed={() => {
            // Comes first, so that the notice goes away even if the action throws.
            notices.resolve(notice);
            action.run();
          }}
        >
          {action.text}
        </Button>
      )}
    </div>
  );
}

/** Swipe to dismiss: the card follows the pointer, and flies off if flung or dragged past a third of its width. */
function useSwipeAway(onGone: () => void) {
  // Undefined unless a drag is under way, so that mere hovering moves nothing.
  const start = useRef<{ x: number; time: number }>(undefined);
  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      // Capturing the pointer would direct its later events to the card, and the button would miss
      // its click.
      if ((event.target as Element).closest('button')) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      start.current = { x: event.clientX, time: performance.now() };
    },
    onPointerMove({ currentTarget, clientX }: PointerEvent<HTMLElement>) {
      if (start.current) currentTarget.style.translate = `${clientX - start.current.x}px`;
    },
    onPointerUp({ currentTarget: card, clientX }: PointerEvent<HTMLElement>) {
      if (!start.current) return;
      const moved = clientX - start.current.x;
      // Pixels per millisecond, averaged over the whole drag: resting before a flick makes it
      // slower.
      const speed = Math.abs(moved) / (performance.now() - start.current.time);
      start.current = undefined;
      // On a card 300 pixels wide, a drag of 101 pixels is enough at any speed. One of 60 pixels
      // counts if it takes 80 ms (0.75), but not 100 ms (0.6). The minimum of 20 pixels keeps a
      // quick, slightly slipping tap from dismissing the notice.
      const isGone = Math.abs(moved) > card.offsetWidth / 3 || (Math.abs(moved) > 20 && speed > 0.7);
      const from = `${moved}px`;
      // The final place is set before the animation starts, so the card does not jump back when it
      // ends. `onGone` waits for that end, since resolving the notice earlier would cut the flight
      // short.
      card.style.translate = isGone ? `${Math.sign(moved) * innerWidth}px` : '';
      void animate(card, { translate: [from, card.style.translate || '0'] }, { duration: 200 }).then(
        () => isGone && onGone(),
      );
    },
    // The browser has taken the pointer over, for instance to scroll, so the card returns without
    // being dismissed.
    onPointerCancel({ currentTarget }: PointerEvent<HTMLElement>) {
      start.current = undefined;
      currentTarget.style.translate = '';
    },
  };
}
