/** Sliding segmented control: a row of choices with a thumb behind the selected one. */
import { useId, useRef, useState, type MouseEvent, type PointerEvent, type ReactNode } from 'react';
import { springTiming } from '../../theme/motion.ts';
import css from './CommonTabBar.module.css';

interface CommonTabBarProps<T extends string> {
  /** Accessible name. */
  label: string;
  /** Value and text of each segment. */
  segments: readonly (readonly [T, ReactNode])[];
  value: T;
  onChanged: (value: T) => void;
  disabled?: readonly T[];
}

const spring = springTiming({ stiffness: 503.551, damping: 44.8799 });
/** Distance in pixels from the control beyond which the pointer no longer presses a segment. */
const reach = 50;

export function CommonTabBar<T extends string>(props: CommonTabBarProps<T>) {
  const { label, segments, value, onChanged, disabled = [] } = props;
  const group = useId();
  const { pressed, held, handlers } = useSliding(props);
  const highlighted = held ?? value;
  return (
    <div
      className={css.bar}
      role="radiogroup"
      aria-label={label}
      data-held={held !== undefined || undefined}
      style={{
        '--count': segments.length,
        '--at': segments.findIndex(([own]) => own === highlighted),
        '--spring': `${spring.duration}ms ${spring.easing}`,
      }}
      {...handlers}
    >
      <span className={css.thumb} />
      {segments.map(([own, text]) => (
        <label
          key={own}
          className={css.segment}
          data-highlighted={own === highlighted || undefined}
          data-pressed={own === pressed || undefined}
        >
          <input
            type="radio"
            name={group}
            checked={own === value}
            disabled={disabled.includes(own)}
            onChange={() => onChanged(own)}
          />
          <span>{text}</span>
        </label>
      ))}
    </div>
  );
}

interface Slide<T> {
  startX: number;
  hasThumb: boolean;
  /** The segment under the pointer; undefined when the pointer is too far from the control. */
  segment: T | undefined;
}

/**
 * The radio buttons handle taps. A drag that starts on the selected segment moves the thumb; one that starts on another
 * segment selects the segment where it is released.
 */
function useSliding<T extends string>({ segments, value, onChanged, disabled = [] }: CommonTabBarProps<T>) {
  const [shown, setShown] = useState<Slide<T>>();
  const slide = useRef<Slide<T>>(undefined);
  const hasSlid = useRef(false);
  const update = (next: Slide<T> | undefined) => {
    slide.current = next;
    setShown(next);
  };
  const segmentAt = (event: PointerEvent<HTMLElement>) => {
    const { left, width } = event.currentTarget.getBoundingClientRect();
    const index = Math.floor(((event.clientX - left) / width) * segments.length);
    return segments[Math.min(segments.length - 1, Math.max(0, index))]![0];
  };
  return {
    pressed: shown?.hasThumb ? undefined : shown?.segment,
    held: shown?.hasThumb ? shown.segment : undefined,
    handlers: {
      onPointerDown(event: PointerEvent<HTMLElement>) {
        const segment = segmentAt(event);
        hasSlid.current = false;
        if (!event.isPrimary || disabled.includes(segment)) return;
        update({ startX: event.clientX, hasThumb: segment === value, segment });
      },
      onPointerMove(event: PointerEvent<HTMLElement>) {
        const now = slide.current;
        if (!now || !event.isPrimary) return;
        if (!hasSlid.current && Math.abs(event.clientX - now.startX) < 8) return;
        hasSlid.current = true;
        event.currentTarget.setPointerCapture(event.pointerId);
        const segment = segmentAt(event);
        if (disabled.includes(segment)) return;
        update({ ...now, segment: now.hasThumb || isNear(event) ? segment : undefined });
      },
      onPointerUp({ isPrimary }: PointerEvent) {
        if (!isPrimary) return;
        const chosen = slide.current?.segment;
        if (hasSlid.current && chosen !== undefined && chosen !== value) onChanged(chosen);
        update(undefined);
      },
      onPointerCancel: () => update(undefined),
      /** Before the slide starts the pointer is not captured, so a release outside the control would be missed. */
      onPointerLeave: ({ isPrimary }: PointerEvent) => isPrimary && update(undefined),
      /** The click that follows a slide would select again. Keyboard clicks have `detail` 0 and are let through. */
      onClickCapture(event: MouseEvent) {
        if (hasSlid.current && event.detail > 0) event.preventDefault();
        hasSlid.current = false;
      },
    },
  };
}

function isNear({ currentTarget, clientX, clientY }: PointerEvent<HTMLElement>) {
  const { left, right, top, bottom } = currentTarget.getBoundingClientRect();
  const x = Math.max(0, left - clientX, clientX - right);
  const y = Math.max(0, top - clientY, clientY - bottom);
  return Math.hypot(x, y) <= reach;
}
