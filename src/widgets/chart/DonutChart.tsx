/** Donut chart that animates to new values. */
import { useLayoutEffect, useRef, useState } from 'react';
import { scaleByTextScale } from '../../theme/typography.ts';
import { useTheme } from '../../theme/Theme.tsx';
import { donutArcs, donutValues } from './donut.ts';
import { useChange } from './use-change.ts';
import css from './chart.module.css';

interface DonutChartData {
  value: number;
  color: string;
}

interface DonutChartProps {
  data: readonly DonutChartData[];
  /** In milliseconds. */
  duration?: number;
}

/** Fills its square container. */
export function DonutChart({ data, duration = 300 }: DonutChartProps) {
  const { textScale } = useTheme();
  const chart = useRef<SVGSVGElement>(null);
  // Zero until measured, which makes the radius negative, so no arcs are drawn before the size is
  // known.
  const [size, setSize] = useState(0);
  const { from, to, progress } = useChange(data, duration);
  useLayoutEffect(() => {
    // The shorter side keeps the circle within the chart. As the `viewBox` uses this size, one SVG
    // unit equals one pixel.
    const measure = () => setSize(Math.min(chart.current!.clientWidth, chart.current!.clientHeight));
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(chart.current!);
    return () => observer.disconnect();
  }, []);

  const width = scaleByTextScale(10, textScale);
  // The stroke extends half its width to either side of the radius: size 100 and width 10 give 45,
  // so the outer edge is at 50.
  const radius = (size - width) / 2;
  const values = donutValues(from, to, progress);
  // Each arc is one dash of a full circle. Its gap of 7 radii exceeds the circumference of about
  // 6.28 radii, so the dash does not repeat. Angles are in radians, which `rotate` needs as
  // degrees.
  return (
    <svg ref={chart} className={css.chart} viewBox={`0 0 ${size} ${size}`} aria-hidden>
      {radius > 0 &&
        donutArcs(values, radius, width).map(({ start, length }, index) => (
          <circle
            key={index}
            cx={size / 2}
            cy={size / 2}
            r={radius}
            fill="none"
            stroke={to[index]!.color}
            strokeWidth={width}
            strokeLinecap="round"
            strokeDasharray={`${length * radius} ${7 * radius}`}
            transform={`rotate(${(start * 180) / Math.PI} ${size / 2} ${size / 2})`}
          />
        ))}
    </svg>
  );
}
