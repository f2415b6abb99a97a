/** Field types for the panel's records. */
import { fail, int, kind } from '../../../values/record.ts';
import { fromSeconds, isoText, type DateTime } from '../../../values/time.ts';

export const snakeCase = (name: string) => name.replace(/[A-Z]/g, (letter) => '_' + letter.toLowerCase());

/** The largest distance from 1970, in seconds, that a Date can represent. */
const lastSecond = 8.64e12;

/** A point in time, sent as seconds since 1970. */
export const epochSeconds = kind<DateTime>({
  read(json) {
    const seconds = int.read(json);
    return Math.abs(seconds) <= lastSecond ? fromSeconds(seconds) : fail('a date', json);
  },
  write: ({ us }) => Math.trunc(us / 1e6),
  text: (time) => isoText(time, ' '),
});

/** A boolean sent as 1 or 0. Anything other than true or 1 is false. */
export const flag = kind<boolean>({
  read: (json) => json === true || json === 1,
  write: (value) => (value ? 1 : 0),
  text: String,
});

/** Parses a number or numeric string; returns null for anything else. */
export function decimal(json: unknown): number | null {
  if (typeof json === 'number' || typeof json === 'bigint') return Number(json);
  if (typeof json !== 'string') return null;
  return /^\s*[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?\s*$/i.test(json) ? Number(json) : null;
}
