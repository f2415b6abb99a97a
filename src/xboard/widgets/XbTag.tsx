/** Small texts: a tag, and a line that shrinks until it fits. */
import { useLayoutEffect, useRef, type ReactNode } from 'react';
import css from './XbTag.module.css';

interface XbTagProps {
  text: string;
  /** A CSS colour; the brand colour by default. */
  color?: string | undefined;
  isSolid?: boolean;
}

export function XbTag({ text, color = 'var(--xb-primary-text)', isSolid }: XbTagProps) {
  return (
    <span className={css.tag} data-solid={isSolid || undefined} style={{ '--tag-color': color }}>
      {text}
    </span>
  );
}

/** One line in the font around it, scaled down (never up) to the width of its parent. */
export function XbFitText({ align = 'start', children }: { align?: Alignment; children: ReactNode }) {
  const text = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    const line = text.current!;
    const box = line.parentElement!;
    const fit = () => (line.style.scale = String(Math.min(1, box.clientWidth / line.offsetWidth || 1)));
    const observer = new ResizeObserver(fit);
    observer.observe(box);
    observer.observe(line);
    return () => observer.disconnect();
  }, []);
  return (
    <span className={css.fit} style={{ justifyContent: align }}>
      <span ref={text} style={{ transformOrigin: origins[align] }}>
        {children}
      </span>
    </span>
  );
}

const origins = { start: 'left', center: 'center', end: 'right' };
type Alignment = keyof typeof origins;
