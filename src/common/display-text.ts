import { isoText, toDate, type DateTime } from '../../values/time.ts';

/** Formats as YYYY-MM-DD; empty for an out-of-range time. */
export function formatDate(time: DateTime): string {
  return Number.isNaN(toDate(time).getTime()) ? '' : isoText(time).split('T')[0]!;
}

/** Formats a run time in milliseconds as HH:MM:SS. */
export function getTimeText(ms: number | null): string {
  const seconds = Math.floor((ms ?? 0) / 1000);
  const hours = Math.floor(seconds / 3600);
  if (hours > 99) return '99:59:59';
  return [hours, Math.floor(seconds / 60) % 60, seconds % 60]
    .map((part) => String(part).padStart(2, '0'))
    .join(':');
}

/** The flag emoji for a two-letter country code; any other string is returned unchanged. */
export function countryFlag(code: string): string {
  if (!/^[a-z]{2}$/i.test(code)) return code;
  const toRegionalIndicator = 0x1f1e6 - 'A'.charCodeAt(0);
  return code
    .toUpperCase()
    .replace(/./g, (letter) => String.fromCodePoint(letter.charCodeAt(0) + toRegionalIndicator));
}
