/*
 * Makes the dialog around a header follow the pointer: a press records the start, moves shift the
 * element directly through its style without rendering, and the release either calls `leave` or
 * lets the sheet slide back.
 */
import { useRef, type PointerEvent } from 'react';

/** Pointer handlers for a bottom sheet's header. Dragging it down far or fast enough closes the sheet. */
export function useDragToClose(leave: () => boolean) {
  const drag = useRef<{ startY: number; time: number; sheet: HTMLElement }>(undefined);
  const end = ({ clientY }: PointerEvent) => {
    // There is no drag if the press began on a button or outside a dialog.
    if (!drag.current) return;
    const { startY, time, sheet } = drag.current;
    drag.current = undefined;
    const distance = clientY - startY;
    const speed = distance / (performance.now() - time);
    sheet.style.transition = 'transform 200ms var(--standard)';
    // Speed is the average in px per ms since the press. For a sheet 400 px high, 201 px is enough
    // at any speed; 30 px in 30 ms (1.0) also closes it, while 60 px in 200 ms (0.3) does not.
    const isFar = distance > sheet.offsetHeight / 2 || (distance > 20 && speed > 0.7);
    // `leave` is asked only after a sufficient pull. If it returns false, the sheet returns to its
    // place like after a short pull.
    if (!isFar || !leave()) sheet.style.transform = '';
  };
  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const isOnButton = (event.target as Element).closest('button');
      const sheet = event.currentTarget.closest<HTMLElement>('[role=dialog]');
      // Capturing the pointer here would redirect a button's events to the header.
      if (isOnButton || !sheet) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      // Removes the transition left by an earlier release, which would make the sheet lag behind
      // the pointer.
      sheet.style.transition = '';
      drag.current = { startY: event.clientY, time: performance.now(), sheet };
    },
    onPointerMove({ clientY }: PointerEvent) {
      if (!drag.current) return;
      const { startY, sheet } = drag.current;
      // The lower bound of 0 keeps the sheet from being pulled above its resting place.
      sheet.style.transform = `translateY(${Math.max(0, clientY - startY)}px)`;
    },
    onPointerUp: end,
    onPointerCancel: end,
  };
}
