/*
 * Picks the largest unit that fits the elapsed time and rounds down, leaving the wording to the
 * given texts.
 */
import { now, type DateTime } from '../../values/time.ts';
import type { AppLocalizations } from './localizations.ts';

/**
 * In microseconds, like the `us` fields.
 */
const minute = 60e6;
const hour = 60 * minute;
const day = 24 * hour;

/** Formats how long ago `time` was, such as "2 days ago". */
export function relativeTimeText(time: DateTime, texts: AppLocalizations): string {
  const passed = now().us - time.us;
  const days = Math.floor(passed / day);
  if (days >= 365) return texts.yearsAgo(Math.floor(days / 365));
  if (days >= 30) return texts.monthsAgo(Math.floor(days / 30));
  if (days >= 1) return texts.daysAgo(days);
  if (passed >= hour) return texts.hoursAgo(Math.floor(passed / hour));
  if (passed >= minute) return texts.minutesAgo(Math.floor(passed / minute));
  // Also reached when `time` is in the future, as `passed` is then negative.
  return texts.justNow;
}
