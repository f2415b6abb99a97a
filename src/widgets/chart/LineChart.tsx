/** Smooth line chart with a gradient fill below the line. */
import { useId } from 'react';
import { linePath, normalized, pointsBetween, type Point } from './line.ts';
import { useChange } from './use-change.ts';
import css from './chart.module.css';

interface LineChartProps {
  /** From left to right. The y axis is always scaled to the range between the smallest and the largest value. */
  points: readonly Point[];
  color?: string;
  /** In milliseconds. */
  duration?: number;
}

/** Fills its container. */
export function LineChart({ points, color = 'var(--primary)', duration = 0 }: LineChartProps) {
  const gradient = useId();
  const { from, to, progress } = useChange(points, duration);
  const line = linePath(pointsBetween(normalized(from), normalized(to), progress));
  return (
    <svg className={css.chart} viewBox="0 0 100 100" preserveAspectRatio="none" aria-hidden style={{ color }}>
      <linearGradient id={gradient} x1="0" y1="0" x2="0" y2="100" gradientUnits="userSpaceOnUse">
        <stop stopColor="currentcolor" stopOpacity={0.38} />
        <stop offset="1" stopColor="currentcolor" stopOpacity={0.06} />
      </linearGradient>
      {line && (
        <>
          <path d={`${line}L100 100L0 100Z`} fill={`url(#${gradient})`} />
          <path
            d={line}
            fill="none"
            stroke="currentcolor"
            strokeWidth="2"
            vectorEffect="non-scaling-stroke"
          />
        </>
      )}
    </svg>
  );
}
