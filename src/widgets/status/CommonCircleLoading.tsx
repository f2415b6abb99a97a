/** Progress indicators: the star-shaped spinner, the progress bar and the progress ring. */
import { useLayoutEffect, useRef } from 'react';
import { prefersReducedMotion } from '../../theme/motion.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { starPath } from './star.ts';
import css from './CommonCircleLoading.module.css';

const star = (points: number) =>
  starPath({ points, innerRadius: 0.8, pointRounding: 0.5, valleyRounding: 0.1 });

/** Time to morph from 3 points to 9 and back, in milliseconds. */
const period = 2000;

/** Fills its container, with a minimum size of 32 pixels. */
export function CommonCircleLoading() {
  const { loading } = useAppLocalizations();
  const outline = useRef<SVGPathElement>(null);
  useLayoutEffect(() => {
    if (prefersReducedMotion()) return;
    const step = (now: number) => {
      outline.current!.setAttribute('d', star(6 - 3 * Math.cos((now / period) * 2 * Math.PI)));
      frame = requestAnimationFrame(step);
    };
    let frame = requestAnimationFrame(step);
    return () => cancelAnimationFrame(frame);
  }, []);
  return (
    <svg className={css.star} viewBox="0 0 100 100" role="img" aria-label={loading}>
      <path ref={outline} d={star(6)} />
    </svg>
  );
}

interface ProgressProps {
  /** Accessible name; defaults to "Loading". */
  label?: string;
  /** From 0 to 1. Indeterminate if omitted. */
  value?: number;
}

export function ProgressBar({ value, label }: ProgressProps) {
  const { loading } = useAppLocalizations();
  return <progress className={css.bar} aria-label={label ?? loading} value={value} />;
}

export function ProgressRing({ value, label }: ProgressProps) {
  const { loading } = useAppLocalizations();
  return (
    <svg
      className={css.ring}
      viewBox="0 0 24 24"
      role="progressbar"
      aria-label={label ?? loading}
      aria-valuenow={value === undefined ? undefined : Math.round(value * 100)}
    >
      <circle cx="12" cy="12" r="10" pathLength="1" strokeDasharray={`${value ?? 0.7} 1`} />
    </svg>
  );
}
