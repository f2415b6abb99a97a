/** Cross-fades from the old content to the new whenever `id` changes. */
import { useCallback, useLayoutEffect, useRef, type ReactNode } from 'react';
import { animate, curves, prefersReducedMotion } from '../theme/motion.ts';
import css from './FadeBox.module.css';

const fade = { opacity: [0, 1] };

/** Enter animations; the exit plays them in reverse. Both run at the same time, except for `through`. */
const kinds = {
  fade: { frames: fade, enter: curves.easeOut, leave: curves.easeIn },
  scale: { frames: { ...fade, scale: [0.4, 1] }, enter: curves.easeInBack, leave: curves.easeOutBack },
  rotationScale: {
    frames: { opacity: [0.6, 1], scale: [0, 1], rotate: ['288deg', '360deg'] },
    enter: curves.easeOutBack,
    leave: curves.easeInBack,
  },
  through: {
    frames: { opacity: [0, 0, 1], scale: [0.92, 0.92, 1], offset: [0, 0.3, 1] },
    enter: curves.standard,
    leave: curves.standard,
  },
};

interface FadeBoxProps {
  id: string | number | boolean;
  kind?: keyof typeof kinds;
  /** With `stretch`, the box fills its parent column and the content fills the box. */
  align?: 'start' | 'center' | 'end' | 'stretch';
  /** In milliseconds. */
  duration?: number;
  children: ReactNode;
}

export function FadeBox({ id, kind = 'fade', align = 'center', duration = 300, children }: FadeBoxProps) {
  const isShown = useRef(false);
  const isBoxShown = useCallback(() => isShown.current, []);
  // This cleanup runs before the content's, so the exit animation is skipped when the whole box unmounts.
  useLayoutEffect(() => {
    isShown.current = true;
    return () => void (isShown.current = false);
  }, []);
  return (
    <span className={css.box} data-align={align}>
      <Content key={String(id)} kind={kind} duration={duration} isBoxShown={isBoxShown}>
        {children}
      </Content>
    </span>
  );
}

interface ContentProps {
  kind: keyof typeof kinds;
  duration: number;
  isBoxShown: () => boolean;
  children: ReactNode;
}

function Content({ kind, duration, isBoxShown, children }: ContentProps) {
  const content = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    const element = content.current!;
    const box = element.parentElement!;
    const { frames, enter, leave } = kinds[kind];
    const isReplacing = box.childElementCount > 1;
    if (isReplacing) void animate(element, frames, { duration, easing: enter });
    return () => {
      if (!isBoxShown() || prefersReducedMotion()) return;
      // React removes the old content immediately, so the exit animation runs on a clone.
      const copy = element.cloneNode(true) as HTMLElement;
      copy.inert = true;
      copy.ariaHidden = 'true';
      box.prepend(copy);
      const away = kind === 'through' ? { opacity: [1, 0, 0], offset: [0, 0.3, 1] } : frames;
      const direction = kind === 'through' ? 'normal' : 'reverse';
      void animate(copy, away, { duration, easing: leave, direction }).then(() => copy.remove());
    };
  }, [kind, duration, isBoxShown]);
  return <span ref={content}>{children}</span>;
}
