/** Traffic counters, and formatting of byte counts. */
import { real, record, type Of } from '../../values/record.ts';

/** In bytes: a rate or a total. */
export const Traffic = record('Traffic', { up: real.or(0), down: real.or(0) });
export type Traffic = Of<typeof Traffic>;

const units = ['B', 'KB', 'MB', 'GB', 'TB'] as const;

export interface TrafficShow {
  readonly value: string;
  readonly unit: (typeof units)[number];
}

/** Rounds to at most one decimal: 1536 bytes is 1.5 KB. */
export function trafficShow(bytes: number | bigint): TrafficShow {
  let value = Number(bytes);
  let unit = 0;
  for (; value >= 1024 && unit < units.length - 1; unit++) value /= 1024;
  return { value: value.toFixed(1).replace(/\.0$/, ''), unit: units[unit] ?? 'TB' };
}

/** For example "1.5KB". */
export function trafficText(bytes: number | bigint): string {
  const { value, unit } = trafficShow(bytes);
  return value + unit;
}
