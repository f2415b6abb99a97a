/** Empty-state illustrations in the theme's colours. Each is centred in a 200 by 200 box. */
import type { ReactNode } from 'react';

/**
 * The browser resolves these custom properties, so the pictures follow a change of theme without a
 * new render.
 */
const paper = 'var(--surface)';
const faint = 'var(--outline-variant)';
const accent = 'var(--primary)';

/** Placeholder text lines of the given widths. */
const lines = (x: number, y: number, widths: readonly number[]) =>
  widths.map((width, index) => (
    <rect key={index} x={x} y={y + index * 14} width={width} height="6" rx="3" fill={faint} />
  ));

/**
 * Spread into a path, which adds its own `stroke` colour. An attribute after the spread wins, as
 * the thinner `strokeWidth` in `rule` does. The round caps add 3 units to both ends of a line, so
 * the dashes of 1 with gaps of 10 in `connection` become dots 7 long and 4 apart. `as const` keeps
 * the literal types that the SVG attributes ask for.
 */
const stroke = { fill: 'none', strokeWidth: 6, strokeLinecap: 'round', strokeLinejoin: 'round' } as const;

/**
 * SVG paints in document order, so what comes later covers what comes before: in `rule` the
 * branching lines are drawn first, and the circle and boxes hide their ends. `satisfies` checks
 * the values but keeps the exact keys, from which `NullStatus` derives the names it accepts. A new
 * picture therefore also needs a star there. The elements are created once and shared between
 * renders.
 */
export const pictures = {
  log: (
    <>
      <rect x="58" y="50" width="84" height="100" rx="12" fill={paper} />
      <circle cx="74" cy="71" r="5" fill={accent} />
      {lines(86, 68, [40])}
      {lines(70, 86, [56, 44, 56, 28])}
    </>
  ),
  proxy: (
    <>
      <circle cx="100" cy="100" r="46" fill={paper} />
      <path d="M54 100H146M100 54c-28 26-28 66 0 92M100 54c28 26 28 66 0 92" stroke={faint} {...stroke} />
      <circle cx="128" cy="78" r="11" fill={accent} />
      <circle cx="74" cy="122" r="8" fill={accent} />
    </>
  ),
  data: (
    <>
      <path d="M60 96l14-36h52l14 36v38a10 10 0 0 1-10 10H70a10 10 0 0 1-10-10z" fill={paper} />
      <path d="M60 98h22l7 14h22l7-14h22" stroke={accent} {...stroke} />
      {lines(82, 74, [36])}
    </>
  ),
  profile: (
    <>
      <path
        d="M66 50h46l24 24v66a10 10 0 0 1-10 10H66a10 10 0 0 1-10-10V60a10 10 0 0 1 10-10z"
        fill={paper}
      />
      <path d="M112 50l24 24h-18a6 6 0 0 1-6-6z" fill={faint} />
      <path d="M96 84v34M82 106l14 14 14-14" stroke={accent} {...stroke} />
      {lines(78, 132, [36])}
    </>
  ),
  script: (
    <>
      <rect x="50" y="62" width="100" height="78" rx="12" fill={paper} />
      <path d="M50 80V74a12 12 0 0 1 12-12h76a12 12 0 0 1 12 12v6z" fill={faint} />
      <path d="M80 96l-14 14 14 14M120 96l14 14-14 14M106 92l-12 36" stroke={accent} {...stroke} />
    </>
  ),
  rule: (
    <>
      <path d="M66 100h20c18 0 14-30 34-30M86 100c18 0 14 30 34 30" stroke="var(--outline)" {...stroke} />
      <circle cx="64" cy="100" r="14" fill={accent} />
      <rect x="114" y="56" width="34" height="28" rx="8" fill={paper} />
      <rect x="114" y="116" width="34" height="28" rx="8" fill={paper} />
      <path d="M124 70l5 5 9-9M126 125l10 10M136 125l-10 10" stroke={accent} {...stroke} strokeWidth={4} />
    </>
  ),
  connection: (
    <>
      <rect x="48" y="74" width="40" height="52" rx="10" fill={paper} />
      <rect x="112" y="74" width="40" height="52" rx="10" fill={paper} />
      <path d="M90 100h20" stroke={accent} {...stroke} strokeDasharray="1 10" />
      <circle cx="68" cy="100" r="7" fill={accent} />
      <circle cx="132" cy="100" r="7" fill={faint} />
    </>
  ),
} satisfies Record<string, ReactNode>;
